#include "Support/FullDisk.h"

#include <csignal>

namespace test {

FullDisk::FullDisk() {
    std::signal(SIGXFSZ, SIG_IGN); // the write then fails
    getrlimit(RLIMIT_FSIZE, &former);
    const rlimit full{.rlim_cur = 0, .rlim_max = former.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
}

FullDisk::~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &former);
}

} // namespace test
