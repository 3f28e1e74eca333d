#include "WorklistViewer/DMWorklistViewerFrameWnd.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Controls/DMThinFrameDrosteSplitWnd.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraGUI/Frames/FrameBars.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Texts/StringTable.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/Lists/DMCommentsListView.h"
#include "WorklistViewer/Lists/DMSoftHistoryListView.h"
#include "WorklistViewer/Lists/DMSoftStudyListView.h"
#include "WorklistViewer/QualityControl/QualityControlCommands.h"
#include "WorklistViewer/WorkListCommands.h"

#include <QEvent>

#include <algorithm>

namespace {

constexpr const char* settingsKey = "WorklistSettings";
constexpr const char* layoutValue = "WorklistMode";

constexpr struct {
    unsigned command;
    ListLayout layout;
} layoutCommands[] = {{command::StudyHistoryLayout, ListLayout::StudyHistory},
                      {command::PatientStudyLayout, ListLayout::PatientStudy},
                      {command::PatientStudySeriesImageLayout, ListLayout::PatientStudySeriesImage},
                      {command::PatientStudySeriesLayout, ListLayout::PatientStudySeries}};

ListLayout GetLayout(unsigned command) {
    return std::ranges::find(layoutCommands, command, [](const auto& entry) { return entry.command; })->layout;
}

// Where the settings have the sizes of the lists: each layout has its own.
std::string GetPaneSizesValue(ListLayout layout) {
    return "WorklistPane" + std::to_string(static_cast<int>(layout));
}

} // namespace

const platform::CommandMap& DMWorklistViewerFrameWnd::GetCommandMap() const {
    using Frame = DMWorklistViewerFrameWnd;
    static const platform::CommandMap map(
        DMLumedraFrameWnd::GetCommandMap(),
        {
            {{command::StudyHistoryLayout, command::PatientStudySeriesLayout},
             &Frame::OnListLayout,
             &Frame::OnUpdateListLayout},
            {command::ToggleCommentsBar, &Frame::OnCommentsBar, &Frame::OnUpdateCommentsBar},
            {command::ToggleSelectionBehaviour, &Frame::OnToggleSelectionBehaviour,
             &Frame::OnUpdateToggleSelectionBehaviour},
        });
    return map;
}

// Bars

void DMWorklistViewerFrameWnd::CreateToolBars() {
    constexpr unsigned patientIdLabel = 5248, accessionNumberLabel = 5112;
    LoadSettings();
    AddCommandGroup(std::make_unique<WorkListCommands>(GetLumedraDocument()));
    AddCommandGroup(std::make_unique<QualityControlCommands>(GetLumedraDocument()));
    CreateWorkflowBar();
    CreateQueryToolBar(7004, command::WorkListQueryPatientId, patientIdLabel);
    CreateQueryToolBar(7001, command::WorkListQueryAccessionNumber, accessionNumberLabel);
    CreateCommentsBar();
}

// Until the user chooses others it has the buttons that one needs all day.
void DMWorklistViewerFrameWnd::CreateWorkflowBar() {
    constexpr unsigned separator = 0;
    constexpr unsigned daily[] = {command::ViewImages,
                                  command::Refresh,
                                  command::PreviousPatient,
                                  command::NextPatient,
                                  command::CopyToArchive,
                                  command::CancelLoading,
                                  command::PatientStudySeriesLayout,
                                  command::PatientStudyLayout,
                                  command::PatientStudySeriesImageLayout};
    DMFixedToolBar& bar = CreateWorkflowToolBar(7005);
    if (GetBars().LoadButtons(bar))
        return;
    auto buttons = bar.GetButtons();
    for (auto& button : buttons)
        button.hidden = button.command != separator && std::ranges::find(daily, button.command) == std::end(daily);
    std::ranges::find(buttons, separator, &DMCmdCombiEx::command)->hidden = true;
    bar.ApplyButtons(buttons);
}

