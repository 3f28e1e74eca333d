#pragma once

#include <gtest/gtest.h>

namespace test {

// The program's log and what started programs print would bury the one line that tells why a test failed. They go to a
// file, and from there to the terminal after the result of a test that failed or crashed.
class HiddenOutput : public testing::EmptyTestEventListener {
public:
    HiddenOutput();

private:
    void OnTestStart(const testing::TestInfo& test) override;
    void OnTestEnd(const testing::TestInfo& test) override;
};

} // namespace test
