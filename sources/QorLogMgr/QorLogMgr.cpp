#include "QorLogMgr/QorLogMgr.h"

#include <cstdio>

int log_message(const char* text, int, int, const char*, int) {
    std::printf("# %s\n", text ? text : "");
    return 0;
}
