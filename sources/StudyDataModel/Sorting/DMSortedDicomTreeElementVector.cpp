#include "StudyDataModel/Sorting/DMSortedDicomTreeElementVector.h"

#include "StudyDataModel/Sorting/DMTagSortingDicomTreeElement.h"

#include <algorithm>
#include <functional>

std::vector<DMDicomTreeElement*> DMSortedDicomTreeElementVector::Sort(std::uint32_t tag,
                                                                      const std::vector<DMDicomTreeElement*>& elements,
                                                                      bool ascending) {
    std::vector<DMTagSortingDicomTreeElement> items;
    items.reserve(elements.size());
    for (auto* element : elements)
        items.emplace_back(tag, element);
    std::ranges::stable_sort(items, [=](const auto& a, const auto& b) { return ascending ? a < b : b < a; });

    std::vector<DMDicomTreeElement*> sorted;
    std::ranges::transform(items, std::back_inserter(sorted), &DMTagSortingDicomTreeElement::GetElement);
    return sorted;
}
