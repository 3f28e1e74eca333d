#include "LumedraGUI/Dialogs/Archives/DMPACSProfileEditDialog.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraGUI/Dialogs/Archives/EditArchiveLocations.h"
#include "LumedraGUI/Dialogs/Common/FieldChecks.h"
#include "LumedraGUI/Dialogs/Searches/EditSearchFilters.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int nameEdit = 5782;
constexpr int locationList = 5631, locationButton = 5535;
constexpr int filterList = 5844, filterButton = 5534, noFilterBox = 5566;
constexpr int folderList = 5781;
constexpr int criteriaBox = 5547, resultsOnlyBox = 5557;
constexpr int workListButton = 5815, imagesButton = 5814;

template <class Object>
std::vector<std::pair<std::string, int>> GetEntries(const DMVectorManager<Object>& list) {
    std::vector<std::pair<std::string, int>> entries;
    for (const auto& object : list)
        entries.emplace_back(object->GetName(), static_cast<int>(entries.size()));
    return entries;
}

// The object may have gone.
template <class Object>
int FindIndex(const DMVectorManager<Object>& list, const Object* object) {
    const auto found = std::ranges::find(list, object, &std::unique_ptr<Object>::get);
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

} // namespace

DMPACSProfileEditDialog::DMPACSProfileEditDialog(DMLumedraDoc& document, const DMPACSProfile& edited,
                                                 std::vector<std::string> otherNames, QWidget* parent)
    : Dialog("PACS Profile Edit", parent),
      document(document),
      profile(edited),
      otherNames(std::move(otherNames)),
      name(edited.GetName()),
      hasNoFilter(!edited.GetSearchFilter()),
      asksForCriteria(edited.IsAdHocQuery()),
      showsResultsOnly(edited.ShowsQueryResultsOnly()),
      viewer(edited.ShowsWorkListViewer() ? 0 : 1) {
    QLayout* const fields = Grid({
        {"PACS Profile &Name:", New<QLineEdit>(nameEdit)},
        {"&Archive Location:", New<QComboBox>(locationList), New<QPushButton>(locationButton, "&Edit...")},
        {"&Search Filter:", New<QComboBox>(filterList), New<QPushButton>(filterButton, "E&dit...")},
        {"", New<QCheckBox>(noFilterBox, "Do not &use a filter")},
        {"PACS Profile &Folder:", New<QComboBox>(folderList)},
    });
    static_cast<QGridLayout*>(fields)->setColumnStretch(1, 1); // the lists take the room, not their buttons
    SetContent(Column({fields, New<QCheckBox>(criteriaBox, "Show &criteria before query"),
                       New<QCheckBox>(resultsOnlyBox, "Show query &results only"),
                       New<QRadioButton>(workListButton, "Show &work list viewer after query"),
                       New<QRadioButton>(imagesButton, "Show &image viewer after query")}));
    constexpr int lettersOfName = 40;
    Control(nameEdit)->setMinimumWidth(lettersOfName * fontMetrics().averageCharWidth());
    Control(criteriaBox)->setToolTip("Each time the user is asked what to look for.");
    Control(resultsOnlyBox)->setToolTip("Without the other studies of the patients that are found.");

    Bind(nameEdit, name);
    Bind(noFilterBox, hasNoFilter);
    Bind(criteriaBox, asksForCriteria);
    Bind(resultsOnlyBox, showsResultsOnly);
    BindChoice({workListButton, imagesButton}, viewer);
    WriteControls();
    OnClick(locationButton, [this] { EditLocations(); });
    OnClick(filterButton, [this] { EditFilters(); });
    OnClick(noFilterBox, [this] { EnableQueryOptions(); });
    connect(Control<QComboBox>(locationList), &QComboBox::activated, this,
            platform::Guarded([this] { EnableQueryOptions(); }));
    ShowFolders();
    ShowSearchFilters(profile.GetSearchFilter());
    ShowLocations(profile.GetArchiveLocation());
}

