#include "LumedraDataModel/Settings/Archives/DMPACSProfilesSetting.h"

#include "LumedraDataModel/Settings/FindByName.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

namespace {

constexpr const char* selectionName = "SelectedPACSProfileName";

// The values of a profile in the registry.
struct StoredProfile {
    StoredProfile() = default;
    explicit StoredProfile(const DMPACSProfile& profile)
        : name(profile.GetName()),
          locationName(profile.GetArchiveLocation() ? profile.GetArchiveLocation()->GetName()
                                                    : profile.GetMissingLocationName()),
          searchFilterName(NameOf(profile.GetSearchFilter())),
          folderName(NameOf(profile.GetParentFolder())),
          readOnly(profile.IsReadOnly()),
          adHocQuery(profile.IsAdHocQuery()),
          showWorkListViewer(profile.ShowsWorkListViewer()),
          showQueryResultsOnly(profile.ShowsQueryResultsOnly()) {}

    void Exchange(DMRegistryRecord& record);

    static std::string NameOf(const DMNamedObject* object) { return object ? object->GetName() : std::string(); }

    std::string name;
    std::string locationName;
    std::string searchFilterName;
    std::string folderName;
    bool readOnly = false;
    bool adHocQuery = false;
    bool showWorkListViewer = false;
    bool showQueryResultsOnly = false;
};

void StoredProfile::Exchange(DMRegistryRecord& record) {
    record.Exchange("PACS Profile Name", name);
    record.Exchange("DataBase Location Name", locationName);
    record.Exchange("Search Filter Name", searchFilterName);
    record.Exchange("Parent Folder Name", folderName);
    record.Exchange("readOnly", readOnly);
    record.Exchange("adHocQuery", adHocQuery);
    record.Exchange("ShowWorkListViewer", showWorkListViewer);

    const char* olderName = "RetrieveHistoricalData"; // says the contrary
    if (record.IsLoading() && !record.HasValue("ShowQueryResultsOnly") && record.HasValue(olderName)) {
        bool withHistory = false;
        showQueryResultsOnly = record.Exchange(olderName, withHistory) && !withHistory;
    } else {
        record.Exchange("ShowQueryResultsOnly", showQueryResultsOnly);
    }
}

} // namespace

bool DMPACSProfilesSetting::Load() {
    DMRegistryRecord::Load(GetName(), true, [this](DMRegistryRecord& record) {
        record.ExchangeList("numberOfSubKeys", 0, [this](DMRegistryRecord& element, int) { LoadProfile(element); });
    });
    return manager.GetProfiles().GetCount() > 0;
}

void DMPACSProfilesSetting::LoadProfile(DMRegistryRecord& record) {
    StoredProfile stored;
    stored.Exchange(record);
    auto* folder = FindByName(folders, stored.folderName);
    if (!folder && folders.GetCount() > 0)
        folder = folders[0];
    const int index = manager.AddProfile({stored.name, FindByName(locations, stored.locationName),
                                          FindByName(searchFilters, stored.searchFilterName), folder,
                                          DMSelectionFilter(SelectionType::MostRecentStudy), stored.adHocQuery,
                                          stored.showWorkListViewer, stored.showQueryResultsOnly});
    auto* profile = manager.GetProfileAt(index);
    profile->SetReadOnly(stored.readOnly);
    if (!profile->GetArchiveLocation())
        profile->SetMissingLocationName(stored.locationName);
    if (folder)
        folder->AddProfile(*profile);
}

bool DMPACSProfilesSetting::Save() {
    const auto& profiles = manager.GetProfiles();
    const auto save = [&](DMRegistryRecord& element, int index) { StoredProfile(*profiles[index]).Exchange(element); };
    const auto exchange = [&](DMRegistryRecord& record) {
        record.ExchangeList("numberOfSubKeys", profiles.GetCount(), save);
        SaveSelection();
    };
    return DMRegistryRecord::Save(GetName(), true, exchange) == platform::ERROR_SUCCESS;
}

void DMPACSProfilesSetting::LoadSelection() {
    std::string name;
    const bool isStored = DMEasyPersist::ReadString(GetName(), selectionName, name, true);
    if (isStored && manager.ProfileExists(name)) {
        manager.SelectProfile(manager.GetProfileByName(name));
        return;
    }
    if (isStored)
        LogTrace(LogLevel::Warn, "The selected PACS profile '" + name + "' no longer exists.\n");
    if (manager.GetProfiles().GetCount() > 0)
        manager.SelectProfile(manager.GetProfileAt(0));
}

bool DMPACSProfilesSetting::SaveSelection() const {
    const auto* selected = manager.GetSelectedProfile();
    return manager.GetProfiles().IsAbsent(selected) ||
           DMEasyPersist::WriteString(GetName(), selectionName, selected->GetName(), true);
}
