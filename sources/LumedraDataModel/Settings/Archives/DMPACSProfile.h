#pragma once

#include "LumedraInfrastructure/Values/UniqueNumberGenerator.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/Searches/DMSelectionFilter.h"

class DMArchiveLocation;
class DMPACSProfileFolder;

// A query that waits for a click: which archive to ask, for what, and how to show the answer. Location, search filter
// and folder belong to the lists of the document, and may be null.
class DMPACSProfile : public DMNamedObject {
public:
    // An empty name becomes "UnNamedPACSProfile".
    DMPACSProfile(const std::string& name, DMArchiveLocation* location, DMSearchFilter* searchFilter,
                  DMPACSProfileFolder* folder, DMSelectionFilter selectionFilter, bool adHocQuery,
                  bool showWorkListViewer, bool showQueryResultsOnly);
    // Each profile has an ad-hoc filter and a number of its own: neither is copied nor assigned.
    DMPACSProfile(const DMPACSProfile& other);
    DMPACSProfile& operator=(const DMPACSProfile& other);

    DMArchiveLocation* GetArchiveLocation() const { return location; }
    void SetArchiveLocation(DMArchiveLocation* newLocation) {
        location = newLocation;
        missingLocationName.clear();
    }
    // The location that the profile names, when there is none of that name: an administrator may have renamed it for a
    // while. The profile keeps the name until its user chooses another location.
    const std::string& GetMissingLocationName() const { return missingLocationName; }
    void SetMissingLocationName(const std::string& name) { missingLocationName = name; }
    DMSearchFilter* GetSearchFilter() const { return searchFilter; }
    void SetSearchFilter(DMSearchFilter* filter) { searchFilter = filter; }
    DMPACSProfileFolder* GetParentFolder() const { return folder; }
    void SetParentFolder(DMPACSProfileFolder* newFolder) { folder = newFolder; }
    const DMSelectionFilter& GetSelectionFilter() const { return selectionFilter; }
    void SetSelectionFilter(const DMSelectionFilter& filter) { selectionFilter = filter; }

    DMSearchFilter& GetAdHocSearchFilter() { return adHocSearchFilter; }
    // What a query asks for: the search filter or, without one, the ad-hoc filter.
    const DMSearchFilter& GetQueryFilter() const { return searchFilter ? *searchFilter : adHocSearchFilter; }

    bool IsAdHocQuery() const { return adHocQuery; } // "custom query profile" in menus
    void SetAdHocQuery(bool adHoc) { adHocQuery = adHoc; }
    bool ShowsWorkListViewer() const { return showWorkListViewer; } // after the query; otherwise the images
    void SetShowWorkListViewer(bool show) { showWorkListViewer = show; }
    bool ShowsQueryResultsOnly() const { return showQueryResultsOnly; }
    void SetShowQueryResultsOnly(bool show) { showQueryResultsOnly = show; }

    int GetUniqueId() const { return uniqueId; }

private:
    DMArchiveLocation* location = nullptr;
    std::string missingLocationName;
    DMSearchFilter* searchFilter = nullptr;
    DMPACSProfileFolder* folder = nullptr;
    DMSelectionFilter selectionFilter;
    bool adHocQuery = false;
    bool showWorkListViewer = false;
    bool showQueryResultsOnly = false;
    DMSearchFilter adHocSearchFilter;
    const int uniqueId = UniqueNumberGenerator::Next();
};
