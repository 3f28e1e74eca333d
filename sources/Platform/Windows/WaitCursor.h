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

// Something goes on in the background, but the user need not wait for it: an arrow that is busy. +1 begins it, -1 ends
// it.
void CountBackgroundWork(int change);

// Brings the ordinary cursor back while the user has something to answer, until his answer makes him wait anew. On the
// user-interface thread.
class WaitCursorPause {
public:
    WaitCursorPause();
    ~WaitCursorPause();
    WaitCursorPause(const WaitCursorPause&) = delete;
    WaitCursorPause& operator=(const WaitCursorPause&) = delete;

private:
    const int formerWaits;
};

} // namespace platform
