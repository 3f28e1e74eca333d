#include "LumedraDataModel/Queries/RecentStudies.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Sorting/SortableUid.h"

#include <set>
#include <tuple>

namespace {

// Codes count from both ends in turn: the most recent, the least recent, the second most recent and so on. The least
// recent of one study is none.
std::size_t GetIndex(int recencyCode, std::size_t count) {
    constexpr int leastRecent = 2;
    if (recencyCode == 0)
        return 0;
    if (recencyCode == leastRecent && count < 2)
        return count;
    const auto rank = static_cast<std::size_t>(recencyCode - 1) / 2;
    const bool fromNewest = recencyCode % 2 == 1;
    return fromNewest && rank < count ? count - 1 - rank : rank;
}

bool HasValue(const DMDicomTreeElement& series, std::uint32_t tag) {
    return !series.GetAttributeValue(tag, Relatives::Ancestors).value_or("").empty();
}

DMDicomDateTime GetDateTime(const DMDicomTreeElement& element, std::uint32_t dateTag, std::uint32_t timeTag) {
    // As criteria compare them; data sets have them otherwise.
    const auto getValue = [&](std::uint32_t tag) {
        return DMDicomAttribute(tag, element.GetAttributeValue(tag, Relatives::All).value_or("")).GetDisplayValue();
    };
    const auto time = getValue(timeTag);
    return {getValue(dateTag), time.empty() ? "NULL" : time};
}

} // namespace

void SortNewestFirst(std::vector<DMDicomTreeElement*>& elements) {
    struct Place {
        DMDicomDateTime time;
        std::size_t study; // two may have one time
        int series;
        DMDicomDateTime seriesTime; // not every device numbers them
        std::string seriesUid;      // nor tells this, and archives name them in any order
        DMDicomTreeElement* element;
    };
    std::map<const DMDicomTreeElement*, std::size_t> studies;
    std::vector<Place> places;
    for (auto* const element : elements) {
        const auto* const own = element->GetLevel() == level::Study ? element : element->GetAncestor(level::Study);
        const auto study = studies.try_emplace(own, studies.size()).first->second;
        const auto getValue = [&](std::uint32_t tag) {
            return element->GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
        };
        places.push_back({GetDateTime(*element, tag::StudyDate, tag::StudyTime), study,
                          LeadingInteger(getValue(tag::SeriesNumber)),
                          DMDicomDateTime(getValue(tag::SeriesDate), getValue(tag::SeriesTime)),
                          GetSortableUid(getValue(tag::SeriesInstanceUID)), element});
    }
    std::ranges::stable_sort(places, [](const Place& a, const Place& b) {
        return b.time < a.time || (!(a.time < b.time) && std::tie(a.study, a.series, a.seriesTime, a.seriesUid) <
                                                             std::tie(b.study, b.series, b.seriesTime, b.seriesUid));
    });
    std::ranges::transform(places, elements.begin(), &Place::element);
}

RecentStudies::RecentStudies(std::vector<DMDicomTreeElement*> shown, const DMHangingProtocol& protocol)
    : series(std::move(shown)) {
    RemoveModalities(series, {"PR", "KO", "SR"});
    series = FindSeriesToCompare(protocol, series);
}

DMCriteriumCollection RecentStudies::Resolve(DMCriteriumCollection criteria) {
    Resolve(criteria, tag::StudyDate, tag::StudyTime);
    Resolve(criteria, tag::SeriesDate, tag::SeriesTime);
    return criteria;
}

void RecentStudies::Resolve(DMCriteriumCollection& criteria, std::uint32_t dateTag, std::uint32_t timeTag) {
    if (!criteria.HasCriterium(dateTag) || !criteria.GetCriteriumByTag(dateTag).HasRecencyValue())
        return;
    const auto& studies = GetDateTimes(dateTag, timeTag);
    auto& date = criteria.GetCriteriumByTag(dateTag);
    DMCriterium time(timeTag);
    for (std::size_t i = 0; i < date.GetValueCount(); ++i) {
        const auto index = GetIndex(date.GetValueRecencyCode(i), studies.size());
        const bool isThere = index < studies.size();
        date.SetValue(i, isThere ? studies[index].front().GetDate() : invalidCriteriumValue);
        if (!isThere) {
            time.AddValue(invalidCriteriumValue);
            continue;
        }
        time.mOperator = date.mOperator;
        for (const auto& dateTime : studies[index])
            time.AddValue(dateTime.GetTime());
    }
    criteria.RemoveCriterium(timeTag);
    criteria.AddCriterium(std::move(time));
}

const RecentStudies::DateTimes& RecentStudies::GetDateTimes(std::uint32_t dateTag, std::uint32_t timeTag) {
    const auto [entry, isNew] = dateTimes.try_emplace(dateTag);
    if (!isNew)
        return entry->second;
    std::set<DMDicomDateTime> sorted;
    for (const auto* each : series) {
        // What the archive has not told of the series, its images do when they come.
        const bool isKnown = HasValue(*each, dateTag) && HasValue(*each, timeTag);
        for (const auto& image : each->GetChildren()) {
            sorted.insert(GetDateTime(*image, dateTag, timeTag));
            if (isKnown)
                break;
        }
    }
    const bool areDaysCompared = std::ranges::all_of(series, [](const auto* each) { return IsMammogram(*each); }) &&
                                 !sorted.empty() && sorted.begin()->GetDate() != sorted.rbegin()->GetDate();
    auto& studies = entry->second;
    for (const auto& dateTime : sorted) {
        if (!areDaysCompared || studies.empty() || studies.back().front().GetDate() != dateTime.GetDate())
            studies.emplace_back();
        studies.back().push_back(dateTime);
    }
    return studies;
}
