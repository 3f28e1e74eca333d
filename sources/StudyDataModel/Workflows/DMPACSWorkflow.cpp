#include "StudyDataModel/Workflows/DMPACSWorkflow.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/UserInterfaceThread.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

namespace {

std::shared_ptr<std::stop_source> currentOperations = std::make_shared<std::stop_source>();

} // namespace

DMPACSWorkflow::DMPACSWorkflow(DMQueryProfile profile) : profile(std::move(profile)), operations(currentOperations) {
    if (!this->profile.GetArchiveLocation())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Profile does not have a valid archive location.\n");
}

std::weak_ptr<const void> DMPACSWorkflow::RequestStop() {
    const auto stopped = std::exchange(currentOperations, std::make_shared<std::stop_source>());
    stopped->request_stop();
    return stopped;
}

void DMPACSWorkflow::Execute(DMDicomMessenger& newMessenger) {
    messenger = &newMessenger;
    try {
        const auto& source = messenger->GetSourceElement();
        UseElement(source, [this](DMDicomTreeElement& element) { ReadElement(element); });
        DoWork(*messenger);
        UseElement(source, [this](DMDicomTreeElement& element) {
            UpdateElement(element);
            GetObserver().SetIdle();
            GetObserver().OnResult(&element);
        });
    } catch (const DMException& exception) {
        ReportError(exception);
    } catch (const std::exception& exception) {
        LogTrace(LogLevel::Error, exception.what());
        ReportError({DMBasicErrorCode::FUNCTION_FAILED,
                     "An error occurred while querying the archive (PACS, Workflow, Query)."});
    }
}

void DMPACSWorkflow::Discard(DMDicomMessenger& unusedMessenger) {
    unusedMessenger.GetObserver().SetIdle();
}

// Whoever waits for the observer finds the error there as soon as it is idle, since both happen in one step.
void DMPACSWorkflow::ReportError(const DMException& exception) {
    DMDicomObserver& observer = GetObserver();
    const bool isCancelled = IsCancelled() || exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED;
    if (!isCancelled)
        LogException(LogLevel::Error, exception);
    const auto report = [&] {
        observer.SetIdle();
        observer.OnError(exception);
    };
    if (isCancelled || !platform::RunOnUserInterfaceThread(report, GetStopToken()))
        observer.SetIdle();
}

void DMPACSWorkflow::UseElement(const platform::WeakPointer<DMDicomTreeElement>& pointer,
                                const std::function<void(DMDicomTreeElement&)>& use) const {
    bool isUsed = false;
    const auto useIfItExists = [&] {
        auto* const element = pointer.Get();
        isUsed = element && !IsCancelled();
        if (isUsed)
            use(*element);
    };
    platform::RunOnUserInterfaceThread(useIfItExists, GetStopToken());
    if (!isUsed)
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "Nobody waits for the result any more.\n");
}

void DMPACSWorkflow::Connect(DicomCommandKind kind, const std::string& sopClassUid) {
    ConnectToArchive(facade, *profile.GetArchiveLocation(), kind, sopClassUid);
}

bool DMPACSWorkflow::IsCancelled() const {
    return operations->stop_requested() || GetObserver().IsCancelled() || facade.IsCancelled();
}
