#include "DicomDataModel/DMDicomObserver.h"

#include "DicomDataModel/DMDataset.h"
#include "Platform/UserInterfaceThread.h"

DMDicomObserver::DMDicomObserver() = default;
DMDicomObserver::~DMDicomObserver() = default;

bool DMDicomObserver::Finish(std::unique_ptr<DMDataset> dataset) {
    {
        const std::lock_guard guard(textLock);
        value = std::move(dataset);
    }
    SetIdle();
    return true;
}

std::unique_ptr<DMDataset> DMDicomObserver::TakeValue() {
    const std::lock_guard guard(textLock);
    return std::move(value);
}

void DMDicomObserver::SetState(State newState) {
    state = newState;
    state.notify_all();
}

void DMDicomObserver::SetRunning() {
    SetState(State::Running);
}

// Whoever has waited while it was running finds it no longer pending.
void DMDicomObserver::SetIdle() {
    DecrementPending();
    SetState(State::Idle);
}

void DMDicomObserver::Cancel() {
    State expected = State::Running;
    if (state.compare_exchange_strong(expected, State::Cancelled))
        state.notify_all();
}

bool DMDicomObserver::IsRunning() const {
    return state == State::Running;
}

bool DMDicomObserver::IsCancelled() const {
    return state == State::Cancelled;
}

void DMDicomObserver::WaitWhileRunning() {
    if (platform::IsUserInterfaceThread())
        platform::WaitUntil([this] { return !IsRunning(); });
    else
        state.wait(State::Running);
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
