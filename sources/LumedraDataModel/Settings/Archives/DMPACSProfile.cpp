#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

DMPACSProfile::DMPACSProfile(const std::string& name, DMArchiveLocation* location, DMSearchFilter* searchFilter,
                             DMPACSProfileFolder* folder, DMSelectionFilter selectionFilter, bool adHocQuery,
                             bool showWorkListViewer, bool showQueryResultsOnly)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UnnamedPacsProfile) : name),
      location(location),
      searchFilter(searchFilter),
      folder(folder),
      selectionFilter(std::move(selectionFilter)),
      adHocQuery(adHocQuery),
      showWorkListViewer(showWorkListViewer),
      showQueryResultsOnly(showQueryResultsOnly) {}

DMPACSProfile::DMPACSProfile(const DMPACSProfile& other) : DMNamedObject(other.GetName()) {
    *this = other;
}

DMPACSProfile& DMPACSProfile::operator=(const DMPACSProfile& other) {
    DMNamedObject::operator=(other);
    location = other.location;
    missingLocationName = other.missingLocationName;
    searchFilter = other.searchFilter;
    folder = other.folder;
    selectionFilter = other.selectionFilter;
    adHocQuery = other.adHocQuery;
    showWorkListViewer = other.showWorkListViewer;
    showQueryResultsOnly = other.showQueryResultsOnly;
    return *this;
}
