#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMProgressBar.h"
#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/FrameArchives.h"
#include "LumedraGUI/Frames/FrameBars.h"
#include "LumedraGUI/Frames/FrameConfiguration.h"
#include "LumedraGUI/Frames/FrameKeys.h"
#include "LumedraGUI/Frames/FrameMenus.h"
#include "LumedraGUI/Frames/FrameNavigation.h"
#include "LumedraGUI/Frames/FrameQueries.h"
#include "LumedraGUI/Frames/FullScreenMode.h"
#include "LumedraGUI/Startup/DMAboutDlg.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Texts/CutText.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/View.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMenuBar>
#include <QStatusBar>

#include <cctype>

namespace {

constexpr int progressBarShare = 40; // percent of the status bar
constexpr const char *fullScreenKey = "FrameView Settings", *fullScreenValue = "s-FullScreen";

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
    static const platform::CommandMap map(FrameWindow::GetCommandMap(),
                                          {
                                              {command::Exit, nullptr, &Frame::OnUpdateExit},
                                              {command::CloseFrame, &Frame::OnClose, &Frame::OnUpdateExit},
                                              {command::About, &Frame::OnAbout},
                                              {command::CancelLoading, &Frame::OnCancelLoading},
                                          });
    return map;
}

void DMLumedraFrameWnd::SetMonitorIndex(int index) {
    monitorIndex = index;
    if (index >= 0)
        monitorName.clear();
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
    bars = &AddCommandGroup(std::make_unique<FrameBars>(*this, GetBarStateName() + std::to_string(monitorIndex)));
    menus = &AddCommandGroup(std::make_unique<FrameMenus>(*this));
    fullScreen = &AddCommandGroup(std::make_unique<FullScreenMode>(*this, *bars));
    AddCommandGroup(std::make_unique<FrameNavigation>(*this));
    AddCommandGroup(std::make_unique<FrameQueries>(*this, *bars));
    AddCommandGroup(std::make_unique<FrameArchives>(*this));
    AddCommandGroup(std::make_unique<FrameConfiguration>(*this));
    GetActions().FillMenu(*menuBar(), platform::LoadMenu(GetMenuResourceId()));
    progressBar = new DMProgressBar(*statusBar(), progressBarShare);
    CreateToolBars();
    bars->CreateControlBars(GetPacsProfilesBarId(), GetHangingProtocolsBarId());
    CreateViewTree({document, this});
    layoutReady = true;
    bars->LoadPlaces();
    LoadAcceleratorTable(newDocument);
    GetActions().SetAccelerators(newDocument.GetDefaultAccelerator());
    BuildPacsProfileMenu();
    BuildHangingProtocolMenu();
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
    DMEasyPersist::WriteDWORD(fullScreenKey, GetBarStateName() + fullScreenValue, IsFullScreen(), true);
    if (IsFullScreen())
        ToggleFullScreen();
    if (!toolBarsShown || isHidden())
        ShowToolBars();
    if (isHidden())
        bars->controlBars.Show();
    SetActiveView(nullptr);
    platform::RunApplicationCommand(command::MakeWorkListMainWindow);
    bars->SavePlaces();
    DestroyViewTree();
    closing = true;
    close();
    deleteLater(); // a command of this window may be on its way here
}

// "DISPLAY1 - Doe, John - Velto Hamel Lumedra-X"
void DMLumedraFrameWnd::OnUpdateFrameTitle() {
    constexpr std::size_t longest = 1000; // the desktop ends the program for a title of many megabytes
    std::string patient(platform::CutText(GetLumedraDocument().GetTitle(), longest));
    patient.erase(patient.find_last_not_of(' ') + 1);
    if (!patient.empty())
        patient += " - ";
    setWindowTitle(
        QString::fromStdString(GetMonitorName() + " - " + patient + platform::LoadString(text::ProductName)));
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

void DMLumedraFrameWnd::RebuildAcceleratorTable(platform::AcceleratorTable table) {
    GetLumedraDocument().SetDefaultAccelerator(std::move(table));
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const frame = qobject_cast<DMLumedraFrameWnd*>(window))
            frame->GetActions().SetAccelerators(GetLumedraDocument().GetDefaultAccelerator());
    GetLumedraDocument().UpdateAllViews(nullptr, hint::AcceleratorsChanged);
    SaveAcceleratorTable(GetLumedraDocument());
}

