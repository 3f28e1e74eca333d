#pragma once

namespace platform {

// Shows the wait cursor while at least one of these lives. May be made on any thread.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};

// The same as a plain counter: +1 begins a wait, -1 ends it.
void CountWaitCursor(int change);

} // namespace platform