// A profile stays in a folder that is read-only, and cannot be moved to another such one.
void DMPACSProfileEditDialog::ShowFolders() {
    const DMPACSProfileFolderList& folders = document.GetPACSProfileFolders();
    int chosen = FindIndex(folders, profile.GetParentFolder());
    Enable({folderList}, chosen < 0 || !folders[chosen]->IsReadOnly());
    if (chosen < 0) {
        const auto first = std::ranges::find_if_not(
            folders, &DMPACSProfileFolder::IsReadOnly, [](const auto& folder) -> auto& { return *folder; });
        chosen = first == folders.end() ? -1 : static_cast<int>(first - folders.begin());
    }
    FillCombo(folderList, GetEntries(folders), chosen);
}

// Where the archive of the profile has gone, the user has to say which one takes its place.
void DMPACSProfileEditDialog::ShowLocations(const DMArchiveLocation* chosen) {
    const DMArchiveLocationList& locations = document.GetArchiveLocations();
    const int proposed = profile.GetMissingLocationName().empty() ? 0 : -1;
    FillCombo(locationList, GetEntries(locations), std::max(FindIndex(locations, chosen), proposed));
    EnableQueryOptions();
}

void DMPACSProfileEditDialog::ShowSearchFilters(const DMSearchFilter* chosen) {
    const DMSearchFilterList& filters = document.GetSearchFilters();
    FillCombo(filterList, GetEntries(filters), std::max(FindIndex(filters, chosen), 0));
}

DMArchiveLocation* DMPACSProfileEditDialog::GetLocation() const {
    const auto index = GetChosen(locationList);
    return index ? document.GetArchiveLocations()[*index] : nullptr;
}

DMSearchFilter* DMPACSProfileEditDialog::GetSearchFilter() const {
    const auto index = GetChosen(filterList);
    return index ? document.GetSearchFilters()[*index] : nullptr;
}

void DMPACSProfileEditDialog::EditLocations() {
    const DMArchiveLocation* const chosen = GetLocation();
    const auto* const made = document.GetArchiveLocations().FindArchiveLocation(EditArchiveLocations(document, this));
    ShowLocations(made ? made : chosen); // a new one is the one that is wanted
}

void DMPACSProfileEditDialog::EditFilters() {
    const DMSearchFilter* const chosen = GetSearchFilter();
    const auto* const made = document.GetSearchFilters().FindSearchFilter(EditSearchFilters(document, this));
    ShowSearchFilters(made ? made : chosen);
}

// A DICOMDIR is read as a whole.
void DMPACSProfileEditDialog::EnableQueryOptions() {
    const DMArchiveLocation* const location = GetLocation();
    const bool isArchive = !location || location->GetLocationType() == ArchiveLocationType::Archive;
    Enable({resultsOnlyBox, criteriaBox, noFilterBox, filterButton}, isArchive);
    Enable({filterList}, isArchive && !Control<QCheckBox>(noFilterBox)->isChecked());
}

void DMPACSProfileEditDialog::OnOK() {
    if (!ReadControls() || !Accept(nameEdit, CheckName(name, otherNames)))
        return;
    if (document.GetArchiveLocations().GetCount() == 0)
        return (void)Refuse(locationButton, "There is no archive location yet. Make one here.");
    if (!GetLocation())
        return (void)Refuse(locationList, "The archive location \"" + profile.GetMissingLocationName() +
                                              "\" no longer exists. Please choose another one.");
    if (const auto index = GetChosen(folderList)) {
        DMPACSProfileFolder* const folder = document.GetPACSProfileFolders()[*index];
        if (folder->IsReadOnly() && Control(folderList)->isEnabled())
            return (void)Refuse(folderList, platform::FormatString(text::FolderIsReadOnly, {folder->GetName()}));
        profile.SetParentFolder(folder);
    }
    profile.SetName(name);
    profile.SetArchiveLocation(GetLocation());
    profile.SetSearchFilter(hasNoFilter ? nullptr : GetSearchFilter());
    profile.SetAdHocQuery(asksForCriteria);
    profile.SetShowQueryResultsOnly(showsResultsOnly);
    profile.SetShowWorkListViewer(viewer == 0);
    EndDialog(platform::IDOK);
}
