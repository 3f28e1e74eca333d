#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/WaitCursor.h"

namespace {

// Several people may be without an ID.
std::string IdentifyPatient(const DMDicomTreeElement& image) {
    const auto find = [&](std::uint32_t tag) {
        return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
    };
    const std::string id = find(tag::PatientID);
    return id.empty() ? find(tag::StudyInstanceUID) : id;
}

} // namespace

DMLumedraDocObserver::~DMLumedraDocObserver() {
    ShowBusyCursor(false);
}

void DMLumedraDocObserver::StartOperation(OperationType type, const Elements& newElements) {
    Cancel();
    {
        const std::lock_guard guard(textLock);
        failures.clear();
        appendedText.clear();
    }
    elements.clear();
    patients.clear();
    for (auto* element : newElements) {
        elements.emplace_back(element);
        if (type == OperationType::CopyTo)
            patients.insert(IdentifyPatient(*element));
    }
    operationType = type;
    stepCount = 0;
    ShowBusyCursor(type == OperationType::Query);
    SetRunning();
}

bool DMLumedraDocObserver::IsAbout(const DMDicomTreeElement& element) const {
    return std::ranges::any_of(elements, [&](const auto& reference) { return reference.Get() == &element; });
}

bool DMLumedraDocObserver::IsAboutPatientOf(const DMDicomTreeElement& image) const {
    return patients.contains(IdentifyPatient(image));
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
        Post(OperationNews::Ended);
}

void DMLumedraDocObserver::Cancel() {
    RequestStop();
    if (!IsRunning())
        return;
    ShowBusyCursor(false);
    DMDicomObserver::Cancel();
    ProgressEnd();
    if (ChangesArchive() && postingEnabled)
        Post({.news = OperationNews::Ended, .observer = weak_from_this().lock()}); // wanted all the same
}

// The cursor has a counter for the whole program, so each observer takes back only what it has added.
void DMLumedraDocObserver::ShowBusyCursor(bool show) {
    if (showsBusyCursor.exchange(show) != show)
        platform::CountBackgroundWork(show ? 1 : -1);
}

void DMLumedraDocObserver::OnResult(DMDicomTreeElement* element) {
    if (operationType != OperationType::Query) // whose steps are what it has found
        ++stepCount;
    if (!postingEnabled || operationType == OperationType::SetAttributes)
        return;
    if (ChangesArchive())
        return Post(OperationNews::Progress, element);
    LogTrace(LogLevel::Debug, "LumedraDocObserver::Post");
    Post(OperationNews::Result, element);
}

void DMLumedraDocObserver::OnError(const DMException& exception, DMDicomTreeElement* element) {
    const std::string& text = exception.GetDescription();
    LogException(LogLevel::Error, exception);
    ++stepCount;
    AddFailure(element, text);
    if (!hasListener) {
        platform::ShowMessageBox(text, platform::MessageBoxIcon::Error);
        return;
    }
    const bool isToldAtOnce = operationType == OperationType::Query || operationType == OperationType::SetAttributes;
    Post(isToldAtOnce ? OperationNews::Error : OperationNews::Progress, element, text);
}

void DMLumedraDocObserver::AddFailure(DMDicomTreeElement* element, const std::string& reason) {
    const std::lock_guard guard(textLock);
    failures.push_back({element, reason});
}

void DMLumedraDocObserver::ProgressStart() {
    showsProgress = GetProgressRange() >= 1 && postingEnabled;
    PostProgress();
}

void DMLumedraDocObserver::ProgressEnd() {
    showsProgress = false;
    PostProgress();
}

void DMLumedraDocObserver::ProgressStep() {
    ++stepCount;
    PostProgress();
}

void DMLumedraDocObserver::PostProgress() {
    if (GetProgressRange() >= 1 && postingEnabled)
        Post(OperationNews::Progress);
}

void DMLumedraDocObserver::Post(OperationNews news, DMDicomTreeElement* element, const std::string& text) {
    Post({news, element, weak_from_this().lock(), text, GetStopToken()});
}

void DMLumedraDocObserver::Post(DMObserverNotificationData data) {
    if (!hasListener)
        return;
    const int results = data.news == OperationNews::Result && data.observer ? 1 : 0;
    untoldResults += results;
    platform::PostToUserInterfaceThread([listener = listener, data = std::move(data), results] {
        if (data.observer)
            data.observer->untoldResults -= results;
        if (auto* const present = listener.Get())
            present->OnNews(data);
    });
}

void DMLumedraDocObserver::AppendText(const std::string& newText) {
    const std::lock_guard guard(textLock);
    if (appendedText.find(newText) != appendedText.npos)
        return;
    const bool needsNewLine = !appendedText.empty() && !appendedText.ends_with('\n') && !newText.starts_with('\n');
    appendedText += (needsNewLine ? "\n" : "") + newText;
}
