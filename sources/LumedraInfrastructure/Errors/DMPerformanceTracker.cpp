#include "LumedraInfrastructure/Errors/DMPerformanceTracker.h"

void DMPerformanceTracker::Stop() {
    if (!start)
        return;
    total += static_cast<int>(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - *start).count());
    ++count;
    start.reset();
}

void DMPerformanceTracker::Clear() {
    total = 0;
    count = 0;
}

int DMPerformanceTracker::GetAverage() const {
    return count == 0 ? 0 : static_cast<int>(static_cast<double>(total) / count + 0.5);
}

std::string DMPerformanceTracker::GetReport() const {
    return name + " total time: " + std::to_string(total) + "\t executed " + std::to_string(count) +
           " times\taverage time: " + std::to_string(GetAverage()) + '\n';
}
