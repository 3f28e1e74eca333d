#include "LumedraInfrastructure/Errors/DMException.h"

#include "LumedraInfrastructure/Errors/DMTrace.h"

#include <gtest/gtest.h>

TEST(DMException, ReportNamesCodeDescriptionAndPlace) {
    const DMException exception(DMBasicErrorCode::POINTER_INVALID, "f.cpp", 120, "Input parameter is 0.\n");

    EXPECT_STREQ(exception.what(), "{(00:09-DMBasicErrorCode::POINTER_INVALID)\n Description:Input parameter is "
                                   "0.\n\nSource:f.cpp@120}\n");
}

TEST(DMException, PlaceIsThatOfTheThrow) {
    int line = 0;
    try {
        line = __LINE__ + 1;
        throw DMException(DMBasicErrorCode::GENERIC, "");
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetSourceFile(), "tests/LumedraInfrastructure/Errors/DMExceptionTest.cpp");
        EXPECT_EQ(exception.GetLine(), line);
    }
}

TEST(DMErrorCode, ComparesByModuleAndCodeOnly) {
    EXPECT_EQ(DMErrorCode(1, 4, "one text"), DMErrorCode(1, 4, "another"));
    EXPECT_NE(DMErrorCode(1, 4, "text"), DMErrorCode(1, 5, "text"));
    EXPECT_NE(DMErrorCode(1, 4, "text"), DMErrorCode(2, 4, "text"));
}

TEST(DMTrace, TextNamesCodeDescriptionAndPlace) {
    const DMTrace trace(DMBasicErrorCode::TRACE, "f.cpp", 88, "Start query\n");

    EXPECT_EQ(trace.GetText(), "{(00:11-TRACE)\nDescription:Start query\n\nSource:f.cpp@88}\n");
}
