#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>

class DMDataset;
class DMDicomTreeElement;
class DMException;

// How an archive operation, which runs on a pool thread, reports to whoever started it. The worker tells progress,
// result or error; the other side looks at the state, and may cancel.
class DMDicomObserver {
public:
    DMDicomObserver();
    virtual ~DMDicomObserver();
    DMDicomObserver(const DMDicomObserver&) = delete;
    DMDicomObserver& operator=(const DMDicomObserver&) = delete;

    virtual void OnResult(DMDicomTreeElement* element) = 0;
    virtual void OnError(const DMException& exception) = 0;
    // A data set has come that this observer waited for; it becomes idle. False when the data set was not wanted.
    virtual bool Finish(std::unique_ptr<DMDataset> dataset);
    std::unique_ptr<DMDataset> TakeValue(); // what the last Finish brought, or null

    // Idle, running, cancelled. Only a running operation can be cancelled.
    virtual void SetRunning();
    virtual void SetIdle(); // also one pending operation less
    virtual void Cancel();
    virtual bool IsRunning() const;
    virtual bool IsCancelled() const;
    virtual void WaitWhileRunning(); // which may need the user-interface thread: it goes on serving others

    // Operations that are still outstanding for this observer.
    virtual bool IsPending() const;
    virtual void IncrementPending();
    virtual int DecrementPending(); // not below 0; answers the new number
    virtual void ResetPending();

    virtual std::string GetText() const; // of the progress display
    virtual void SetText(const std::string& text);
    virtual int GetProgressRange() const; // number of steps
    virtual void SetProgressRange(int range);
    virtual void ProgressStart() = 0;
    virtual void ProgressStep() = 0;
    virtual void ProgressEnd() = 0;

    // A message for the user that the operation leaves behind. This one keeps only the last.
    virtual void AppendText(const std::string& text);
    virtual std::string GetAppendedText() const;

protected:
    mutable std::mutex textLock; // guards both texts and the value: several workers may share an observer
    std::string text;
    std::string appendedText;

private:
    enum class State { Idle, Running, Cancelled };
    void SetState(State newState);

    std::unique_ptr<DMDataset> value;
    std::atomic<State> state = State::Idle;
    std::atomic<int> progressRange = 0;
    std::atomic<int> pendingCount = 0;
};