void DMWorklistViewerFrameWnd::CreateCommentsBar() {
    constexpr unsigned title = 7013;
    commentsBar = new DMSizableControlBar(*this, platform::ViewClass::Of<DMCommentsListView>(), &GetLumedraDocument(),
                                          platform::LoadString(title), 59399);
    addDockWidget(Qt::BottomDockWidgetArea, commentsBar);
    commentsBar->hide();
    GetBars().controlBars.Add(*commentsBar, false);
}

void DMWorklistViewerFrameWnd::OnCommentsBar() {
    commentsBar->setVisible(commentsBar->isHidden() && !IsLockedMode());
}

void DMWorklistViewerFrameWnd::OnUpdateCommentsBar(platform::CommandState& state) {
    state.enabled = !IsLockedMode();
    state.checked = state.enabled && !commentsBar->isHidden();
}

// Lists

void DMWorklistViewerFrameWnd::CreateViewTree(const platform::CreateContext& context) {
    constexpr int barWidth = 6;
    const auto createGrid = [&](int rows, int columns) {
        splitter = new DMThinFrameDrosteSplitWnd(rows, columns, true, barWidth, this);
        splitter->installEventFilter(this);
    };
    switch (layout) {
    case ListLayout::PatientStudySeriesImage:
        createGrid(2, 2);
        CreateListView(context, *splitter, 0, 0, level::Patient);
        CreateListView(context, *splitter, 1, 0, level::Study);
        CreateListView(context, *splitter, 0, 1, level::Series);
        CreateListView(context, *splitter, 1, 1, level::Image);
        break;
    case ListLayout::PatientStudy:
        createGrid(2, 1);
        CreateListView(context, *splitter, 0, 0, level::Patient);
        CreateListView(context, *splitter, 1, 0, level::Study);
        break;
    case ListLayout::StudyHistory:
        createGrid(2, 1);
        CreateStudyHistoryViews(context);
        break;
    case ListLayout::PatientStudySeries:
        createGrid(1, 2);
        CreateListView(context, *splitter, 0, 0, level::Patient);
        auto* const nested = splitter->CreateNestedSplitter(0, 1, 2, 1, true, barWidth);
        nested->installEventFilter(this);
        CreateListView(context, *nested, 0, 0, level::Study, 1);
        CreateListView(context, *nested, 1, 0, level::Series, 1);
        break;
    }
    arePanesEven = !RestorePaneSizes();
    PlaceCentralWidget(*splitter);
    ActivateFirstListView();
}

void DMWorklistViewerFrameWnd::CreateListView(const platform::CreateContext& context, DMThinFrameDrosteSplitWnd& grid,
                                              int row, int column, int level, int nestedIndex) {
    auto* const view = new DMDicomAttributesListView(context, &grid);
    view->InitializePane(level, static_cast<int>(layout), row, column, nestedIndex);
    grid.PlaceWindowInPane(row, column, view);
}

// One study is selected, with whose patient's history it is compared.
void DMWorklistViewerFrameWnd::CreateStudyHistoryViews(const platform::CreateContext& context) {
    auto others = GetLumedraDocument().GetCurrentWorkList().GetSelectedStudies();
    if (others.size() > 1) {
        others.erase(others.begin());
        GetLumedraDocument().GetQueries().ExpandTreeElements({}, others);
    }
    auto* const studies = new DMSoftStudyListView(context, splitter);
    studies->SetAreaCode(static_cast<int>(layout), 0, 0, 0);
    splitter->PlaceWindowInPane(0, 0, studies);
    auto* const history = new DMSoftHistoryListView(context, splitter);
    history->SetAreaCode(static_cast<int>(layout), 1, 0, 0);
    splitter->PlaceWindowInPane(1, 0, history);
}

void DMWorklistViewerFrameWnd::DestroyViewTree() {
    SaveWorkListSettings();
    DiscardCentralWidget();
    layout = requestedLayout;
}

