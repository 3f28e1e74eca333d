#include "DicomDataModel/Tasks/DMDicomObserver.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"

DMDicomObserver::DMDicomObserver() = default;
DMDicomObserver::~DMDicomObserver() = default;

bool DMDicomObserver::Finish(std::unique_ptr<DMDataset>) {
    return false;
}

void DMDicomObserver::SetRunning() {
    {
        const std::lock_guard guard(textLock);
        if (stop.stop_requested())
            stop = std::stop_source();
    }
    state = State::Running;
}

void DMDicomObserver::SetIdle() {
    State expected = State::Running;
    if (DecrementPending() == 0 && state.compare_exchange_strong(expected, State::Idle))
        state.notify_all();
}

void DMDicomObserver::Cancel() {
    State expected = State::Running;
    if (!state.compare_exchange_strong(expected, State::Cancelled))
        return;
    ResetPending();
    RequestStop();
    state.notify_all();
}

void DMDicomObserver::RequestStop() {
    std::stop_source cancelled;
    {
        const std::lock_guard guard(textLock);
        cancelled = stop;
    }
    cancelled.request_stop(); // which calls those who wait for it
}

std::stop_token DMDicomObserver::GetStopToken() const {
    const std::lock_guard guard(textLock);
    return stop.get_token();
}

bool DMDicomObserver::IsRunning() const {
    return state == State::Running;
}

bool DMDicomObserver::IsCancelled() const {
    return state == State::Cancelled;
}

void DMDicomObserver::WaitWhileRunning() {
    if (!platform::IsUserInterfaceThread())
        return state.wait(State::Running);
    const auto isOver = [this] { return !IsRunning(); };
    const auto getText = [this] {
        const std::string known = GetText();
        return known.empty() ? "Waiting for the archive..." : known;
    };
    if (!platform::LetUserWait({.isOver = isOver, .getText = getText}))
        Cancel();
}

bool DMDicomObserver::IsPending() const {
    return pendingCount > 0;
}

void DMDicomObserver::IncrementPending() {
    ++pendingCount;
}

int DMDicomObserver::DecrementPending() {
    int count = pendingCount;
    while (count > 0 && !pendingCount.compare_exchange_weak(count, count - 1)) {
    }
    return std::max(count - 1, 0);
}

void DMDicomObserver::ResetPending() {
    pendingCount = 0;
}

std::string DMDicomObserver::GetText() const {
    const std::lock_guard guard(textLock);
    return text;
}

void DMDicomObserver::SetText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    text = newText;
}

int DMDicomObserver::GetProgressRange() const {
    return progressRange;
}

void DMDicomObserver::SetProgressRange(int range) {
    progressRange = range;
}

void DMDicomObserver::AppendText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    appendedText = newText;
}

std::string DMDicomObserver::GetAppendedText() const {
    const std::lock_guard guard(textLock);
    return appendedText;
}
