#pragma once

#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/Searches/DMSelectionFilter.h"

#include <memory>

// One query to run: where, for what, and what to select of the results. It has copies of its own of everything, so that
// a pool thread can work with it, and adapts the keys to the server and to the filter's wish for wildcards.
class DMQueryProfile {
public:
    // Location and search filter may be null.
    DMQueryProfile(const DMArchiveLocation* location, const DMSearchFilter* searchFilter,
                   const DMSelectionFilter& selectionFilter, bool showQueryResultsOnly = false);

    const DMArchiveLocation* GetArchiveLocation() const { return location.get(); }
    const DMSearchFilter* GetSearchFilter() const { return searchFilter.get(); }
    const DMSelectionFilter& GetSelectionFilter() const { return selectionFilter; }
    bool ShowsQueryResultsOnly() const { return showQueryResultsOnly; }

    // The filter's keys. They go with a query below the work list only when just the query's own results are wanted;
    // force gives them always.
    std::vector<DMDicomAttribute> GetSearchAttributes(bool force) const;

private:
    void ConvertToWorklistKeys();
    void ConvertTypedValues();
    void ApplyWildcards();

    std::unique_ptr<const DMArchiveLocation> location;
    std::unique_ptr<DMSearchFilter> searchFilter;
    DMSelectionFilter selectionFilter;
    bool showQueryResultsOnly;
};
