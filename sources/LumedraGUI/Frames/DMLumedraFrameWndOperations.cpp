#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMProgressBar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/CommandTarget.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"

// What the window does when archive operations report.

namespace {

// Why the last invalid image of those that are being loaded is none.
std::optional<std::string> invalidImageReason;

void ReportLoadProblem(const std::string& reason) {
    constexpr unsigned problemText = 5336;
    const std::string text = platform::LoadString(problemText) + reason;
    LogTrace(LogLevel::Error, text);
    platform::ShowMessageBox(text, platform::MessageBoxIcon::Error);
}

std::string FormatCount(int count, int total) {
    return std::to_string(count) + "/" + std::to_string(total);
}

void Tell(const std::string& text) {
    platform::ShowMessageBox(text, platform::MessageBoxIcon::None);
}

} // namespace

std::intptr_t DMLumedraFrameWnd::OnMessage(const platform::Message& message) {
    switch (message.id) {
    case UWM_DOC_RESULT:
        OnOperationResult(message.Payload<DMObserverNotificationData>());
        break;
    case UWM_DOC_ITEM_DONE:
    case UWM_DOC_PROGRESS_STEP:
    case UWM_DOC_LOAD_FAILED:
    case UWM_DOC_STORE_FAILED:
        OnOperationStep();
        break;
    case UWM_DOC_PROGRESS_START:
        platform::RunApplicationCommand(command::ProgressStart);
        break;
    case UWM_DOC_PROGRESS_END:
        platform::RunApplicationCommand(command::ProgressEnd);
        break;
    case UWM_DOC_ERROR_TEXT:
        platform::ShowMessageBox(message.Payload<const std::string>(), platform::MessageBoxIcon::Error);
        break;
    }
    return 0;
}

void DMLumedraFrameWnd::OnOperationResult(const DMObserverNotificationData& notification) {
    try {
        DMLumedraDoc& doc = GetLumedraDocument();
        auto* const element = notification.element.Get();
        if (!notification.observer)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "The observer data is not valid.\n");
        if (doc.IsObserverCancelled(*notification.observer))
            return;
        if (!element)
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "The loaded data is not valid.\n");
        if (auto* const image = dynamic_cast<DMImage*>(element))
            return OnImageLoaded(*image);
        doc.DecrementObserverPending(notification.observer.get());
        if (!doc.IsIdle(notification.observer.get()))
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Cannot access the worklist.\n");
        doc.OnWorkListDataLoaded(*element);
    } catch (const DMException& exception) {
        ReportLoadProblem(exception.GetDescription());
    } catch (const std::exception& exception) {
        ReportLoadProblem(exception.what());
    }
}

void DMLumedraFrameWnd::OnImageLoaded(DMImage& image) {
    DMLumedraDoc& doc = GetLumedraDocument();
    if (std::string reason; image.Validate(&reason))
        doc.OnImageLoaded(image);
    else
        invalidImageReason = reason;
    OnOperationStep();
    if (image.GetAttributeValue(tag::Modality) == "KO") {
        doc.UpdateAllViews(nullptr, hint::KeyObjectLoaded);
        return;
    }
    if (!DMProgressBar::IsIdle())
        return;
    if (doc.MergeDisplaySets())
        doc.UpdateAllViews(nullptr, hint::DisplaySetsMerged);
    platform::RunApplicationCommand(command::ImagesShown);
    constexpr unsigned invalidImagesText = 5335;
    if (const auto reason = std::exchange(invalidImageReason, {}))
        platform::ShowMessageBox(platform::LoadString(invalidImagesText) + *reason);
}

void DMLumedraFrameWnd::OnOperationStep() {
    if (!DMProgressBar::Step()) {
        platform::RunApplicationCommand(command::ProgressStep);
        return;
    }
    platform::RunApplicationCommand(command::ProgressEnd);
    if (const auto observer = GetLumedraDocument().GetLastObserver())
        ReportOperation(*observer);
}

void DMLumedraFrameWnd::ReportOperation(const DMLumedraDocObserver& observer) const {
    const int errors = observer.GetErrorCount();
    const int total = observer.GetProgressRange();
    switch (observer.GetOperationType()) {
    case OperationType::LoadImages:
        if (errors > 0) {
            const std::string details = observer.GetAppendedText();
            Tell(platform::FormatString(5171, {" (" + FormatCount(total - errors, total) + ")"}) +
                 (details.empty() ? "" : "\n" + details));
        }
        break;
    case OperationType::CopyTo:
        Tell(errors == total ? platform::FormatString(5137, {std::to_string(total)})
                             : platform::FormatString(5138, {FormatCount(total - errors, total)}));
        break;
    case OperationType::Delete:
        if (errors > 0)
            Tell(platform::FormatString(5148, {std::to_string(errors)}));
        break;
    default:
        break;
    }
}

void DMLumedraFrameWnd::OnCancelLoading() {
    for (const unsigned id : {command::CancelAllOperations, command::ClearImageDisplay, command::ProgressEnd})
        platform::RunApplicationCommand(id);
}

// Progress

void DMLumedraFrameWnd::ShowProgress(const std::string& label, int total) {
    DMProgressBar::Begin(label, total);
    progressBar->Restart();
}

void DMLumedraFrameWnd::StepProgress() {
    progressBar->show();
    progressBar->UpdateLayout();
}

void DMLumedraFrameWnd::EndProgress() {
    progressBar->End();
}
