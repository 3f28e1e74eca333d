#pragma once

#include <cstdint>

namespace platform {

// How many bytes the process can still get, as far as the system and the process's own limit allow.
std::uint64_t GetAvailableMemory();

} // namespace platform
