#include "WorklistViewer/Lists/DMDicomAttributesListView.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Queries/MarkedStudies.h"
#include "LumedraDataModel/Queries/RecentStudies.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "StudyDataModel/Sorting/DMSortedDicomTreeElementVector.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "WorklistViewer/Lists/DMListViewConfigurationDlg.h"

#include <algorithm>

namespace {

constexpr const char* listsKey = "ListViewSettings";

// What the caption says of a level.
struct Appearance {
    int level;
    unsigned title;
    unsigned icon;
};
constexpr Appearance appearances[] = {
    {level::Patient, 5180, 5097}, {level::Study, 5182, 5099}, {level::Series, 5181, 5098}, {level::Image, 5179, 5096}};

bool IsOfIncompletePatient(const DMDicomTreeElement* study) {
    return study->GetParent()->GetCompleteness() != Completeness::Complete;
}

const Appearance& GetAppearance(int level) {
    return *std::ranges::find(appearances, level, &Appearance::level);
}

int GetColumnWidth(DMValueRepresentation representation) {
    using VR = DMValueRepresentation;
    switch (representation) {
    case VR::PN:
    case VR::LO:
        return 200;
    default:
        return 120;
    }
}

// By which its row is known again after the next query. Several people may have got one patient ID.
std::string GetRowKey(const DMDicomTreeElement& element) {
    const std::string key =
        element.GetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(element.GetLevel())).value_or("");
    if (element.GetLevel() != level::Patient)
        return key;
    return key + '\n' + element.GetAttributeValue(tag::PatientName).value_or("");
}

} // namespace

DMDicomAttributesListView::DMDicomAttributesListView(const platform::CreateContext& context, QWidget* parent)
    : DMListViewEx(context, parent), level(level::Patient), isConfigurable(true) {}

DMDicomAttributesListView::DMDicomAttributesListView(const platform::CreateContext& context, QWidget* parent, int level,
                                                     unsigned title, unsigned icon, std::vector<int> columnLevels)
    : DMListViewEx(context, parent), level(level), isConfigurable(false), columnLevels(std::move(columnLevels)) {
    SetPaneFrame(platform::LoadString(title), icon);
}

DMDicomAttributesListView::~DMDicomAttributesListView() {
    Leave();
}

void DMDicomAttributesListView::OnLeave() {
    if (isInitialized)
        SaveSettings();
}

const platform::CommandMap& DMDicomAttributesListView::GetCommandMap() const {
    using View = DMDicomAttributesListView;
    static const platform::CommandMap map(
        DMListViewEx::GetCommandMap(),
        {
            {command::ConfigureWorkListArea, &View::OnConfigureWorkListArea, &View::OnUpdateConfigureWorkListArea},
            {command::SelectAll, &View::OnSelectAll, &View::OnUpdateSelectAll},
        });
    return map;
}

// What the user orders is about the rows that he sees marked, also while he still holds down an arrow key.
bool DMDicomAttributesListView::OnCmdMsg(unsigned id, int code, const std::any& extra) {
    if (code != platform::UpdateCommandState && areOthersCleared)
        OnSelectionDone();
    return DMListViewEx::OnCmdMsg(id, code, extra);
}

// Settings

void DMDicomAttributesListView::InitializePane(int listedLevel, int layoutMode, int row, int column, int nestedIndex) {
    SetAreaCode(layoutMode, row, column, nestedIndex);
    level = listedLevel;
    columnLevels.push_back(level);
    ApplyLevel(ReadStoredTitle().value_or(""));
}

void DMDicomAttributesListView::ApplyLevel(const std::string& headerText) {
    const Appearance& appearance = GetAppearance(level);
    SetPaneFrame(headerText.empty() ? platform::LoadString(appearance.title) : headerText, appearance.icon);
    if (level == level::Patient) // the studies of two patients are never shown together
        GetReportCtrl().ModifyReportStyle(0, ReportSingleSelection);
    else
        GetReportCtrl().ModifyReportStyle(ReportSingleSelection, 0);
}

