#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/WaitCursor.h"

DMLumedraDocObserver::~DMLumedraDocObserver() {
    ShowBusyCursor(false);
}

void DMLumedraDocObserver::SetWindow(const platform::WindowHandle& newWindow) {
    if (newWindow.IsWindow())
        window = newWindow;
}

void DMLumedraDocObserver::StartOperation(OperationType type, const Elements& newElements) {
    Cancel();
    {
        const std::lock_guard guard(textLock);
        failures.clear();
        appendedText.clear();
    }
    elements.clear();
    for (auto* element : newElements)
        elements.emplace_back(element);
    operationType = type;
    stepCount = 0;
    ShowBusyCursor(type == OperationType::Query);
    SetRunning();
}

bool DMLumedraDocObserver::IsAbout(const DMDicomTreeElement& element) const {
    return std::ranges::any_of(elements, [&](const auto& reference) { return reference.Get() == &element; });
}

int DMLumedraDocObserver::GetErrorCount() const {
    const std::lock_guard guard(textLock);
    return static_cast<int>(failures.size());
}

std::vector<DMLumedraDocObserver::Failure> DMLumedraDocObserver::GetFailures() const {
    const std::lock_guard guard(textLock);
    return failures;
}

void DMLumedraDocObserver::SetIdle() {
    const bool wasRunning = IsRunning();
    DMDicomObserver::SetIdle();
    if (!wasRunning || IsRunning())
        return;
    ShowBusyCursor(false);
    if (postingEnabled)
        Post(UWM_DOC_OPERATION_ENDED);
}

void DMLumedraDocObserver::Cancel() {
    RequestStop();
    if (!IsRunning())
        return;
    ShowBusyCursor(false);
    DMDicomObserver::Cancel();
    ProgressEnd();
    if (ChangesArchive() && postingEnabled)
        Post(UWM_DOC_OPERATION_ENDED, {.observer = weak_from_this().lock()}); // wanted all the same
}

// The cursor has a counter for the whole program, so each observer takes back only what it has added.
void DMLumedraDocObserver::ShowBusyCursor(bool show) {
    if (showsBusyCursor.exchange(show) != show)
        platform::CountBackgroundWork(show ? 1 : -1);
}

void DMLumedraDocObserver::OnResult(DMDicomTreeElement* element) {
    if (operationType != OperationType::Query) // whose steps are what it has found
        ++stepCount;
    if (!postingEnabled)
        return;
    switch (operationType) {
    case OperationType::CopyTo:
    case OperationType::StoreToReceiver:
        return Post(UWM_DOC_ITEM_DONE, element);
    case OperationType::SetAttributes:
        return;
    case OperationType::Delete:
        return Post(UWM_DOC_DELETE_RESULT, element);
    default:
        LogTrace(LogLevel::Debug, "LumedraDocObserver::Post");
        Post(UWM_DOC_RESULT, element);
    }
}

void DMLumedraDocObserver::OnError(const DMException& exception, DMDicomTreeElement* element) {
    const std::string& text = exception.GetDescription();
    LogException(LogLevel::Error, exception);
    ++stepCount;
    AddFailure(element, text);
    if (!window.IsWindow()) {
        platform::ShowMessageBox(text, platform::MessageBoxIcon::Error);
        return;
    }
    switch (operationType) {
    case OperationType::LoadImages:
        return Post(UWM_DOC_LOAD_FAILED, element, text);
    case OperationType::CopyTo:
        return Post(UWM_DOC_ITEM_DONE, element, text);
    case OperationType::Delete:
        return Post(UWM_DOC_DELETE_RESULT, element, text);
    case OperationType::StoreToReceiver:
        return Post(UWM_DOC_STORE_FAILED, element, text);
    default:
        Post(UWM_DOC_ERROR_TEXT, element, text);
    }
}

void DMLumedraDocObserver::AddFailure(DMDicomTreeElement* element, const std::string& reason) {
    const std::lock_guard guard(textLock);
    failures.push_back({element, reason});
}

void DMLumedraDocObserver::ProgressStart() {
    showsProgress = GetProgressRange() >= 1 && postingEnabled;
    PostProgress(UWM_DOC_PROGRESS_START);
}

void DMLumedraDocObserver::ProgressEnd() {
    showsProgress = false;
    PostProgress(UWM_DOC_PROGRESS_END);
}

void DMLumedraDocObserver::ProgressStep() {
    ++stepCount;
    PostProgress(UWM_DOC_PROGRESS_STEP);
}

void DMLumedraDocObserver::PostProgress(unsigned message) {
    if (GetProgressRange() >= 1 && postingEnabled)
        Post(message);
}

void DMLumedraDocObserver::Post(unsigned message, DMDicomTreeElement* element, const std::string& text) {
    Post(message, {element, weak_from_this().lock(), text, GetStopToken()});
}

void DMLumedraDocObserver::Post(unsigned message, DMObserverNotificationData data) {
    platform::PostMessage(window, message, std::make_shared<DMObserverNotificationData>(std::move(data)));
}

void DMLumedraDocObserver::AppendText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    if (appendedText.find(newText) != appendedText.npos)
        return;
    const bool needsNewLine = !appendedText.empty() && !appendedText.ends_with('\n') && !newText.starts_with('\n');
    appendedText += (needsNewLine ? "\n" : "") + newText;
}
