#include "Platform/WaitCursor.h"

#include "Platform/UserInterfaceThread.h"

#include <QCursor>
#include <QGuiApplication>

#include <atomic>

namespace platform {

namespace {

std::atomic<int> waits = 0;
int pauses = 0;

void ShowOrHide() {
    static bool shown = false;
    const bool wanted = waits > 0 && pauses == 0;
    if (wanted == shown || !qGuiApp)
        return;
    if (wanted)
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    else
        QGuiApplication::restoreOverrideCursor();
    shown = wanted;
}

} // namespace

void CountWaitCursor(int change) {
    waits += change;
    if (IsUserInterfaceThread())
        ShowOrHide();
    else
        PostToUserInterfaceThread(ShowOrHide);
}

WaitCursor::WaitCursor() {
    CountWaitCursor(1);
}

WaitCursor::~WaitCursor() {
    CountWaitCursor(-1);
}

WaitCursorPause::WaitCursorPause() {
    ++pauses;
    ShowOrHide();
}

WaitCursorPause::~WaitCursorPause() {
    --pauses;
    ShowOrHide();
}

} // namespace platform
