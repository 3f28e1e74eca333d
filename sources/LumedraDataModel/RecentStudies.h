#pragma once

#include "LumedraInfrastructure/DMDicomDateTime.h"
#include "StudyDataModel/DMCriteriumCollection.h"

#include <map>
#include <vector>

class DMWorkList;

// The studies to be viewed, by their age: criteria with "MostRecent" and the like mean one of them. For one look at the
// work list, which must not change meanwhile.
class RecentStudies {
public:
    explicit RecentStudies(const DMWorkList& workList) : workList(workList) {} // those with selected images

    // Puts dates and times in the place of such words, and "INVALID" where there are not that many studies.
    DMCriteriumCollection Resolve(DMCriteriumCollection criteria);

private:
    using DateTimes = std::vector<DMDicomDateTime>; // the oldest first

    void Resolve(DMCriteriumCollection& criteria, std::uint32_t dateTag, std::uint32_t timeTag);
    const DateTimes& GetDateTimes(std::uint32_t dateTag, std::uint32_t timeTag);

    const DMWorkList& workList;
    std::map<std::uint32_t, DateTimes> dateTimes; // by the tag of the date
};
