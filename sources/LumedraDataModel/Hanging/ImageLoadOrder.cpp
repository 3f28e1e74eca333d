#include "LumedraDataModel/Hanging/ImageLoadOrder.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/CriteriaMatching.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Sorting/DMIndexSortingDicomTreeElement.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <unordered_map>
#include <unordered_set>

namespace {

using Elements = std::vector<DMDicomTreeElement*>;

// Elements in the order in which they were added first.
class UniqueElements {
public:
    void Add(DMDicomTreeElement* element) {
        if (known.insert(element).second)
            elements.push_back(element);
    }
    void Add(const Elements& others) {
        for (auto* element : others)
            Add(element);
    }
    const Elements& Get() const { return elements; }

private:
    Elements elements;
    std::unordered_set<const DMDicomTreeElement*> known;
};

std::uint32_t GetSortKey(const DMDicomTreeElement& image, std::uint32_t sortAttribute) {
    if (const auto value = image.GetAttributeValue(sortAttribute))
        return static_cast<std::uint32_t>(LeadingInteger(*value));
    // Archives name their files by number: "00042.DCM".
    return static_cast<std::uint32_t>(LeadingInteger(image.GetAttributeValue(tag::FileName).value_or("")));
}

void Sort(Elements& images, const DMImageSortingData& sorting) {
    std::vector<DMIndexSortingDicomTreeElement> sorted;
    for (auto* image : images)
        sorted.emplace_back(GetSortKey(*image, sorting.mSortAttribute), image);
    if (sorting.mSortDirection == DMImageSortingData::Ascending)
        std::ranges::stable_sort(sorted, std::less<>());
    else
        std::ranges::stable_sort(sorted, [](const auto& a, const auto& b) { return b < a; });
    std::ranges::transform(sorted, images.begin(), &DMIndexSortingDicomTreeElement::GetElement);
}

} // namespace

std::vector<DMDicomTreeElement*> GetImageLoadOrder(const DMWorkList& workList, const DMDisplaySetManager& displaySets) {
    Elements images = workList.GetSelectedImageElements();
    RemoveModalities(images, {"PR", "KO"});
    std::unordered_map<const DMDicomTreeElement*, Elements> imagesBySeries;
    for (auto* image : images)
        imagesBySeries[image->GetParent()].push_back(image);

    UniqueElements first;
    UniqueElements middle; // whose windows all slices have that are stored without one
    UniqueElements others;
    std::unordered_set<const DMDicomTreeElement*> shownSeries;
    const auto addSorted = [&](const DMHangingProtocolMonitorViewPort& viewPort) {
        for (const auto* displaySet : displaySets.GetDisplaySetsFor(viewPort)) {
            const auto found = imagesBySeries.find(displaySet->GetSeries());
            if (found == imagesBySeries.end()) // a query may have ended before it knew them
                continue;
            Elements shown = found->second;
            Sort(shown, viewPort.mViewPortPresentationState.GetImageSortingData());
            first.Add(shown.front());
            auto* const inMiddle = dynamic_cast<DMImage&>(*shown.front()).GetStackFromMiddle().front();
            if (std::ranges::find(shown, inMiddle) != shown.end())
                middle.Add(inMiddle);
            others.Add(shown);
            shownSeries.insert(displaySet->GetSeries());
        }
    };
    for (const auto& monitor : displaySets.GetHangingProtocol().GetMonitors())
        if (monitor.mbEnabled)
            for (const auto& viewPort : monitor.GetViewPorts())
                if (!viewPort.IsForLocalizer())
                    addSorted(viewPort);

    // Those that no viewport shows begin with their first image, too: the user may choose them at once.
    for (const auto* series : workList.GetSelectedSeries())
        if (const auto found = imagesBySeries.find(series);
            found != imagesBySeries.end() && !shownSeries.contains(series)) {
            Sort(found->second, DMImageSortingData());
            first.Add(found->second.front());
            others.Add(found->second.back());
        }

    first.Add(middle.Get());
    first.Add(others.Get());
    first.Add(images);
    return first.Get();
}
