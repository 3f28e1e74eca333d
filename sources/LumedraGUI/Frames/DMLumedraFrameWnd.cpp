#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/OperationReports.h"
#include "LumedraGUI/Controls/DMProgressBar.h"
#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"
#include "LumedraGUI/DockingBars/DMHangingProtocolsOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMPACSProfilesOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Startup/DMAboutDlg.h"
#include "LumedraInfrastructure/DMEasyPersist.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/CommandActions.h"
#include "Platform/CommandTarget.h"
#include "Platform/Resources.h"
#include "Platform/StringTable.h"
#include "Platform/View.h"

#include <QCloseEvent>
#include <QMenuBar>
#include <QStatusBar>
#include <QWindow>

#include <cctype>

// The window itself: how it is made, laid out and closed, and full-screen mode.

namespace {

constexpr int progressBarShare = 40; // percent of the status bar
constexpr int controlBarWidth = 220; // until the user changes it

// Without a maximise box, so that a double click on the caption does not move the window off its place.
constexpr Qt::WindowFlags frameFlags = Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint |
                                       Qt::WindowSystemMenuHint | Qt::WindowMinimizeButtonHint |
                                       Qt::WindowCloseButtonHint;

} // namespace

DMLumedraFrameWnd::DMLumedraFrameWnd() {
    setWindowFlags(frameFlags);
    setDockNestingEnabled(true);
}

DMLumedraFrameWnd::~DMLumedraFrameWnd() = default;

const platform::CommandMap& DMLumedraFrameWnd::GetCommandMap() const {
    using Frame = DMLumedraFrameWnd;
    static const platform::CommandMap map(
        FrameWindow::GetCommandMap(),
        {
            {command::FullScreen, &Frame::OnFullScreen}, // also leaves it
            {command::NormalViewing, &Frame::OnFullScreen, &Frame::OnUpdateNormalViewing},
            {command::ToggleTitleBar, &Frame::OnTitleBar, &Frame::OnUpdateTitleBar},
            {command::Exit, nullptr, &Frame::OnUpdateExit},
            {command::About, &Frame::OnAbout},
            {command::TogglePacsProfilesBar, &Frame::OnPacsProfilesBar, &Frame::OnUpdatePacsProfilesBar},
            {command::ToggleHangingProtocolsBar, &Frame::OnHangingProtocolsBar, &Frame::OnUpdateHangingProtocolsBar},
            {command::ToggleWorkflowToolBar, &Frame::OnWorkflowToolBar, &Frame::OnUpdateWorkflowToolBar},
            {command::ToggleStatusBar, &Frame::OnStatusBar, &Frame::OnUpdateStatusBar},
            {{command::FirstHangingProtocol, command::LastHangingProtocol}, &Frame::OnSelectHangingProtocol},
            {{command::FirstHangingProtocolKey, command::LastHangingProtocolKey}, &Frame::OnSelectHangingProtocolByKey},
            {{command::FirstPacsProfile, command::LastPacsProfile}, &Frame::OnActivatePacsProfile},
            {command::CancelLoading, &Frame::OnCancelLoading},
        });
    return map;
}

const std::string& DMLumedraFrameWnd::GetMonitorName() const {
    if (monitorName.empty()) {
        const std::string name = DMMonitorManager().GetMonitor(static_cast<std::size_t>(monitorIndex)).name;
        const auto isPartOfName = [](unsigned char letter) { return std::isalnum(letter); };
        monitorName.assign(std::ranges::find_if(name, isPartOfName), name.end());
    }
    return monitorName;
}

DMLumedraDoc& DMLumedraFrameWnd::GetLumedraDocument() const {
    if (!document)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer to the document is 0.\n");
    return *document;
}

void DMLumedraFrameWnd::LoadFrame(DMLumedraDoc& newDocument) {
    document = &newDocument;
    operationReports = std::make_unique<OperationReports>(newDocument);
    GetActions().FillMenu(*menuBar(), platform::LoadMenu(GetMenuResourceId()));
    progressBar = new DMProgressBar(*statusBar(), progressBarShare);
    CreateToolBars();
    CreateControlBars();
    CreateViewTree({document, this});
    layoutReady = true;
    LoadBarStates();
    LoadAcceleratorTable();
    BuildPacsProfileMenu();
    BuildHangingProtocolMenu();
}

void DMLumedraFrameWnd::CreateControlBars() {
    constexpr unsigned pacsProfilesText = 5142;
    constexpr unsigned hangingProtocolsText = 5167;
    pacsProfilesBar = new DMSizableControlBar(*this, platform::ViewClass::Of<DMPACSProfilesOutlookBarView>(), document,
                                              platform::LoadString(pacsProfilesText), GetPacsProfilesBarId());
    addDockWidget(Qt::LeftDockWidgetArea, pacsProfilesBar);
    hangingProtocolsBar =
        new DMSizableControlBar(*this, platform::ViewClass::Of<DMHangingProtocolsOutlookBarView>(), document,
                                platform::LoadString(hangingProtocolsText), GetHangingProtocolsBarId());
    addDockWidget(Qt::RightDockWidgetArea, hangingProtocolsBar);
    resizeDocks({pacsProfilesBar, hangingProtocolsBar}, {controlBarWidth, controlBarWidth}, Qt::Horizontal);
    hideableControlBars = {{pacsProfilesBar, false}, {hangingProtocolsBar, false}};
}