// "Study My Studies": the title counts only for the level that it was given to.
std::optional<std::string> DMDicomAttributesListView::ReadStoredTitle() const {
    const std::string levelName = DMPACSMetaModel::GetInstance().GetLevelName(level).value_or("") + " ";
    std::string text;
    if (!DMEasyPersist::ReadString(listsKey, "ListViewLevel" + std::to_string(GetAreaCode()), text, true) ||
        !text.starts_with(levelName))
        return std::nullopt;
    return text.substr(levelName.size());
}

void DMDicomAttributesListView::SaveSettings() {
    const std::string area = std::to_string(GetAreaCode());
    GetReportCtrl().SaveLayout(listsKey, "ListViewEntry" + area);
    DMEasyPersist::WriteString(listsKey, "ListViewLevel" + area,
                               DMPACSMetaModel::GetInstance().GetLevelName(level).value_or("") + " " + GetTitle(),
                               true);
}

// Columns

std::vector<std::uint32_t> DMDicomAttributesListView::LoadColumnTags() const {
    return DMPACSMetaModel::GetInstance().GetDisplayTags(level::WorkList);
}

std::vector<std::uint32_t> DMDicomAttributesListView::GetDefaultColumns() const {
    auto tags = columns.GetTags();
    std::erase_if(tags, [this](std::uint32_t tag) {
        return std::ranges::find(columnLevels, DMPACSMetaModel::GetInstance().FindLevelOfTag(tag)) ==
               columnLevels.end();
    });
    return tags;
}

void DMDicomAttributesListView::CreateColumns() {
    constexpr int narrowestColumn = 60;
    CReportCtrl& list = GetReportCtrl();
    const DMPACSMetaModel& model = DMPACSMetaModel::GetInstance();
    columns = ElementColumns(LoadColumnTags());
    for (const auto tag : columns.GetTags())
        list.DefineColumn(list.GetColumns().GetCount(), {.caption = model.GetTagName(tag).value_or(""),
                                                         .width = GetColumnWidth(model.GetTagValueRepresentation(tag)),
                                                         .minimumWidth = narrowestColumn,
                                                         .hasSortTip = true});
    if (list.LoadLayout(listsKey, "ListViewEntry" + std::to_string(GetAreaCode())))
        return;
    list.GetHeaderCtrl().SetLayoutBatch(true);
    for (const auto tag : GetDefaultColumns())
        list.ActivateColumn(columns.Find(tag), list.GetColumns().GetShownCount());
    list.GetHeaderCtrl().SetLayoutBatch(false);
}

void DMDicomAttributesListView::OnInitialUpdate() {
    constexpr unsigned cellPictures = 5005;
    if (std::exchange(isInitialized, true))
        return;
    CReportCtrl& list = GetReportCtrl();
    list.SetImageLists(cellPictures);
    CreateColumns();
    if (list.GetSortColumn() < 0)
        list.SortByColumn(list.GetColumnAtPosition(0), true);
    list.SetListener(*this);
    DMListViewEx::OnInitialUpdate();
}

bool DMDicomAttributesListView::OnColumnClick(int definition) {
    CReportCtrl& list = GetReportCtrl();
    list.SortByColumn(definition, definition != list.GetSortColumn() || !list.GetColumns().IsSortAscending());
    SortWorkList();
    return true;
}

// The next patient is the one in the next row.
void DMDicomAttributesListView::SortWorkList() {
    const CReportCtrl& list = GetReportCtrl();
    if (level != level::Patient || list.GetSortColumn() < 0)
        return;
    Elements patients;
    for (int row = 0; row < list.GetRowCount(); ++row)
        patients.push_back(rows[list.GetItemAtRow(row)]);
    if (std::ranges::find(patients, nullptr) != patients.end())
        return; // they are just being replaced
    DMWorkList& workList = GetLumedraDocument().GetWorkList();
    workList.SetPatientSortKey(columns.GetTags()[list.GetSortColumn()], list.GetColumns().IsSortAscending());
    workList.SetPatientOrder(std::move(patients));
}

