#include "LumedraInfrastructure/Errors/SystemErrors.h"

#include <cerrno>
#include <csignal>
#include <gmock/gmock.h>
#include <unistd.h>

TEST(GetLastErrorText, TellsTheErrorOnce) {
    std::string text = "before";
    errno = ENOENT;
    EXPECT_EQ(GetLastErrorText(text), ENOENT);
    EXPECT_EQ(text, "No such file or directory");
    EXPECT_EQ(GetLastErrorText(text), 0);
    EXPECT_EQ(text, "No such file or directory");
}

TEST(ProcessorFaultDeathTest, IsLoggedWithItsStackBeforeItEndsTheProgram) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a forked child has no thread that writes the log
    const auto writeToNowhere = [] {
        dup2(STDERR_FILENO, STDOUT_FILENO); // where the test sees the log
        LogProcessorFaults();
        *reinterpret_cast<volatile int*>(0x10) = 1;
    };
    using namespace testing;
    EXPECT_EXIT(writeToNowhere(), KilledBySignal(SIGSEGV),
                AllOf(HasSubstr("<ERROR>{(00:01-DMBasicErrorCode::GENERIC)"),
                      ContainsRegex("Segmentation fault at [0-9a-f]+, sp=[0-9a-f]+, bp=[0-9a-f]+"),
                      HasSubstr("Writing data at address 10\n"),
                      ContainsRegex("called from [0-9a-f]+, .*LumedraInfrastructureTests\\+[0-9a-f]+")));
}
