#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "Platform/Windows/Messages.h"

#include <string>
#include <vector>

// What an archive operation does. The messages that tell of it depend on this.
enum class OperationType : int {
    Query = 0,
    LoadImages = 1,
    CopyTo = 2, // another archive
    SetAttributes = 3,
    Delete = 6,
    StoreToReceiver = 8, // a 3-D program, say
};

// What windows are told of archive operations. All come with DMObserverNotificationData.
inline constexpr unsigned UWM_DOC_RESULT = 0x8190;
inline constexpr unsigned UWM_DOC_ITEM_DONE = 0x8191;
inline constexpr unsigned UWM_DOC_PROGRESS_START = 0x8192;
inline constexpr unsigned UWM_DOC_PROGRESS_END = 0x8193;
inline constexpr unsigned UWM_DOC_PROGRESS_STEP = 0x8194;
inline constexpr unsigned UWM_DOC_ERROR_TEXT = 0x8195;
inline constexpr unsigned UWM_DOC_DELETE_RESULT = 0x8196; // with a text when the image could not be deleted
inline constexpr unsigned UWM_DOC_LOAD_FAILED = 0x8197;
inline constexpr unsigned UWM_DOC_STORE_FAILED = 0x8198;
// The last one of each operation. A cancelled one has it only when it has changed an archive up to then.
inline constexpr unsigned UWM_DOC_OPERATION_ENDED = 0x8199;

class DMLumedraDocObserver;

struct DMObserverNotificationData {
    platform::WeakPointer<DMDicomTreeElement> element; // may be deleted before the message arrives
    std::shared_ptr<DMLumedraDocObserver> observer;
    std::string text;     // why it failed
    std::stop_token stop; // of the operation

    bool IsWanted() const { return !stop.stop_requested(); } // it has not been cancelled since
};

// An archive operation that the user has started: what it is about, how far it has come, what went wrong. Tells a
// window of each step, and can be cancelled alone. Shared by whoever started it and by its requests, so make it with
// std::make_shared.
class DMLumedraDocObserver : public DMDicomObserver, public std::enable_shared_from_this<DMLumedraDocObserver> {
public:
    using Elements = std::vector<DMDicomTreeElement*>;

    struct Failure {
        platform::WeakPointer<DMDicomTreeElement> element;
        std::string reason;
    };

    ~DMLumedraDocObserver() override;

    // Without a window, errors are shown in message boxes and all else goes nowhere.
    void SetWindow(const platform::WindowHandle& window);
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
    void PostProgress(unsigned message);
    void Post(unsigned message, DMDicomTreeElement* element = nullptr, const std::string& text = {});
    void Post(unsigned message, DMObserverNotificationData data);

    platform::WindowHandle window;
    std::vector<platform::WeakPointer<DMDicomTreeElement>> elements;
    std::vector<Failure> failures; // guarded by textLock, as the texts
    std::atomic<bool> postingEnabled = true;
    std::atomic<OperationType> operationType = OperationType::Query;
    std::atomic<int> stepCount = 0;
    std::atomic<bool> showsProgress = false;
    std::atomic<bool> showsBusyCursor = false;
};