// Rows

void DMDicomAttributesListView::OnUpdate(View*, int hint, platform::Payload* payload) {
    switch (hint) {
    case 0:
    case hint::DocumentReady:
    case hint::WorkListConfigured:
        RefreshRows();
        SyncSelection();
        break;
    case hint::ElementsLoaded:
    case hint::SelectionChanged:
        if (AcceptsChangeHint(GetPayload<DMDicomHint>(payload).level))
            RefreshRows();
        else if (hint == hint::ElementsLoaded) {
            RefreshChosenRows();
            ShowNotice();
        }
        SyncSelection();
        break;
    case hint::WorkListShown:
        GetReportCtrl().EnsureItemVisible(GetReportCtrl().GetFirstSelected(), true);
        break;
    case hint::WorkListOutdated:
        ClearList(GetLumedraDocument().GetQueries().DescribeEmptyWorkList());
        break;
    case hint::WorkListEmptied:
        if (const auto* const emptied = dynamic_cast<DMDicomHint*>(payload); !emptied || level <= emptied->level)
            ClearList(""); // nobody knows yet what will be here
        break;
    case hint::ElementsRemoved:
        ForgetElementsBelow(GetPayload<DMRemovalHint>(payload).ancestor);
        break;
    }
}

void DMDicomAttributesListView::ClearList(const std::string& emptyText) {
    rows.clear();
    areOthersCleared = false;
    SetNotice("");
    GetReportCtrl().SetEmptyText(emptyText);
    if (GetReportCtrl().GetRowCount() > 0)
        GetReportCtrl().DeleteAllRows();
}

// Their rows stay until it is known what takes their place.
void DMDicomAttributesListView::ForgetElementsBelow(const DMDicomTreeElement& ancestor) {
    if (level >= ancestor.GetLevel())
        return;
    const auto isGone = [&](const auto* element) { return element && element->IsDescendantOf(ancestor); };
    if (std::ranges::none_of(rows, isGone))
        return;
    std::ranges::replace_if(rows, isGone, nullptr);
    const auto refresh = platform::Guarded([this] {
        if (std::ranges::find(rows, nullptr) == rows.end())
            return; // they have been replaced
        RefreshRows();
        SyncSelection();
    });
    QMetaObject::invokeMethod(this, refresh, Qt::QueuedConnection);
}

DMDicomAttributesListView::Elements DMDicomAttributesListView::CollectRows() const {
    const DMWorkList& workList = GetLumedraDocument().GetCurrentWorkList();
    if (level == level::Patient) // people of one name keep their places when the list is loaded anew
        return DMSortedDicomTreeElementVector::Sort(tag::PatientID, workList.GetPatients(), true);
    auto elements = workList.IsSelected() ? workList.GetSelectedDescendants(level) : Elements();
    if (level == level::Series)
        SortNewestFirst(elements); // those that are alike in the column by which the user sorts
    return elements;
}

bool DMDicomAttributesListView::IsBesideSelection(const DMDicomTreeElement& element) const {
    return level < level::Patient && !element.GetParent()->IsSelected();
}

void DMDicomAttributesListView::RefreshRows() {
    CReportCtrl& list = GetReportCtrl();
    ClearList(GetLumedraDocument().GetQueries().DescribeEmptyWorkList());
    rows = CollectRows();
    std::vector<ReportCell> cells(columns.GetTags().size());
    for (int item = 0; item < static_cast<int>(rows.size()); ++item) {
        const DMDicomTreeElement& element = *rows[item];
        auto row = columns.MakeRow(element);
        FillRow(row, item);
        std::ranges::transform(row, cells.begin(), [](const TextStoringRvItem& cell) {
            return ReportCell{.image = cell.image, .text = cell.text, .sortText = cell.sortText};
        });
        list.InsertItemInfo(
            {.item = item, .state = IsBesideSelection(element) ? ReportItalic : 0U, .key = GetRowKey(element)}, cells);
    }
    list.Resort();
    SortWorkList();
    ShowNotice();
}

