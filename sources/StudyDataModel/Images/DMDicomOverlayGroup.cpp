#include "StudyDataModel/Images/DMDicomOverlayGroup.h"

void DMDicomOverlayGroup::AddTag(std::uint32_t tag) {
    if (IndexOfTag(tag) < 0)
        tags.push_back(tag);
}

int DMDicomOverlayGroup::RemoveTag(std::uint32_t tag) {
    const int index = IndexOfTag(tag);
    if (index >= 0)
        tags.erase(tags.begin() + index);
    return index;
}

int DMDicomOverlayGroup::IndexOfTag(std::uint32_t tag) const {
    const auto found = std::ranges::find(tags, tag);
    return found == tags.end() ? -1 : static_cast<int>(found - tags.begin());
}
