#include "LumedraInfrastructure/Values/UniqueNumberGenerator.h"

#include <ctime>

namespace {

constexpr std::uint32_t step = 100000000;
constexpr std::uint32_t stepCount = 42; // as many as fit into 32 bits

std::time_t ReferenceTime() {
    std::tm date{};
    date.tm_year = 2004 - 1900;
    date.tm_mon = 3;
    date.tm_mday = 24;
    return std::mktime(&date);
}

} // namespace

// The seconds since 24 April 2004, moved on by a step at each call, so that up to 42 calls in one second differ.
std::int32_t UniqueNumberGenerator::Next() {
    static const std::time_t reference = ReferenceTime();
    static std::atomic<std::uint32_t> calls = 0;
    const auto seconds = static_cast<std::uint32_t>(std::time(nullptr) - reference);
    return static_cast<std::int32_t>(seconds + calls++ % stepCount * step);
}