void DMDicomAttributesListView::ShowNotice() {
    if (GetSelectionLevel() == level::Patient) {
        const std::string gaps = GetLumedraDocument().GetCurrentWorkList().GetSearchGaps().Describe(),
                          news = GetLumedraDocument().GetMarkedStudies().Describe();
        SetNotice(gaps + (gaps.empty() || news.empty() ? "" : " ") + news);
    } else if (level == level::Study && std::ranges::any_of(rows, IsOfIncompletePatient))
        SetNotice(platform::LoadString(text::MayHaveMoreStudies));
}

// They also show what is known of the elements below theirs.
void DMDicomAttributesListView::RefreshChosenRows() {
    for (const int item : GetChosenItems()) {
        const auto row = columns.MakeRow(*rows[item]);
        for (int column = 0; column < static_cast<int>(row.size()); ++column)
            if (row[column].text)
                GetReportCtrl().SetItemInfo({.item = item,
                                             .subitem = column,
                                             .text = row[column].text,
                                             .sortText = row[column].sortText,
                                             .image = row[column].image});
    }
}

// Selection

// Selected, or to be as soon as the archive has told what is below it.
std::vector<int> DMDicomAttributesListView::GetChosenItems() const {
    std::vector<const DMDicomTreeElement*> asked;
    for (const auto& operation : GetLumedraDocument().GetOperations().GetRunning())
        if (operation->GetOperationType() == OperationType::Query)
            for (const auto& element : operation->GetElements())
                asked.push_back(element.Get());
    std::vector<int> chosen;
    for (int item = 0; item < static_cast<int>(rows.size()); ++item)
        if (const auto* const element = rows[item];
            element && (element->IsSelected() || std::ranges::find(asked, element) != asked.end()))
            chosen.push_back(item);
    return chosen;
}

std::vector<int> DMDicomAttributesListView::GetMarkedItems() {
    auto marked = GetReportCtrl().CollectSelected();
    std::ranges::sort(marked);
    return marked;
}

void DMDicomAttributesListView::SyncSelection() {
    if (areOthersCleared) // the user is still choosing
        return;
    const auto chosen = GetChosenItems();
    if (level == level::Patient && chosen.size() > 1)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE,
                          "Multiple patients are selected.\nRestart the application.\n");
    if (GetMarkedItems() == chosen)
        return;
    CReportCtrl& list = GetReportCtrl();
    list.SelectItems(chosen, false);
    const auto isVisible = [&list](int item) { return list.IsItemVisible(item, true); };
    if (!chosen.empty() && std::ranges::none_of(chosen, isVisible))
        list.EnsureItemVisible(chosen.front(), true);
}

// While an arrow key is held down, nothing in the lists below belongs to the marked row, nor does an answer that the
// archive still owes to the row before.
void DMDicomAttributesListView::OnItemChanged(const structREPORTNOTIFY& change) {
    if (!(change.state & ReportSelected) || std::exchange(areOthersCleared, true))
        return;
    for (const auto& operation : GetLumedraDocument().GetOperations().GetRunning())
        if (operation->GetOperationType() == OperationType::Query)
            operation->Cancel();
    DMDicomHint hint(GetSelectionLevel() - 1);
    GetLumedraDocument().UpdateAllViews(this, hint::WorkListEmptied, &hint);
}

void DMDicomAttributesListView::OnSelectionDone() {
    const auto marked = GetMarkedItems();
    const bool wereOthersCleared = std::exchange(areOthersCleared, false);
    if (marked.empty()) // something is always selected
        SyncSelection();
    else if (wereOthersCleared || marked != GetChosenItems())
        SelectMarked(marked);
}

