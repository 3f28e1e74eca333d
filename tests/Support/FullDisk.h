#pragma once

#include <sys/resource.h>

namespace test {

// While it lives, no file of this process grows, as on a full disk.
class FullDisk {
public:
    FullDisk();
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit former{};
};

} // namespace test
