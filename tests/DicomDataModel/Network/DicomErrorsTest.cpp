#include "DicomDataModel/Network/DicomErrors.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcerror.h>
#include <dcmtk/dcmnet/cond.h>

#include <gtest/gtest.h>

TEST(DicomErrors, ConditionsNameTheStepAndTheReason) {
    struct Case {
        OFCondition condition;
        DMErrorCode code;
        const char* description;
    };
    const Case cases[] = {
        {DUL_PEERABORTEDASSOCIATION, DMDicomErrorCode::COMMAND_FAILED,
         "Step.Dicom Error (DIMSE_PEERABORTEDASSOCIATION). Archive aborted association."},
        {DIMSE_SENDFAILED, DMDicomErrorCode::ARCHIVE_NOT_FOUND,
         "Step. Dicom Error (DIMSE_SENDFAILED). Failed to send command. Probably archive is down."},
        {EC_TagNotFound, DMDicomErrorCode::COMMAND_FAILED, "Step (Tag not found)"},
    };
    for (const auto& [condition, code, description] : cases) {
        try {
            ThrowDicomConditionError(condition, "Step");
            ADD_FAILURE() << description;
        } catch (const DMException& exception) {
            EXPECT_EQ(exception.GetErrorCode(), code);
            EXPECT_EQ(exception.GetDescription(), description);
        }
    }
    EXPECT_NO_THROW(ThrowDicomConditionError(EC_Normal, "Step"));
}

TEST(DicomErrors, NumbersAreAddedInHexadecimal) {
    for (const auto& [number, description] : {std::pair(255u, "Text (000000ff) "), std::pair(0u, "Text")}) {
        try {
            ThrowDMException(DMDicomErrorCode::TAG_ERROR, "Text", number);
        } catch (const DMException& exception) {
            EXPECT_EQ(exception.GetDescription(), description);
            EXPECT_EQ(exception.GetErrorCode().GetText(), "Found Error for Dicom Tag");
        }
    }
}

TEST(DicomStrings, Pieces) {
    EXPECT_EQ(SplitString("a,,b", ','), (std::vector<std::string>{"a", "", "b"}));
    EXPECT_EQ(SplitString("", ','), std::vector<std::string>{""});
    EXPECT_EQ(UniteValues("Penicillin \\Latex", "Latex\\ Nickel"), "Latex\\Nickel\\Penicillin");
    EXPECT_EQ(GetValueComponent("A\\\\C", 1), "");
    EXPECT_EQ(GetValueComponent("A\\\\C", 2), "C");
    EXPECT_EQ(GetValueComponent("A\\\\C", 3), std::nullopt);
    EXPECT_EQ(ParseNumber(" +1.5e1 "), 15);
    EXPECT_EQ(ParseNumber("0,35"), std::nullopt);
}
