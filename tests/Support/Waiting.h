#pragma once

#include <chrono>
#include <functional>

namespace test {

// Runs the event loop until the condition holds. False when it still does not after the limit.
bool ProcessEventsUntil(const std::function<bool()>& condition,
                        std::chrono::milliseconds limit = std::chrono::seconds(20));

} // namespace test
