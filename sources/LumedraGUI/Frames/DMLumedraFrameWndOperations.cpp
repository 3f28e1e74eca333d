#include "LumedraDataModel/OperationReports.h"
#include "LumedraGUI/Controls/DMProgressBar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "Platform/CommandTarget.h"

// What the window shows of archive operations.

std::intptr_t DMLumedraFrameWnd::OnMessage(const platform::Message& message) {
    if (message.id < UWM_DOC_RESULT || message.id > UWM_DOC_OPERATION_ENDED)
        return 0;
    platform::RunApplicationCommand(command::ProgressStep);
    operationReports->OnMessage(message.id, message.Payload<DMObserverNotificationData>());
    return 0;
}

// The newest operation that has something to show.
void DMLumedraFrameWnd::UpdateProgress() {
    const auto operations = GetLumedraDocument().GetRunningOperations();
    const auto shown = std::ranges::find_if(operations, &DMLumedraDocObserver::ShowsProgress);
    if (shown == operations.end())
        progressBar->End();
    else
        progressBar->Show((*shown)->GetText(), (*shown)->GetStepCount(), (*shown)->GetProgressRange());
}

void DMLumedraFrameWnd::OnCancelLoading() {
    for (const unsigned id : {command::CancelAllOperations, command::ClearImageDisplay})
        platform::RunApplicationCommand(id);
}
