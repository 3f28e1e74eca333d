#include "LumedraInfrastructure/Log.h"

#include <gtest/gtest.h>

TEST(Log, LevelsUpToTheThresholdAreWritten) {
    struct Case {
        int threshold, level;
        bool logged;
    };
    for (const auto& [threshold, level, logged] :
         {Case{1, 2, false}, {1, 1, true}, {1, 0, true}, {4, 5, false}, {5, 5, true}, {0, -1, true}}) {
        SetLogThreshold(LogLevel(threshold));
        EXPECT_EQ(IsLogged(LogLevel(level)), logged) << "threshold " << threshold << ", level " << level;
    }
    SetLogThreshold(LogLevel::Error);
}

TEST(Log, TextBeginsWithItsLevel) {
    EXPECT_EQ(FormatLogLevel(LogLevel::Warn, "text\n"), "<WARN>text\n\n-----");
    EXPECT_EQ(FormatLogLevel(LogLevel(5), "text"), "<UNKNOWN>text\n-----");
    EXPECT_EQ(FormatLogLevel(LogLevel(-1), ""), "<UNKNOWN>\n-----");
}
