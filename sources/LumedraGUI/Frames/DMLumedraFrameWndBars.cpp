#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Controls/DMQueryToolbar.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraInfrastructure/DMEasyPersist.h"
#include "Platform/CommandTarget.h"
#include "Platform/Resources.h"
#include "Platform/StringTable.h"

#include <QStatusBar>

// Tool bars and docking bars: how they are made, shown and hidden, and what the settings keep of them.

namespace {

constexpr unsigned toolBarsKey = 5281;
constexpr unsigned buttonsKey = 5277;
constexpr const char* placesValue = "State";

// The name of the value that holds the buttons of a tool bar.
std::string GetToolBarKey(const DMFixedToolBar& bar) {
    return "TB" + bar.objectName().toStdString();
}

} // namespace

DMFixedToolBar& DMLumedraFrameWnd::CreateToolBar(unsigned bitmap) {
    auto* const bar = new DMFixedToolBar(GetActions(), platform::LoadToolBarButtons(bitmap), this);
    toolBars.emplace(bitmap, bar);
    addToolBar(bar);
    bar->setVisible(LoadToolBarButtons(*bar));
    return *bar;
}

DMFixedToolBar& DMLumedraFrameWnd::CreateWorkflowToolBar(unsigned bitmap) {
    workflowToolBar = &CreateToolBar(bitmap);
    workflowToolBar->show(); // until the user hides it
    hideableToolBars.push_back({workflowToolBar, true});
    return *workflowToolBar;
}

DMQueryToolbar& DMLumedraFrameWnd::CreateQueryToolBar(unsigned bitmap, unsigned queryCommand, unsigned label) {
    const auto resource = platform::LoadToolBarButtons(bitmap);
    auto* const bar = new DMQueryToolbar(this);
    bar->setObjectName(QString::number(resource.control));
    bar->setWindowTitle(QString::fromStdString(platform::LoadString(resource.caption)));
    bar->CreateEditBox(queryCommand, platform::LoadString(label));
    addToolBar(bar);
    bar->hide();
    hideableToolBars.push_back({bar, false});
    return *bar;
}

// What the settings keep. Each monitor's window has bars of its own.

std::string DMLumedraFrameWnd::GetToolBarStateSection() const {
    return platform::LoadString(toolBarsKey) + "\\" + GetBarStateName() + std::to_string(monitorIndex);
}

std::string DMLumedraFrameWnd::GetButtonsSection() const {
    return GetToolBarStateSection() + "-" + platform::LoadString(buttonsKey);
}

// False when the bar keeps the buttons that it has.
bool DMLumedraFrameWnd::LoadToolBarButtons(DMFixedToolBar& bar) {
    std::string text;
    if (!DMEasyPersist::ReadString(GetButtonsSection(), GetToolBarKey(bar), text, true))
        return false;
    const auto restored = bar.RestoreButtons(text);
    if (restored == DMFixedToolBar::Restored::NoCount)
        DMEasyPersist::DeleteValue(GetButtonsSection(), GetToolBarKey(bar));
    return restored == DMFixedToolBar::Restored::Yes;
}

void DMLumedraFrameWnd::SaveToolBarLayouts() const {
    for (const auto& [bitmap, bar] : toolBars)
        DMEasyPersist::WriteString(GetButtonsSection(), GetToolBarKey(*bar), bar->FormatButtons(), true);
}

void DMLumedraFrameWnd::SaveBarStates() const {
    DMEasyPersist::WriteString(GetToolBarStateSection(), placesValue, saveState().toBase64().toStdString(), true);
}

void DMLumedraFrameWnd::LoadBarStates() {
    std::string places;
    if (DMEasyPersist::ReadString(GetToolBarStateSection(), placesValue, places, true))
        restoreState(QByteArray::fromBase64(QByteArray::fromStdString(places)));
}

// Bars that go and come back

void DMLumedraFrameWnd::Remember(HideableBars& bars) {
    for (auto& [bar, comesBack] : bars)
        comesBack = !bar->isHidden();
}

void DMLumedraFrameWnd::Hide(const HideableBars& bars) {
    for (const auto& [bar, comesBack] : bars)
        bar->hide();
}

void DMLumedraFrameWnd::Show(const HideableBars& bars) {
    for (const auto& [bar, comesBack] : bars)
        if (comesBack)
            bar->show();
}

void DMLumedraFrameWnd::RememberToolBars() {
    Remember(hideableToolBars);
}

void DMLumedraFrameWnd::HideToolBars() {
    Hide(hideableToolBars);
}

void DMLumedraFrameWnd::ShowToolBars() {
    Show(hideableToolBars);
}

void DMLumedraFrameWnd::OnPacsProfilesBar() {
    pacsProfilesBar->setVisible(pacsProfilesBar->isHidden() && !IsLockedMode());
}

void DMLumedraFrameWnd::OnUpdatePacsProfilesBar(platform::CommandState& state) {
    state.enabled = !IsLockedMode();
    state.checked = state.enabled && !pacsProfilesBar->isHidden();
}

void DMLumedraFrameWnd::OnHangingProtocolsBar() {
    hangingProtocolsBar->setVisible(hangingProtocolsBar->isHidden());
    GetLumedraDocument().UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

void DMLumedraFrameWnd::OnUpdateHangingProtocolsBar(platform::CommandState& state) {
    state.checked = !hangingProtocolsBar->isHidden();
}

void DMLumedraFrameWnd::OnWorkflowToolBar() {
    if (workflowToolBar)
        workflowToolBar->setVisible(workflowToolBar->isHidden());
}

void DMLumedraFrameWnd::OnUpdateWorkflowToolBar(platform::CommandState& state) {
    state.enabled = workflowToolBar && !fullScreen;
    state.checked = workflowToolBar && !workflowToolBar->isHidden();
}

void DMLumedraFrameWnd::OnStatusBar() {
    statusBar()->setVisible(statusBar()->isHidden());
}

void DMLumedraFrameWnd::OnUpdateStatusBar(platform::CommandState& state) {
    state.enabled = !fullScreen;
    state.checked = !statusBar()->isHidden();
}
