#include "LumedraDataModel/RecentStudies.h"

#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/CriteriaMatching.h"
#include "StudyDataModel/DMHangingProtocol.h"
#include "StudyDataModel/DMWorkList.h"

#include <set>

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
    std::ranges::stable_sort(elements, std::greater<>(),
                             [](const auto* element) { return GetDateTime(*element, tag::StudyDate, tag::StudyTime); });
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
        if (isThere)
            time.mOperator = date.mOperator;
        time.AddValue(isThere ? studies[index].GetTime() : invalidCriteriumValue);
        date.SetValue(i, isThere ? studies[index].GetDate() : invalidCriteriumValue);
    }
    criteria.RemoveCriterium(timeTag);
    criteria.AddCriterium(std::move(time));
}

const RecentStudies::DateTimes& RecentStudies::GetDateTimes(std::uint32_t dateTag, std::uint32_t timeTag) {
    const auto [entry, isNew] = dateTimes.try_emplace(dateTag);
    if (!isNew)
        return entry->second;
    std::set<DMDicomDateTime> sorted;
    for (const auto* series : GetSeries()) {
        // What the archive has not told of the series, its images do when they come.
        const bool isKnown = HasValue(*series, dateTag) && HasValue(*series, timeTag);
        for (const auto* image : series->GetSelectedChildren()) {
            sorted.insert(GetDateTime(*image, dateTag, timeTag));
            if (isKnown)
                break;
        }
    }
    entry->second.assign(sorted.begin(), sorted.end());
    return entry->second;
}

std::vector<DMDicomTreeElement*> RecentStudies::GetSeries() const {
    auto series = workList.GetSelectedSeries();
    RemoveModalities(series, {"PR", "KO", "SR"});
    return FindSeriesFor(protocol, series);
}
