#include "LumedraGUI/Frames/FrameBars.h"

#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Controls/DMQueryToolbar.h"
#include "LumedraGUI/Dialogs/Workstation/DMTBMenuKeysDlg.h"
#include "LumedraGUI/DockingBars/DMHangingProtocolsOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMPACSProfilesOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QStatusBar>

namespace {

constexpr const char* toolBarsKey = "Toolbars";
constexpr const char* buttonsKey = "Buttons";
constexpr const char* placesValue = "State";
constexpr unsigned moviesToolBar = 14000;

// The name of the value that holds the buttons of a tool bar.
std::string GetToolBarKey(const DMFixedToolBar& bar) {
    return "TB" + bar.objectName().toStdString();
}

} // namespace

FrameBars::FrameBars(DMLumedraFrameWnd& frame, std::string nameInSettings)
    : frame(frame), placesSection(std::string(toolBarsKey) + "\\" + nameInSettings) {}

const platform::CommandMap& FrameBars::GetCommandMap() const {
    using Bars = FrameBars;
    static const platform::CommandMap map(
        CommandTarget::GetCommandMap(),
        {
            {command::TogglePacsProfilesBar, &Bars::OnPacsProfilesBar, &Bars::OnUpdatePacsProfilesBar},
            {command::ToggleHangingProtocolsBar, &Bars::OnHangingProtocolsBar, &Bars::OnUpdateHangingProtocolsBar},
            {command::ToggleWorkflowToolBar, &Bars::OnWorkflowToolBar, &Bars::OnUpdateWorkflowToolBar},
            {command::ToggleStatusBar, &Bars::OnStatusBar, &Bars::OnUpdateStatusBar},
            {command::Customize, &Bars::OnCustomize},
        });
    return map;
}

DMFixedToolBar& FrameBars::CreateToolBar(unsigned bitmap) {
    auto* const bar = new DMFixedToolBar(frame.GetActions(), platform::LoadToolBarButtons(bitmap), &frame);
    toolBars.emplace(bitmap, bar);
    frame.addToolBar(bar);
    bar->setVisible(LoadButtons(*bar));
    return *bar;
}

DMFixedToolBar& FrameBars::CreateWorkflowToolBar(unsigned bitmap) {
    workflowToolBar = &CreateToolBar(bitmap);
    workflowToolBar->show(); // until the user hides it
    hideableToolBars.Add(*workflowToolBar, true);
    return *workflowToolBar;
}

DMQueryToolbar& FrameBars::CreateQueryToolBar(unsigned bitmap, unsigned queryCommand, unsigned label) {
    const auto resource = platform::LoadToolBarButtons(bitmap);
    auto* const bar = new DMQueryToolbar(&frame);
    bar->setObjectName(QString::number(resource.control));
    bar->setWindowTitle(QString::fromStdString(platform::LoadString(resource.caption)));
    bar->CreateEditBox(queryCommand, platform::LoadString(label));
    frame.addToolBar(bar);
    bar->hide();
    hideableToolBars.Add(*bar, false);
    queryToolBars.emplace(queryCommand, bar);
    return *bar;
}

void FrameBars::CreateControlBars(unsigned pacsProfilesBarId, unsigned hangingProtocolsBarId) {
    constexpr int width = 220; // until the user changes it
    DMLumedraDoc* const document = &frame.GetLumedraDocument();
    pacsProfilesBar = new DMSizableControlBar(frame, platform::ViewClass::Of<DMPACSProfilesOutlookBarView>(), document,
                                              platform::LoadString(text::PacsProfilesBar), pacsProfilesBarId);
    frame.addDockWidget(Qt::LeftDockWidgetArea, pacsProfilesBar);
    hangingProtocolsBar =
        new DMSizableControlBar(frame, platform::ViewClass::Of<DMHangingProtocolsOutlookBarView>(), document,
                                platform::LoadString(text::HangingProtocolsBar), hangingProtocolsBarId);
    frame.addDockWidget(Qt::RightDockWidgetArea, hangingProtocolsBar);
    frame.resizeDocks({pacsProfilesBar, hangingProtocolsBar}, {width, width}, Qt::Horizontal);
    controlBars.Add(*pacsProfilesBar, false);
    controlBars.Add(*hangingProtocolsBar, false);
}