void DMDicomAttributesListView::SelectMarked(const std::vector<int>& marked) {
    Elements toSelect, toDeselect;
    for (int item = 0; item < static_cast<int>(rows.size()); ++item) {
        const bool isMarked = std::ranges::binary_search(marked, item);
        if (rows[item] && rows[item]->IsSelected() != isMarked)
            (isMarked ? toSelect : toDeselect).push_back(rows[item]);
    }
    ApplySelection(toSelect, toDeselect);
    // He is choosing, whatever the profile opens by itself.
    GetLumedraDocument().GetQueries().SetShowsImagesAfterQuery(false);
}

// The images of one patient are never seen below the name of another.
void DMDicomAttributesListView::ApplySelection(const Elements& toSelect, const Elements& toDeselect) {
    DMLumedraDoc& document = GetLumedraDocument();
    const auto getPatient = [](const DMDicomTreeElement* element) {
        return element->GetLevel() == level::Patient ? element : element->GetAncestor(level::Patient);
    };
    const auto ofOther =
        std::ranges::find_if(toSelect, [&](const auto* element) { return !getPatient(element)->IsSelected(); });
    if (ofOther != toSelect.end()) {
        document.GetOperations().CancelAllOperations();
        for (const unsigned id : {command::ProgressEnd, command::ClearImageDisplay})
            platform::RunApplicationCommand(id);
        document.GetWorkList().SetSelectedPatientId(*getPatient(*ofOther)); // also if no answer comes
    }
    document.GetQueries().ExpandTreeElements(toSelect, toDeselect);
    document.UpdateTitle();
    DMDicomHint hint(GetSelectionLevel());
    document.UpdateAllViews(this, hint::SelectionChanged, &hint);
    SyncSelection();
}

// The second click may come when others have taken the place of the row that the first one has marked. The Return key
// is for the marked rows wherever the focus is.
bool DMDicomAttributesListView::OnLButtonDblClk(const structREPORTNOTIFY& click) {
    const bool isByMouse = click.hitFlags != 0;
    if (click.item < 0 || !rows[click.item] ||
        (isByMouse && !(GetReportCtrl().GetRowRecord(click.item).state & ReportSelected)))
        return true;
    GetLumedraDocument().GetCurrentWorkList().CheckSelectedImagesBelongToSelectedPatient();
    GetParentFrame()->GetActions().Execute(command::ViewImages);
    return true;
}

// The menu is about the row that it comes up at.
bool DMDicomAttributesListView::OnRButtonDown(const structREPORTNOTIFY& click) {
    CReportCtrl& list = GetReportCtrl();
    if (click.item < 0 || list.GetRowRecord(click.item).state & ReportSelected)
        return false;
    const int row = list.GetRowOfItem(click.item);
    list.SelectRows(row, row, {});
    OnSelectionDone();
    return true;
}

void DMDicomAttributesListView::OnSelectAll() {
    GetReportCtrl().SelectAllRows();
    OnSelectionDone();
}

void DMDicomAttributesListView::OnUpdateSelectAll(platform::CommandState& state) {
    const CReportCtrl& list = GetReportCtrl();
    state.enabled = !(list.GetReportStyle() & ReportSingleSelection) &&
                    static_cast<int>(list.CollectSelected().size()) < list.GetRowCount();
}

void DMDicomAttributesListView::OnConfigureWorkListArea() {
    DMListViewConfigurationDlg dialog(level, GetTitle(), this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    level = dialog.GetSelectedLevel();
    ApplyLevel(dialog.GetHeaderText());
    GetLumedraDocument().UpdateAllViews(nullptr, hint::WorkListConfigured);
}

void DMDicomAttributesListView::OnUpdateConfigureWorkListArea(platform::CommandState& state) {
    state.enabled = isConfigurable;
}
