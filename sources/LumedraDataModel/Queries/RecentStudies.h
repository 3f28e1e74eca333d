#pragma once

#include "LumedraInfrastructure/Values/DMDicomDateTime.h"
#include "StudyDataModel/Hanging/DMCriteriumCollection.h"

#include <map>
#include <vector>

class DMDicomTreeElement;
class DMHangingProtocol;

// Studies, series and images by the date and time of their study, then by the number, the time and the UID of their
// series. Equal ones keep their order; without a date they come last.
void SortNewestFirst(std::vector<DMDicomTreeElement*>& elements);

// The studies of some series, by their age: criteria with "MostRecent" and the like mean one of them. Only those count
// that the hanging protocol compares (see FindSeriesToCompare). Mammograms of one day count as one study beside those
// of another day: whoever is called back after a screening has a study of its own for that. For one look at the work
// list, which must not change meanwhile.
class RecentStudies {
public:
    RecentStudies(std::vector<DMDicomTreeElement*> series, const DMHangingProtocol& protocol);

    // Puts dates and times in the place of such words, and "INVALID" where there are not that many studies.
    DMCriteriumCollection Resolve(DMCriteriumCollection criteria);

private:
    using DateTimes = std::vector<std::vector<DMDicomDateTime>>; // of each study, the oldest first

    void Resolve(DMCriteriumCollection& criteria, std::uint32_t dateTag, std::uint32_t timeTag);
    const DateTimes& GetDateTimes(std::uint32_t dateTag, std::uint32_t timeTag);

    std::vector<DMDicomTreeElement*> series;
    std::map<std::uint32_t, DateTimes> dateTimes; // by the tag of the date
};
