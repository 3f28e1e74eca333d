#include "Platform/System/Memory.h"

#include "Support/Sandbox.h"

#include <fstream>
#include <gtest/gtest.h>

using namespace platform;

namespace {

struct MemoryCase {
    const char* name;
    std::vector<std::pair<const char*, const char*>> files;
    std::uint64_t available;
};

constexpr const char* present = "0::/user.slice/session.scope\n";
constexpr const char* old = "5:cpu:/\n4:memory:/box\n0::/\n";

const MemoryCase cases[] = {
    {"none", {}, UINT64_MAX},
    {"unlimited", {{"proc/self/cgroup", present}, {"sys/fs/cgroup/user.slice/memory.max", "max\n"}}, UINT64_MAX},
    {"own",
     {{"proc/self/cgroup", present},
      {"sys/fs/cgroup/user.slice/session.scope/memory.max", "1000\n"},
      {"sys/fs/cgroup/user.slice/session.scope/memory.current", "800\n"},
      {"sys/fs/cgroup/user.slice/session.scope/memory.stat", "anon 500\ninactive_file 100\nactive_file 200\n"}},
     500},
    {"above",
     {{"proc/self/cgroup", present},
      {"sys/fs/cgroup/user.slice/session.scope/memory.max", "1000\n"},
      {"sys/fs/cgroup/user.slice/session.scope/memory.current", "100\n"},
      {"sys/fs/cgroup/user.slice/memory.max", "300\n"},
      {"sys/fs/cgroup/user.slice/memory.current", "400\n"}},
     0},
    {"old",
     {{"proc/self/cgroup", old},
      {"sys/fs/cgroup/memory/memory.limit_in_bytes", "9223372036854771712\n"},
      {"sys/fs/cgroup/memory/box/memory.limit_in_bytes", "1000\n"},
      {"sys/fs/cgroup/memory/box/memory.usage_in_bytes", "700\n"},
      {"sys/fs/cgroup/memory/box/memory.stat", "inactive_file 1\ntotal_inactive_file 50\n"}},
     350},
};

} // namespace

TEST(Memory, TheLimitsOfControlGroupsCountButNotWhatTheyKeepOfFiles) {
    for (const MemoryCase& entry : cases) {
        const auto root = test::SandboxFolder() / "groups" / entry.name;
        for (const auto& [file, text] : entry.files) {
            std::filesystem::create_directories((root / file).parent_path());
            std::ofstream(root / file) << text;
        }
        EXPECT_EQ(GetMemoryOfControlGroups(root), entry.available) << entry.name;
    }
}
