#pragma once

#include <chrono>

// Two workstations correct, draw and delete in one archive, by random orders that the seed repeats. Meanwhile the
// archive is slow, busy, full, silent or stopped, and now and then a workstation is killed and started again. Prints
// all that happens and, in the end, where the archive holds something else than the workstations have said. False when
// it does, unless a message has named patient and action.
//
// Call it before anything has started threads.
bool LetTwoWork(std::chrono::seconds time, unsigned seed);
