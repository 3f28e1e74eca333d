#include "LumedraDataModel/SortDisplaySets.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/DMDisplaySet.h"
#include "StudyDataModel/DMSortingElement.h"

void SortDisplaySetsByStudyDateTime(std::vector<DMDisplaySet*>& displaySets) {
    std::vector<DMSortingElement> dated;
    std::vector<DMDisplaySet*> undated;
    for (auto* displaySet : displaySets) {
        if (!displaySet)
            continue;
        const auto getValue = [&](std::uint32_t tag) {
            return displaySet->GetSeries()->GetAttributeValue(tag, Relatives::All, ValueForm::Stored).value_or("");
        };
        const auto date = getValue(tag::StudyDate), time = getValue(tag::StudyTime);
        if (date.empty() || time.empty())
            undated.push_back(displaySet);
        else
            dated.emplace_back(DMDicomDateTime(date, time), displaySet);
    }
    std::ranges::stable_sort(dated, [](const auto& a, const auto& b) { return b < a; });

    displaySets.clear();
    std::ranges::transform(dated, std::back_inserter(displaySets), &DMSortingElement::GetDisplaySet);
    displaySets.insert(displaySets.end(), undated.begin(), undated.end());
}
