#include "LumedraInfrastructure/Errors/Log.h"

#include "QorLogMgr/QorLogMgr.h"

#include <gtest/gtest.h>
#include <regex>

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

TEST(Log, RecordsUpToTheThresholdReachTheLogWithTheirPlace) {
    testing::internal::CaptureStdout();
    LogTrace(LogLevel::Warn, "dropped");
    LogTrace(LogLevel::Error, "Start query\n");
    LogException(LogLevel::Warn, DMException(DMBasicErrorCode::GENERIC, "dropped"));
    LogException(LogLevel::Audit, DMException(DMBasicErrorCode::GENERIC, "f.cpp", 7, "Gone.\n"));
    log_terminate_application();

    const std::regex records(R"(# \(\d+\) \[\] <ERROR>\{\(00:11-TRACE\)
Description:Start query

Source:tests/LumedraInfrastructure/Errors/LogTest.cpp@\d+\}

-----
# \(\d+\) \[\] <AUDIT>\{\(00:01-DMBasicErrorCode::GENERIC\)
 Description:Gone.

Source:f.cpp@7\}

-----
)");
    const auto log = testing::internal::GetCapturedStdout();
    EXPECT_TRUE(std::regex_match(log, records)) << log;
}
