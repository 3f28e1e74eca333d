#include "LumedraDataModel/Hanging/SortDisplaySets.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/AuxiliarySeries.h"
#include "LumedraDataModel/Hanging/StandardMammograms.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Sorting/DMSortingElement.h"

namespace {

// Localizers, magnified mammograms and the like, which viewports leave out first
void PutMainImagesFirst(std::vector<DMDisplaySet*>& displaySets) {
    const StandardMammograms mammograms(displaySets);
    const auto isMain = [&](const DMDisplaySet* displaySet) {
        if (IsMammogram(*displaySet->GetSeries()))
            return std::ranges::any_of(displaySet->GetFrameList(), [&](const auto& frame) {
                const auto place = mammograms.FindPlace(*frame->GetImage());
                return place && place->IsStandard();
            });
        return !IsAuxiliary(*displaySet->GetSeries());
    };
    std::ranges::stable_partition(displaySets, isMain);
}

} // namespace

void SortDisplaySetsByStudyDateTime(std::vector<DMDisplaySet*>& displaySets) {
    std::erase(displaySets, nullptr);
    PutMainImagesFirst(displaySets);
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
