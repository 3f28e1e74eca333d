#include "Support/Sandbox.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace test {

namespace {

[[noreturn]] void Fail(const char* what) {
    std::fprintf(stderr, "The tests need a sandbox: %s: %s\n", what, std::strerror(errno));
    std::exit(1);
}

// Many containers refuse it.
bool EnterOwnNetwork() {
    const auto user = getuid();
    const auto group = getgid();
    if (unshare(CLONE_NEWNET) != 0) {
        // An ordinary user gets one by becoming root of a user namespace.
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
            return false;
        std::ofstream("/proc/self/setgroups") << "deny";
        std::ofstream("/proc/self/uid_map") << user << ' ' << user << " 1";
        std::ofstream("/proc/self/gid_map") << group << ' ' << group << " 1";
    }
    const int control = socket(AF_INET, SOCK_DGRAM, 0);
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    if (control < 0 || ioctl(control, SIOCGIFFLAGS, &loopback) != 0)
        Fail("loopback");
    loopback.ifr_flags |= IFF_UP;
    if (ioctl(control, SIOCSIFFLAGS, &loopback) != 0)
        Fail("loopback");
    close(control);
    return true;
}

// Servers lie there, which ordinary users do not have in their path.
void FindServers() {
    const char* const path = std::getenv("PATH");
    setenv("PATH", (path ? path + std::string(":/usr/sbin") : "/usr/bin:/usr/sbin").c_str(), 1);
}

std::filesystem::path EnterOwnHome() {
    auto pattern = (std::filesystem::temp_directory_path() / "lumedra-test-XXXXXX").string();
    if (!mkdtemp(pattern.data()))
        Fail("temporary folder");
    const std::filesystem::path folder = pattern;
    for (const char* name : {"home", "system", "runtime", "temporary", "work"})
        std::filesystem::create_directory(folder / name);
    std::filesystem::permissions(folder / "runtime", std::filesystem::perms::owner_all);
    std::filesystem::permissions(folder / "temporary", std::filesystem::perms::all); // as any other

    setenv("HOME", (folder / "home").c_str(), 1);
    setenv("XDG_RUNTIME_DIR", (folder / "runtime").c_str(), 1);
    // Processes that are ended on purpose leave their files there, and so their whole sandbox.
    setenv("TMPDIR", (folder / "temporary").c_str(), 1);
    for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        unsetenv(name);
    // Nobody outside calls the program that is tested, unless a test has a bus of its own.
    setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + (folder / "no-bus").string()).c_str(), 1);
    setenv("LUMEDRA_SYSTEM_FOLDER", (folder / "system").c_str(), 1);
    return folder;
}

struct Sandbox {
    Sandbox() : hasOwnNetwork(EnterOwnNetwork()), folder(EnterOwnHome()) { FindServers(); }
    ~Sandbox() {
        std::error_code ignored;
        if (getpid() == owner) // forked children, as of death tests, leave the folder alone
            std::filesystem::remove_all(folder, ignored);
    }

    const bool hasOwnNetwork;
    const std::filesystem::path folder;
    const pid_t owner = getpid();
};

// The first static object of the program and the last to go: others read and write settings.
[[gnu::init_priority(101)]] const Sandbox sandbox;

} // namespace

const std::filesystem::path& SandboxFolder() {
    return sandbox.folder;
}

bool HasOwnNetwork() {
    return sandbox.hasOwnNetwork;
}

} // namespace test