void DMLumedraFrameWnd::RebuildLayout() {
    layoutReady = false;
    DestroyViewTree();
    splitters.clear();
    CreateViewTree({document, this});
    layoutReady = true;
    RecalcLayout();
    InitialUpdate(true);
}

void DMLumedraFrameWnd::CloseFrame() {
    layoutReady = false;
    constexpr unsigned frameViewSettings = 3290;
    DMEasyPersist::WriteDWORD(frameViewSettings, GetBarStateName() + "s-FullScreen", fullScreen, true);
    if (fullScreen)
        ToggleFullScreen();
    if (!toolBarsShown || isHidden())
        ShowToolBars();
    if (isHidden())
        Show(hideableControlBars);
    SetActiveView(nullptr);
    platform::RunApplicationCommand(command::MakeWorkListMainWindow);
    SaveBarStates();
    DestroyViewTree();
    closing = true;
    close();
    deleteLater(); // a command of this window may be on its way here
}

// "DISPLAY1 - Doe, John - Velto Hamel Lumedra-X"
void DMLumedraFrameWnd::OnUpdateFrameTitle() {
    constexpr unsigned productName = 5118;
    std::string patient = GetLumedraDocument().GetTitle();
    patient.erase(patient.find_last_not_of(' ') + 1);
    if (!patient.empty())
        patient += " - ";
    setWindowTitle(QString::fromStdString(GetMonitorName() + " - " + patient + platform::LoadString(productName)));
}

bool DMLumedraFrameWnd::event(QEvent* event) {
    const bool result = FrameWindow::event(event);
    if (event->type() == QEvent::WindowActivate && document && !closing)
        platform::RunApplicationCommand(command::SetMainWindow, *this);
    return result;
}

// Closing any window means leaving the program, which asks first.
void DMLumedraFrameWnd::closeEvent(QCloseEvent* event) {
    event->setAccepted(closing);
    if (!closing && document && !IsLockedMode())
        QMetaObject::invokeMethod(
            this, [this] { GetActions().Execute(command::Exit); }, Qt::QueuedConnection);
}

void DMLumedraFrameWnd::OnUpdateExit(platform::CommandState& state) {
    state.enabled = !IsLockedMode();
}

void DMLumedraFrameWnd::OnAbout() {
    DMAboutDlg(this).DoModal();
}

// Views

DMThinFrameSplitterWnd& DMLumedraFrameWnd::NewSplitterWnd(int rows, int columns, bool isResizable, int barWidth) {
    auto* const splitter = new DMThinFrameSplitterWnd(rows, columns, isResizable, barWidth, this);
    splitter->installEventFilter(this);
    splitters.emplace_back(splitter);
    return *splitter;
}

bool DMLumedraFrameWnd::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::Resize && !splitters.empty() && object == splitters.front())
        RecalcLayout();
    return FrameWindow::eventFilter(object, event);
}

void DMLumedraFrameWnd::RecalcLayout() {
    if (!layoutReady || splitters.empty())
        return;
    if (splitters.size() != 1)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Nr. of splitters was expected to be 1.\n");
    if (!splitters.front())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Pointer to the main splitter is invalid.\n");
    LayoutSplitterPanes(*splitters.front());
}

void DMLumedraFrameWnd::LayoutSplitterPanes(DMThinFrameSplitterWnd& splitter) {
    const auto share = [&](int length, int count) {
        const int barWidth = splitter.GetBarWidth();
        return std::max(length / count - barWidth * (count - 1) / count - 1, 0);
    };
    for (int row = 0; row < splitter.GetRowCount(); ++row)
        splitter.SetRowHeight(row, share(splitter.height(), splitter.GetRowCount()));
    for (int column = 0; column < splitter.GetColumnCount(); ++column)
        splitter.SetColumnWidth(column, share(splitter.width(), splitter.GetColumnCount()));
}

// Full screen

void DMLumedraFrameWnd::ToggleFullScreen() {
    if (!isVisible())
        return;
    fullScreen = !fullScreen;
    if (fullScreen) {
        if (toolBarsShown)
            RememberToolBars();
        Remember(hideableControlBars);
        HideToolBars();
        Hide(hideableControlBars);
        statusBarWasVisible = !statusBar()->isHidden();
    } else {
        if (toolBarsShown)
            ShowToolBars();
        Show(hideableControlBars);
    }
    statusBar()->setVisible(!fullScreen && statusBarWasVisible);
    menuBar()->setVisible(!fullScreen);
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, fullScreen));
}

void DMLumedraFrameWnd::OnUpdateNormalViewing(platform::CommandState& state) {
    state.enabled = fullScreen;
}

void DMLumedraFrameWnd::OnTitleBar() {
    titleBarShown = !titleBarShown;
    if (!titleBarShown)
        sizeOfFrame = frameSize() - size();
    // On the window as it stands: setWindowFlags would make a new one, somewhere else.
    overrideWindowFlags(titleBarShown ? frameFlags : frameFlags | Qt::FramelessWindowHint);
    windowHandle()->setFlags(windowFlags());
    if (!isMaximized()) // with its frame the window stays as large as it was
        resize(titleBarShown ? size() - sizeOfFrame : size() + sizeOfFrame);
}

void DMLumedraFrameWnd::OnUpdateTitleBar(platform::CommandState& state) {
    state.checked = titleBarShown;
    state.enabled = !fullScreen;
}
