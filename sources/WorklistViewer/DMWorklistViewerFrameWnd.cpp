#include "WorklistViewer/DMWorklistViewerFrameWnd.h"

#include "WorklistViewer/QualityControl/QualityControlCommands.h"
#include "WorklistViewer/WorkListView.h"

void DMWorklistViewerFrameWnd::CreateToolBars() {
    AddCommandGroup(std::make_unique<QualityControlCommands>(GetLumedraDocument()));
    constexpr unsigned workflowBitmap = 7005;
    CreateWorkflowToolBar(workflowBitmap);
}

void DMWorklistViewerFrameWnd::CreateViewTree(const platform::CreateContext& context) {
    auto* const view = new WorkListView(context, this);
    PlaceCentralWidget(*view);
    SetActiveView(view);
}

void DMWorklistViewerFrameWnd::DestroyViewTree() {
    DiscardCentralWidget();
}
