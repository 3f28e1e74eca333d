#include "ImageViewer/Reports/DMStructuredReportWindow.h"

#include "ImageViewer/Reports/DMStructuredReportView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Frames/ReadingKeys.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/StayInFront.h"

#include <QMenuBar>

DMStructuredReportWindow::DMStructuredReportWindow(DMLumedraDoc& document) {
    constexpr unsigned title = 6119, menu = 6038, toolBar = 6029;
    setWindowTitle(QString::fromStdString(platform::LoadString(title)));
    platform::StayInFront(*this);
    setAttribute(Qt::WA_ShowWithoutActivating); // the user goes on with the images
    GetActions().FillMenu(*menuBar(), platform::LoadMenu(menu));
    const platform::ToolBarButtons buttons = platform::LoadToolBarButtons(toolBar);
    auto* const bar = new DMFixedToolBar(GetActions(), buttons, this);
    bar->setWindowTitle(QString::fromStdString(platform::LoadString(buttons.caption)));
    addToolBar(bar);
    auto* const view = new DMStructuredReportView({&document, this}, this);
    setCentralWidget(view);
    SetActiveView(view);
}

const platform::CommandMap& DMStructuredReportWindow::GetCommandMap() const {
    static const platform::CommandMap map(FrameWindow::GetCommandMap(),
                                          {{command::CloseReports, &DMStructuredReportWindow::OnClose}});
    return map;
}

bool DMStructuredReportWindow::PreTranslateKey(QKeyEvent& event) {
    return HandOverReadingKey(event) || FrameWindow::PreTranslateKey(event);
}

void DMStructuredReportWindow::closeEvent(QCloseEvent*) {
    constexpr int byUser = 1;
    platform::RunApplicationCommand(command::CloseReportWindow, byUser);
}
