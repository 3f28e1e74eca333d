#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

class DMDataset;
class DMDicomTreeElement;
class DMException;

// How an archive operation, whose requests run on pool threads, reports to whoever started it. The workers tell
// progress, results and errors; the other side looks at the state, and may cancel it without touching any other.
class DMDicomObserver {
public:
    DMDicomObserver();
    virtual ~DMDicomObserver();
    DMDicomObserver(const DMDicomObserver&) = delete;
    DMDicomObserver& operator=(const DMDicomObserver&) = delete;

    virtual void OnResult(DMDicomTreeElement* element) = 0;
    virtual void OnError(const DMException& exception, DMDicomTreeElement* element) = 0; // null when it has gone
    // A data set has come. False when this observer does not want it, as most do not.
    virtual bool Finish(std::unique_ptr<DMDataset> dataset);

    // Idle, running, cancelled. Only a running operation can be cancelled, and it stays so until the next one begins.
    virtual void SetRunning();
    virtual void SetIdle(); // one pending request less; the last one ends the operation
    virtual void Cancel();
    virtual bool IsRunning() const;
    virtual bool IsCancelled() const;
    // On the user-interface thread the user sees what he waits for, and may cancel it.
    virtual void WaitWhileRunning();
    // What the requests of the operation that runs obey.
    std::stop_token GetStopToken() const;

    // Requests that are still outstanding.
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
    void RequestStop();

    mutable std::mutex textLock; // guards all that is no plain number: several workers may share an observer
    std::string text;
    std::string appendedText;

private:
    enum class State { Idle, Running, Cancelled };

    std::stop_source stop;
    std::atomic<State> state = State::Idle;
    std::atomic<int> progressRange = 0;
    std::atomic<int> pendingCount = 0;
};