// What the settings keep

std::string FrameBars::GetButtonsSection() const {
    return placesSection + "-" + buttonsKey;
}

bool FrameBars::LoadButtons(DMFixedToolBar& bar) {
    std::string text;
    if (!DMEasyPersist::ReadString(GetButtonsSection(), GetToolBarKey(bar), text, true))
        return false;
    const auto restored = bar.RestoreButtons(text);
    if (restored == DMFixedToolBar::Restored::NoCount)
        DMEasyPersist::DeleteValue(GetButtonsSection(), GetToolBarKey(bar));
    return restored == DMFixedToolBar::Restored::Yes;
}

void FrameBars::SaveButtons() const {
    for (const auto& [bitmap, bar] : toolBars)
        DMEasyPersist::WriteString(GetButtonsSection(), GetToolBarKey(*bar), bar->FormatButtons(), true);
}

void FrameBars::SavePlaces() const {
    for (const auto& [command, bar] : queryToolBars)
        bar->GoBack(); // one may still be there for typing
    DMEasyPersist::WriteString(placesSection, placesValue, frame.saveState().toBase64().toStdString(), true);
}

void FrameBars::LoadPlaces() {
    std::string places;
    if (DMEasyPersist::ReadString(placesSection, placesValue, places, true))
        frame.restoreState(QByteArray::fromBase64(QByteArray::fromStdString(places)));
}

// Bars that go and come back

void FrameBars::Group::Remember() {
    for (auto& [widget, comesBack] : bars)
        comesBack = !widget->isHidden();
}

void FrameBars::Group::SetComesBack(const QWidget& bar, bool comesBack) {
    std::ranges::find(bars, &bar, &Bar::widget)->comesBack = comesBack;
}

void FrameBars::Group::Hide() const {
    for (const auto& [widget, comesBack] : bars)
        widget->hide();
}

void FrameBars::Group::Show() const {
    for (const auto& [widget, comesBack] : bars)
        if (comesBack)
            widget->show();
}

void FrameBars::OnPacsProfilesBar() {
    pacsProfilesBar->setVisible(pacsProfilesBar->isHidden() && !frame.IsLockedMode());
}

void FrameBars::OnUpdatePacsProfilesBar(platform::CommandState& state) {
    state.enabled = !frame.IsLockedMode();
    state.checked = state.enabled && !pacsProfilesBar->isHidden();
}

void FrameBars::OnHangingProtocolsBar() {
    hangingProtocolsBar->setVisible(hangingProtocolsBar->isHidden());
    frame.GetLumedraDocument().UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

void FrameBars::OnUpdateHangingProtocolsBar(platform::CommandState& state) {
    state.checked = !hangingProtocolsBar->isHidden();
}

void FrameBars::OnWorkflowToolBar() {
    if (workflowToolBar)
        workflowToolBar->setVisible(workflowToolBar->isHidden());
}

void FrameBars::OnUpdateWorkflowToolBar(platform::CommandState& state) {
    state.enabled = workflowToolBar && !frame.IsFullScreen();
    state.checked = workflowToolBar && !workflowToolBar->isHidden();
}

void FrameBars::OnStatusBar() {
    frame.statusBar()->setVisible(frame.statusBar()->isHidden());
}

void FrameBars::OnUpdateStatusBar(platform::CommandState& state) {
    state.enabled = !frame.IsFullScreen();
    state.checked = !frame.statusBar()->isHidden();
}

void FrameBars::OnCustomize() {
    auto customizable = toolBars;
    customizable.erase(moviesToolBar); // its buttons belong together
    DMTBMenuKeysDlg dialog(customizable, frame.GetLumedraDocument().GetDefaultAccelerator(), &frame);
    if (dialog.DoModal() != platform::IDOK)
        return;
    const auto changed = dialog.GetToolBars().BuildToolBarButtonMap();
    for (const auto& [bitmap, buttons] : changed) {
        toolBars.at(bitmap)->ApplyButtons(buttons);
        toolBars.at(bitmap)->setVisible(!frame.IsFullScreen());
    }
    if (!changed.empty())
        SaveButtons();
    if (dialog.GetKeys().IsChanged())
        frame.RebuildAcceleratorTable(dialog.GetKeys().GetAccelerators());
}
