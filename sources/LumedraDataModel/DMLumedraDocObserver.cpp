#include "LumedraDataModel/DMLumedraDocObserver.h"

#include "LumedraInfrastructure/Log.h"
#include "Platform/MessageBox.h"
#include "Platform/WaitCursor.h"

DMLumedraDocObserver::~DMLumedraDocObserver() {
    ShowWaitCursor(false);
}

void DMLumedraDocObserver::SetWindow(const platform::WindowHandle& newWindow) {
    if (newWindow.IsWindow())
        window = newWindow;
}

bool DMLumedraDocObserver::StartOperation(OperationType type) {
    const bool involvesQuery = type == OperationType::Query || operationType == OperationType::Query;
    const bool isBusy = type == OperationType::Cancel || (IsRunning() && involvesQuery);
    operationType = type;
    errorCount = 0;
    if (type == OperationType::Cancel)
        Cancel();
    else
        SetRunning();
    return isBusy;
}

void DMLumedraDocObserver::SetRunning() {
    if (operationType == OperationType::Query) {
        IncrementPending();
        ShowWaitCursor(true);
    }
    DMDicomObserver::SetRunning();
}

void DMLumedraDocObserver::SetIdle() {
    ShowWaitCursor(false);
    DMDicomObserver::SetIdle();
}

void DMLumedraDocObserver::Cancel() {
    ShowWaitCursor(false);
    DMDicomObserver::Cancel();
}

// The cursor has a counter for the whole program, so each observer takes back only what it has added.
void DMLumedraDocObserver::ShowWaitCursor(bool show) {
    if (showsWaitCursor.exchange(show) != show)
        platform::CountWaitCursor(show ? 1 : -1);
}

void DMLumedraDocObserver::OnResult(DMDicomTreeElement* element) {
    if (!postingEnabled)
        return;
    switch (operationType) {
    case OperationType::CopyTo:
    case OperationType::StoreToReceiver:
        platform::PostMessage(window, UWM_DOC_ITEM_DONE);
        break;
    case OperationType::SetAttributes:
    case OperationType::Cancel:
        break;
    case OperationType::Delete:
        platform::PostMessage(window, UWM_DOC_DELETE_RESULT, 1);
        break;
    default:
        LogTrace(LogLevel::Debug, "LumedraDocObserver::Post");
        platform::PostMessage(
            window, UWM_DOC_RESULT,
            std::make_shared<DMObserverNotificationData>(DMObserverNotificationData{element, shared_from_this()}));
    }
}

void DMLumedraDocObserver::OnError(const DMException& exception) {
    LogException(LogLevel::Error, exception);
    ++errorCount;
    if (!window.IsWindow()) {
        platform::ShowMessageBox(exception.GetDescription(), platform::MessageBoxIcon::Error);
        return;
    }
    switch (operationType) {
    case OperationType::LoadImages:
        platform::PostMessage(window, UWM_DOC_LOAD_FAILED);
        break;
    case OperationType::CopyTo:
        platform::PostMessage(window, UWM_DOC_ITEM_DONE);
        break;
    case OperationType::Delete:
        platform::PostMessage(window, UWM_DOC_DELETE_RESULT, 0);
        break;
    case OperationType::StoreToReceiver:
        platform::PostMessage(window, UWM_DOC_STORE_FAILED);
        break;
    default:
        platform::SendMessage(window, UWM_DOC_ERROR_TEXT,
                              reinterpret_cast<std::uintptr_t>(&exception.GetDescription()));
    }
}

void DMLumedraDocObserver::PostProgress(unsigned message) const {
    if (GetProgressRange() >= 1 && postingEnabled)
        platform::PostMessage(window, message);
}

void DMLumedraDocObserver::AppendText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    if (appendedText.find(newText) == appendedText.npos)
        appendedText += newText;
}
