#include "Lumedra/WorkListFrame.h"

#include "Lumedra/WorkListView.h"

void WorkListFrame::CreateToolBars() {
    constexpr unsigned workflowBitmap = 7005;
    CreateWorkflowToolBar(workflowBitmap);
}

void WorkListFrame::CreateViewTree(const platform::CreateContext& context) {
    auto* const view = new WorkListView(context, this);
    PlaceCentralWidget(*view);
    SetActiveView(view);
}

void WorkListFrame::DestroyViewTree() {
    DiscardCentralWidget();
}