// The lists share the window evenly until the user has dragged a bar between them.
bool DMWorklistViewerFrameWnd::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress) // on a bar: elsewhere the lists get it
        arePanesEven = false;
    else if (event->type() == QEvent::Resize && object == splitter && arePanesEven)
        LayoutSplitterPanes(*splitter);
    return DMLumedraFrameWnd::eventFilter(object, event);
}

void DMWorklistViewerFrameWnd::ActivateFirstListView() {
    auto* const first = splitter ? qobject_cast<platform::View*>(splitter->GetPane(0, 0)) : nullptr;
    if (!first)
        return;
    SetActiveView(first);
    first->setFocus();
}

void DMWorklistViewerFrameWnd::OnListLayout(unsigned id) {
    requestedLayout = GetLayout(id);
    RebuildLayout();
    SelectAllBelowLists();
    GetLumedraDocument().UpdateAllViews(nullptr, hint::WorkListConfigured);
}

// What is marked counts as a whole when no list shows any more which of its series or images were chosen.
void DMWorklistViewerFrameWnd::SelectAllBelowLists() {
    int lowest = level::Study;
    for (const auto* const list : splitter->findChildren<DMDicomAttributesListView*>())
        lowest = std::min(lowest, list->GetLevel());
    for (auto* const marked : GetLumedraDocument().GetCurrentWorkList().GetSelectedElementsOfLevel(lowest))
        marked->SetSelected(true, false, true);
}

void DMWorklistViewerFrameWnd::OnUpdateListLayout(platform::CommandState& state) {
    state.checked = GetLayout(state.id) == layout;
    state.enabled = !*state.checked;
}

// Settings

void DMWorklistViewerFrameWnd::LoadSettings() {
    DWORD mode = 0;
    if (DMEasyPersist::ReadDWORD(settingsKey, layoutValue, mode, true) && mode >= 1 && mode <= numberOfListLayouts)
        layout = requestedLayout = static_cast<ListLayout>(mode);
    clickTogglesSelection = ReadNumber(Setting::ClickTogglesSelection) == 1;
    CReportCtrl::SetClickTogglesSelection(clickTogglesSelection);
}

void DMWorklistViewerFrameWnd::SaveWorkListSettings() const {
    if (!splitter)
        return;
    DMEasyPersist::WriteDWORD(settingsKey, layoutValue, static_cast<DWORD>(layout), true);
    if (arePanesEven)
        return;
    PaneSizes sizes;
    for (int row = 0; row < splitter->GetRowCount(); ++row)
        sizes.rowHeights.push_back(splitter->GetRowHeight(row));
    for (int column = 0; column < splitter->GetColumnCount(); ++column)
        sizes.columnWidths.push_back(splitter->GetColumnWidth(column));
    DMEasyPersist::WriteString(settingsKey, GetPaneSizesValue(layout), sizes.ToText(), true);
}

bool DMWorklistViewerFrameWnd::RestorePaneSizes() {
    std::string text;
    DMEasyPersist::ReadString(settingsKey, GetPaneSizesValue(layout), text, true);
    const auto sizes = PaneSizes::FromText(text, splitter->GetRowCount(), splitter->GetColumnCount());
    if (!sizes)
        return false;
    for (int row = 0; row < splitter->GetRowCount(); ++row)
        splitter->SetRowHeight(row, sizes->rowHeights[row]);
    for (int column = 0; column < splitter->GetColumnCount(); ++column)
        splitter->SetColumnWidth(column, sizes->columnWidths[column]);
    return true;
}

void DMWorklistViewerFrameWnd::OnToggleSelectionBehaviour() {
    clickTogglesSelection = !clickTogglesSelection;
    CReportCtrl::SetClickTogglesSelection(clickTogglesSelection);
    WriteNumber(Setting::ClickTogglesSelection, clickTogglesSelection);
}

void DMWorklistViewerFrameWnd::OnUpdateToggleSelectionBehaviour(platform::CommandState& state) {
    state.checked = clickTogglesSelection;
}
