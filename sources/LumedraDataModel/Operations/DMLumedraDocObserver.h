#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "Platform/Windows/WeakPointer.h"

#include <set>
#include <string>
#include <vector>

// What an archive operation does. What it tells depends on this.
enum class OperationType : int {
    Query = 0,
    LoadImages = 1,
    CopyTo = 2, // another archive
    SetAttributes = 3,
    Delete = 6,
    StoreToReceiver = 8, // a 3-D program, say
};

enum class OperationNews {
    Progress, // also by a failure that is told at the end
    Result,   // what has been asked for
    Error,    // that is told at once
    Ended,    // the last one; after a cancel only when something was changed up to then
};

class DMLumedraDocObserver;

struct DMObserverNotificationData {
    OperationNews news = OperationNews::Progress;
    platform::WeakPointer<DMDicomTreeElement> element; // may be deleted before anybody hears of it
    std::shared_ptr<DMLumedraDocObserver> observer;
    std::string text;     // why it failed
    std::stop_token stop; // of the operation

    bool IsWanted() const { return !stop.stop_requested(); } // it has not been cancelled since
};

// Hears of operations on the user-interface thread, later and in the order in which things happen.
class OperationListener : public platform::WeakTarget {
public:
    virtual void OnNews(const DMObserverNotificationData& data) = 0;

protected:
    ~OperationListener() = default;
};

// An archive operation that the user has started: what it is about, how far it has come, what went wrong. Tells its
// listener of each step, and can be cancelled alone. Shared by whoever started it and by its requests, so make it with
// std::make_shared.
class DMLumedraDocObserver : public DMDicomObserver, public std::enable_shared_from_this<DMLumedraDocObserver> {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    struct Failure {
        platform::WeakPointer<DMDicomTreeElement> element;
        std::string reason;
    };

    // Without a listener, errors are shown in message boxes and all else goes nowhere.
    explicit DMLumedraDocObserver(OperationListener* listener = nullptr)
        : listener(listener), hasListener(listener != nullptr) {}
    ~DMLumedraDocObserver() override;

    void EnablePosting(bool enable) { postingEnabled = enable; } // of all but errors, which are always told

    // To be called before requests are queued. What this observer was told of before is forgotten, and cancelled if it
    // still runs.
    void StartOperation(OperationType type, const Elements& elements = {});
    OperationType GetOperationType() const { return operationType; }
    bool ChangesArchive() const {
        return operationType != OperationType::Query && operationType != OperationType::LoadImages;
    }
    // Those that it is about; some may be deleted by now. For the user-interface thread.
    const std::vector<platform::WeakPointer<DMDicomTreeElement>>& GetElements() const { return elements; }
    bool IsAbout(const DMDicomTreeElement& element) const;
    // Also when the work list has been queried anew since.
    bool IsAboutPatientOf(const DMDicomTreeElement& image) const;
    bool HasUntoldResult() const { return untoldResults > 0 && !GetStopToken().stop_requested(); }

    // How far it has come, in steps of the progress range, as long as that is to be shown.
    bool ShowsProgress() const { return showsProgress && IsRunning(); }
    int GetStepCount() const { return stepCount; }
    int GetErrorCount() const;
    std::vector<Failure> GetFailures() const;
    void AddFailure(DMDicomTreeElement* element, const std::string& reason); // found out by whoever looked at a result

    void OnResult(DMDicomTreeElement* element) override;
    void OnError(const DMException& exception, DMDicomTreeElement* element) override;
    void SetIdle() override;
    void Cancel() override; // what it has reported, but nobody has looked at yet, is not wanted any more, either
    void ProgressStart() override;
    void ProgressStep() override;
    void ProgressEnd() override;
    void AppendText(const std::string& text) override; // unless it is there already

private:
    void ShowBusyCursor(bool show);
    void PostProgress();
    void Post(OperationNews news, DMDicomTreeElement* element = nullptr, const std::string& text = {});
    void Post(DMObserverNotificationData data);

    const platform::WeakPointer<OperationListener> listener;
    const bool hasListener; // or has had one
    std::vector<platform::WeakPointer<DMDicomTreeElement>> elements;
    std::set<std::string> patients; // of the elements: their IDs, or else studies
    std::vector<Failure> failures;  // guarded by textLock, as the texts
    std::atomic<bool> postingEnabled = true;
    std::atomic<OperationType> operationType = OperationType::Query;
    std::atomic<int> stepCount = 0;
    std::atomic<int> untoldResults = 0; // on their way to the user-interface thread
    std::atomic<bool> showsProgress = false;
    std::atomic<bool> showsBusyCursor = false;
};