void DMLumedraFrameWnd::OnUpdateExit(platform::CommandState& state) {
    state.enabled = !IsLockedMode();
}

void DMLumedraFrameWnd::OnClose() {
    close(); // which asks whether to leave the program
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
    std::erase(splitters, nullptr); // those that have gone with their views
    if (!layoutReady || splitters.empty())
        return;
    if (splitters.size() != 1)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Nr. of splitters was expected to be 1.\n");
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

// Archive operations

// The newest operation that has something to show.
void DMLumedraFrameWnd::UpdateProgress() {
    const auto operations = GetLumedraDocument().GetOperations().GetRunning();
    const auto shown = std::ranges::find_if(operations, &DMLumedraDocObserver::ShowsProgress);
    if (shown == operations.end())
        progressBar->End();
    else
        progressBar->Show((*shown)->GetText(), (*shown)->GetStepCount(), (*shown)->GetProgressRange());
}

// Also a copy or deletion whose progress the user sees: those go on when other commands cancel what is under way.
void DMLumedraFrameWnd::OnCancelLoading() {
    for (const unsigned id : {command::CancelAllOperations, command::ClearImageDisplay})
        platform::RunApplicationCommand(id);
    for (const auto& operation : GetLumedraDocument().GetOperations().GetRunning())
        if (operation->ShowsProgress())
            operation->Cancel();
    platform::RunApplicationCommand(command::ProgressEnd);
}

// What groups of commands do

void DMLumedraFrameWnd::BuildPacsProfileMenu() {
    menus->BuildPacsProfileMenu();
}

void DMLumedraFrameWnd::BuildHangingProtocolMenu() {
    menus->BuildHangingProtocolMenu();
}

void DMLumedraFrameWnd::EnableProfileControls(bool isLocked) {
    if (!isLocked)
        platform::RunApplicationCommand(command::RebuildPacsProfileMenus);
    menus->EnablePacsProfileMenu(!isLocked);
    DMSizableControlBar& profiles = bars->GetPacsProfilesBar();
    if (IsFullScreen())
        bars->controlBars.SetComesBack(profiles, !isLocked);
    profiles.setVisible(!isLocked && !IsFullScreen());
}

bool DMLumedraFrameWnd::IsFullScreen() const {
    return fullScreen->IsOn();
}

void DMLumedraFrameWnd::ToggleFullScreen() {
    fullScreen->Toggle();
}

void DMLumedraFrameWnd::RestoreFullScreen() {
    DWORD wasFullScreen = 0;
    DMEasyPersist::ReadDWORD(fullScreenKey, GetBarStateName() + fullScreenValue, wasFullScreen, true);
    if (wasFullScreen != 0 && !IsFullScreen())
        ToggleFullScreen();
}

DMFixedToolBar& DMLumedraFrameWnd::CreateWorkflowToolBar(unsigned bitmap) {
    return bars->CreateWorkflowToolBar(bitmap);
}

DMQueryToolbar& DMLumedraFrameWnd::CreateQueryToolBar(unsigned bitmap, unsigned queryCommand, unsigned label) {
    return bars->CreateQueryToolBar(bitmap, queryCommand, label);
}

void DMLumedraFrameWnd::SaveToolBarLayouts() const {
    bars->SaveButtons();
}

void DMLumedraFrameWnd::RememberToolBars() {
    bars->hideableToolBars.Remember();
}

void DMLumedraFrameWnd::HideToolBars() {
    bars->hideableToolBars.Hide();
}

void DMLumedraFrameWnd::ShowToolBars() {
    bars->hideableToolBars.Show();
}
