#pragma once

#include <cstdint>

namespace platform {

// How many bytes the process can still get, as far as the system and the process's own limit allow.
std::uint64_t GetAvailableMemory();

// Has the process keep little of the memory that it has freed. To be called before there are other threads.
void KeepLittleFreeMemory();

// Gives back to the system what it has kept, once for all who ask before the user-interface thread is free. Worth its
// few milliseconds when much is freed.
void ReturnFreeMemorySoon();

} // namespace platform
