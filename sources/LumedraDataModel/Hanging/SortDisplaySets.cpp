#include "LumedraDataModel/Hanging/SortDisplaySets.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Sorting/DMSortingElement.h"

namespace {

// Localizers, magnified mammograms and the like, which viewports leave out first
bool IsMain(const DMDisplaySet* displaySet) {
    const DMImage* const image = displaySet->GetImage(0);
    if (image && IsMammogram(*image))
        return GetMammographyView(*image).IsStandard() && GetViewModifiers(*image).empty();
    return !IsAuxiliary(*displaySet->GetSeries());
}

} // namespace

void SortDisplaySetsByStudyDateTime(std::vector<DMDisplaySet*>& displaySets) {
    std::erase(displaySets, nullptr);
    std::ranges::stable_partition(displaySets, IsMain);
    std::vector<DMSortingElement> dated;
    std::vector<DMDisplaySet*> undated;
    for (auto* displaySet : displaySets) {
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
