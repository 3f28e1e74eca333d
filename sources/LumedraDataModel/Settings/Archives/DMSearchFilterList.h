#pragma once

#include "LumedraDataModel/Settings/DMConfigurationList.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"

#include <string>
#include <vector>

class DMPACSProfileManager;

// What the user looks for in archives. PACS profiles refer to these filters.
class DMSearchFilterList : public DMConfigurationList<DMSearchFilter> {
public:
    explicit DMSearchFilterList(DMPACSProfileManager& profiles) : profiles(profiles) {}

    bool LoadSearchFilters(); // false when there is none then
    void SaveSearchFilters();
    void CreateDefaultSearchFilters();

    DMSearchFilter* FindSearchFilter(std::string_view name) const { return FindByName(*this, name); }
    void UpdateSearchFilter(const DMSearchFilter& filter, const DMSearchFilter& values); // or adds it; saves the list
    void RemoveSearchFilter(const DMSearchFilter* filter);                               // unless it is read-only
    // Asks the user first when profiles use the filter; these then have none.
    bool MayDeleteSearchFilter(std::string_view name) const; // asks the user when profiles use it
    void DeleteSearchFilter(std::string_view name);          // the profiles have none then
    std::vector<std::string> DescribeSearchFilters() const;

private:
    DMPACSProfileManager& profiles;
};
