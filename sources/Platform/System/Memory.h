#pragma once

#include <cstdint>
#include <filesystem>

namespace platform {

// How many bytes the process can still get, as far as the system, its control groups and its own limit allow.
std::uint64_t GetAvailableMemory();
// What the control groups leave to it, as the system's files tell that lie below this folder.
std::uint64_t GetMemoryOfControlGroups(const std::filesystem::path& root = "/");

// Has the process keep little of the memory that it has freed. To be called before there are other threads.
void KeepLittleFreeMemory();

// Gives back to the system what it has kept, once for all who ask before the user-interface thread is free. Worth its
// few milliseconds when much is freed.
void ReturnFreeMemorySoon();

} // namespace platform
