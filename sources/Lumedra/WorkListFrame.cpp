#include "Lumedra/WorkListFrame.h"

void WorkListFrame::CreateToolBars() {
    constexpr unsigned workflowBitmap = 7005;
    CreateWorkflowToolBar(workflowBitmap);
}

void WorkListFrame::CreateViewTree(const platform::CreateContext&) {
    setCentralWidget(new QWidget);
}

void WorkListFrame::DestroyViewTree() {
    delete takeCentralWidget();
}
