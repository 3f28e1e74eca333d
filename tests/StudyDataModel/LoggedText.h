#pragma once

#include "QorLogMgr/QorLogMgr.h"

#include <gtest/gtest.h>
#include <string>

// What the action writes to the log.
template <class Action>
std::string LoggedBy(Action action) {
    testing::internal::CaptureStdout();
    action();
    log_terminate_application(); // waits until all is written
    return testing::internal::GetCapturedStdout();
}
