#pragma once

#include <chrono>
#include <optional>
#include <string>

// Adds up the time that something takes, for one line in the log.
class DMPerformanceTracker {
public:
    explicit DMPerformanceTracker(std::string name) : name(std::move(name)) {}

    void Start() { start = Clock::now(); }
    void Stop(); // does nothing unless it was started
    void Clear();

    int GetAverage() const; // in milliseconds, half a one rounded up
    std::string GetReport() const;

private:
    using Clock = std::chrono::steady_clock;

    std::string name;
    std::optional<Clock::time_point> start;
    int total = 0; // in milliseconds
    int count = 0;
};
