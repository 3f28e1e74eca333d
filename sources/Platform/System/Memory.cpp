#include "Platform/System/Memory.h"

#include "Platform/Windows/UserInterfaceThread.h"

#include <algorithm>
#include <fstream>
#include <malloc.h>
#include <string>
#include <string_view>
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

// The files of control groups, in their present and their old form
struct GroupFiles {
    const char *folder, *limit, *usage;
    std::string_view inactive, active; // lines of memory.stat
};
constexpr GroupFiles presentFiles{"sys/fs/cgroup", "memory.max", "memory.current", "inactive_file", "active_file"};
constexpr GroupFiles oldFiles{"sys/fs/cgroup/memory", "memory.limit_in_bytes", "memory.usage_in_bytes",
                              "total_inactive_file", "total_active_file"};

std::uint64_t ReadNumber(const std::filesystem::path& file) {
    std::uint64_t number = 0;
    return std::ifstream(file) >> number ? number : unlimited; // there is none, or it is "max"
}

std::uint64_t GetMemoryOfGroup(const std::filesystem::path& group, const GroupFiles& files) {
    constexpr std::uint64_t noRealLimit = std::uint64_t(1) << 60;
    const std::uint64_t limit = ReadNumber(group / files.limit);
    if (limit > noRealLimit)
        return unlimited;
    std::uint64_t kept = 0; // of files that were read, until somebody needs the room
    std::ifstream statistics(group / "memory.stat");
    std::string name;
    for (std::uint64_t bytes = 0; statistics >> name >> bytes;)
        if (name == files.inactive || name == files.active)
            kept += bytes;
    const std::uint64_t usage = ReadNumber(group / files.usage);
    return limit - std::min(usage - std::min(kept, usage), limit);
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
    return std::min({GetMemoryOfSystem(), GetMemoryOfControlGroups(), GetMemoryBelowLimit()});
}

std::uint64_t GetMemoryOfControlGroups(const std::filesystem::path& root) {
    std::uint64_t available = unlimited;
    std::ifstream groups(root /
                         "proc/self/cgroup"); // lines such as "0::/user.slice" or, of old, "4:memory:/user.slice"
    std::string number, controllers, name;
    while (std::getline(groups, number, ':') && std::getline(groups, controllers, ':') && std::getline(groups, name)) {
        if (!controllers.empty() && controllers != "memory")
            continue;
        const GroupFiles& files = controllers.empty() ? presentFiles : oldFiles;
        std::filesystem::path group = std::filesystem::path(name).relative_path();
        available = std::min(available, GetMemoryOfGroup(root / files.folder / group, files));
        for (; !group.empty(); group = group.parent_path()) // those above limit it, too
            available = std::min(available, GetMemoryOfGroup(root / files.folder / group.parent_path(), files));
    }
    return available;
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
