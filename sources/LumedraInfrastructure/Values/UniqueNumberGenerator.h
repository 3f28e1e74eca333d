#pragma once

#include <cstdint>

// Numbers by which PACS profiles are told apart, also those made on other days.
struct UniqueNumberGenerator {
    static std::int32_t Next();
};
