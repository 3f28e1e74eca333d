#include "StudyDataModel/Workflows/DMPACSWorkflow.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "StudyDataModel/Workflows/ArchiveConnection.h"

DMPACSWorkflow::DMPACSWorkflow(DMQueryProfile profile) : profile(std::move(profile)) {
    if (!this->profile.GetArchiveLocation())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Profile does not have a valid archive location.\n");
}

void DMPACSWorkflow::Execute(DMDicomMessenger& newMessenger) {
    messenger = &newMessenger;
    facade.SetStopToken(GetStopToken());
    if (!IsCancelled())
        Run();
}

void DMPACSWorkflow::Run() {
    try {
        const auto& source = messenger->GetSourceElement();
        if (NeedsElement())
            UseElement(source, [this](DMDicomTreeElement& element) { ReadElement(element); });
        DoWork(*messenger);
        DoInTree([&] {
            auto* const element = source.Get();
            if (!element && NeedsElement())
                return false;
            if (element)
                UpdateElement(*element);
            GetObserver().OnResult(element);
            GetObserver().SetIdle();
            return true;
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
    if (!unusedMessenger.GetStopToken().stop_requested())
        unusedMessenger.GetObserver().SetIdle();
}

void DMPACSWorkflow::ReportError(const DMException& exception) {
    const bool isWanted = exception.GetErrorCode() != DMDicomErrorCode::USER_CANCELLED; // else the element has gone
    if (isWanted && !IsCancelled())
        LogException(LogLevel::Error, exception);
    const auto report = [&] {
        if (IsCancelled())
            return;
        auto* const element = messenger->GetSourceElement().Get();
        if (element)
            MarkAsFailed(*element, exception);
        if (isWanted)
            GetObserver().OnError(exception, element);
        GetObserver().SetIdle();
    };
    if (!platform::RunOnUserInterfaceThread(report, GetStopToken()) && !IsCancelled())
        GetObserver().SetIdle(); // the program has no user interface any more
}

void DMPACSWorkflow::UseElement(const platform::WeakPointer<DMDicomTreeElement>& pointer,
                                const std::function<void(DMDicomTreeElement&)>& use) const {
    DoInTree([&] {
        auto* const element = pointer.Get();
        if (element)
            use(*element);
        return element != nullptr;
    });
}

void DMPACSWorkflow::DoInTree(const std::function<bool()>& work) const {
    bool isDone = false;
    platform::RunOnUserInterfaceThread([&] { isDone = !IsCancelled() && work(); }, GetStopToken());
    if (!isDone)
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "Nobody waits for the result any more.\n");
}

void DMPACSWorkflow::Connect(DicomCommandKind kind, const std::string& sopClassUid) {
    ConnectToArchive(facade, *profile.GetArchiveLocation(), kind, sopClassUid);
    if (longestSilence)
        facade.LimitSilence(*longestSilence);
}

bool DMPACSWorkflow::IsCancelled() const {
    return GetStopToken().stop_requested();
}
