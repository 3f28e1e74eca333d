#include "Platform/Memory.h"

#include "Platform/UserInterfaceThread.h"

#include <algorithm>
#include <fstream>
#include <malloc.h>
#include <string>
#include <sys/resource.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr std::uint64_t unlimited = UINT64_MAX;

std::uint64_t GetMemoryOfSystem() {
    std::ifstream file("/proc/meminfo"); // lines such as "MemAvailable:   16384 kB"
    std::string name, unit;
    for (std::uint64_t kilobytes = 0; file >> name >> kilobytes;) {
        if (name == "MemAvailable:")
            return kilobytes * 1024;
        std::getline(file, unit);
    }
    return unlimited;
}

std::uint64_t GetMemoryBelowLimit() {
    rlimit limit{};
    if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY)
        return unlimited;
    std::uint64_t usedPages = 0;
    std::ifstream("/proc/self/statm") >> usedPages;
    const std::uint64_t used = usedPages * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
    return limit.rlim_cur - std::min<std::uint64_t>(used, limit.rlim_cur);
}

} // namespace

std::uint64_t GetAvailableMemory() {
    return std::min(GetMemoryOfSystem(), GetMemoryBelowLimit());
}

void KeepLittleFreeMemory() {
    constexpr int megabyte = 1024 * 1024;
    mallopt(M_ARENA_MAX, 4); // each keeps its own
    // Smaller thresholds give back more, but loading then spends its time on asking the system for memory.
    mallopt(M_MMAP_THRESHOLD, 32 * megabyte);
    mallopt(M_TRIM_THRESHOLD, 4 * megabyte);
}

void ReturnFreeMemorySoon() {
    static std::atomic_flag isAsked;
    if (isAsked.test_and_set())
        return;
    PostToUserInterfaceThread([] {
        isAsked.clear();
        malloc_trim(0);
    });
}

} // namespace platform
