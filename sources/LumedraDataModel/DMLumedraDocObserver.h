#pragma once

#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "Platform/Messages.h"

// What an archive operation does. The messages that tell of it depend on this.
enum class OperationType : int {
    Query = 0,
    LoadImages = 1,
    CopyTo = 2, // another archive
    SetAttributes = 3,
    Cancel = 4,
    Delete = 6,
    StoreToReceiver = 8, // a 3-D program, say
};

// What windows are told of archive operations. Without a word about it, both parameters are 0.
inline constexpr unsigned UWM_DOC_RESULT = 0x8190; // payload: DMObserverNotificationData
inline constexpr unsigned UWM_DOC_ITEM_DONE = 0x8191;
inline constexpr unsigned UWM_DOC_PROGRESS_START = 0x8192;
inline constexpr unsigned UWM_DOC_PROGRESS_END = 0x8193;
inline constexpr unsigned UWM_DOC_PROGRESS_STEP = 0x8194;
inline constexpr unsigned UWM_DOC_ERROR_TEXT = 0x8195;    // payload: std::string; sent, not posted
inline constexpr unsigned UWM_DOC_DELETE_RESULT = 0x8196; // wParam: 1 when the image was deleted
inline constexpr unsigned UWM_DOC_LOAD_FAILED = 0x8197;
inline constexpr unsigned UWM_DOC_STORE_FAILED = 0x8198;

class DMLumedraDocObserver;

struct DMObserverNotificationData {
    platform::WeakPointer<DMDicomTreeElement> element; // may be deleted before the message arrives
    std::shared_ptr<DMLumedraDocObserver> observer;
};

// Tells a window of the archive operations that the user has started. Shared by whoever started them and by the
// operations themselves, so make it with std::make_shared.
class DMLumedraDocObserver : public DMDicomObserver, public std::enable_shared_from_this<DMLumedraDocObserver> {
public:
    ~DMLumedraDocObserver() override;

    // Without a window, errors are shown in message boxes and all else goes nowhere.
    void SetWindow(const platform::WindowHandle& window);
    void EnablePosting(bool enable) { postingEnabled = enable; } // of results and progress; errors are always told

    // To be called before the operation is queued. True when it gets in the way of one that still runs: that is to be
    // cancelled, and this to be called again. A query goes with no other operation.
    bool StartOperation(OperationType type);
    OperationType GetOperationType() const { return operationType; }
    int GetErrorCount() const { return errorCount; } // since the start of the operation

    void OnResult(DMDicomTreeElement* element) override;
    void OnError(const DMException& exception) override;
    void SetRunning() override;
    void SetIdle() override;
    void Cancel() override;
    void ProgressStart() override { PostProgress(UWM_DOC_PROGRESS_START); }
    void ProgressStep() override { PostProgress(UWM_DOC_PROGRESS_STEP); }
    void ProgressEnd() override { PostProgress(UWM_DOC_PROGRESS_END); }
    void AppendText(const std::string& text) override; // unless it is there already

private:
    void ShowWaitCursor(bool show);
    void PostProgress(unsigned message) const;

    platform::WindowHandle window;
    std::atomic<bool> postingEnabled = true;
    std::atomic<OperationType> operationType = OperationType::Query;
    std::atomic<int> errorCount = 0;
    std::atomic<bool> showsWaitCursor = false;
};
