#include "Platform/Windows/WaitCursor.h"

#include "Platform/Windows/UserInterfaceThread.h"

#include <QCursor>
#include <QGuiApplication>

#include <atomic>

namespace platform {

namespace {

std::atomic<int> waits = 0;
std::atomic<int> backgroundWork = 0;
int pauses = 0;

void Update() {
    static std::optional<Qt::CursorShape> shown;
    std::optional<Qt::CursorShape> wanted;
    if (waits > 0)
        wanted = Qt::WaitCursor;
    else if (pauses == 0 && backgroundWork > 0)
        wanted = Qt::BusyCursor;
    if (wanted == shown || !qGuiApp)
        return;
    if (shown)
        QGuiApplication::restoreOverrideCursor();
    if (wanted)
        QGuiApplication::setOverrideCursor(*wanted);
    shown = wanted;
}

void UpdateOnAnyThread() {
    if (IsUserInterfaceThread())
        Update();
    else
        PostToUserInterfaceThread(Update);
}

} // namespace

void CountBackgroundWork(int change) {
    backgroundWork += change;
    UpdateOnAnyThread();
}

WaitCursor::WaitCursor() {
    ++waits;
    UpdateOnAnyThread();
}

WaitCursor::~WaitCursor() {
    --waits;
    UpdateOnAnyThread();
}

WaitCursorPause::WaitCursorPause() : formerWaits(waits.exchange(0)) {
    ++pauses;
    Update();
}

WaitCursorPause::~WaitCursorPause() {
    waits += formerWaits;
    --pauses;
    Update();
}

} // namespace platform
