#include "ImageViewer/Reports/DMStructuredReportWindow.h"

#include "ImageViewer/Reports/DMStructuredReportView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "Platform/CommandActions.h"
#include "Platform/StringTable.h"

#include <QEvent>
#include <QGuiApplication>
#include <QMenuBar>
#include <QWindow>

DMStructuredReportWindow::DMStructuredReportWindow(DMLumedraDoc& document) {
    constexpr unsigned title = 6119, menu = 6038, toolBar = 6029;
    setWindowTitle(QString::fromStdString(platform::LoadString(title)));
    setWindowFlag(Qt::WindowStaysOnTopHint);
    setAttribute(Qt::WA_ShowWithoutActivating); // the user goes on with the images
    GetActions().FillMenu(*menuBar(), platform::LoadMenu(menu));
    addToolBar(new DMFixedToolBar(GetActions(), platform::LoadToolBarButtons(toolBar), this));
    auto* const view = new DMStructuredReportView({&document, this}, this);
    setCentralWidget(view);
    SetActiveView(view);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, &DMStructuredReportWindow::UpdateLayer);
}

const platform::CommandMap& DMStructuredReportWindow::GetCommandMap() const {
    static const platform::CommandMap map(FrameWindow::GetCommandMap(),
                                          {{command::CloseReports, &DMStructuredReportWindow::OnClose}});
    return map;
}

void DMStructuredReportWindow::closeEvent(QCloseEvent*) {
    platform::RunApplicationCommand(command::CloseReportWindow);
}

// A dialog would wait unseen behind this window.
bool DMStructuredReportWindow::event(QEvent* event) {
    if (event->type() == QEvent::WindowBlocked)
        if (QWindow* const dialog = QGuiApplication::modalWindow())
            dialog->setFlag(Qt::WindowStaysOnTopHint);
    return FrameWindow::event(event);
}

// In front of the images, but not of other programs.
void DMStructuredReportWindow::UpdateLayer(Qt::ApplicationState state) {
    if (windowHandle())
        windowHandle()->setFlag(Qt::WindowStaysOnTopHint, state == Qt::ApplicationActive);
}
