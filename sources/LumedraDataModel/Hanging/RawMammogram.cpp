#include "LumedraDataModel/Hanging/RawMammogram.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>

namespace {

bool IsOfSameExposure(const DMImage& image, const DMImage& other) {
    const auto isEqual = [&](std::uint32_t tag) {
        return image.GetAttributeValue(tag) == other.GetAttributeValue(tag);
    };
    return GetMammographyView(image) == GetMammographyView(other) &&
           GetViewModifiers(image) == GetViewModifiers(other) && isEqual(tag::AcquisitionTime) &&
           isEqual(tag::NumberOfFrames);
}

} // namespace

bool IsRawOfShownMammogram(const DMImage& image) {
    const auto* const study = image.GetAncestor(level::Study);
    if (!study || !image.GetDataset() || image.IsSupportedForProcessing() || !IsMammogram(image) ||
        !GetMammographyView(image).IsStandard())
        return false;
    std::ptrdiff_t finished = 0, raw = 0; // a view may have been taken twice
    for (const auto& series : study->GetChildren())
        for (const auto& element : series->GetChildren())
            if (const auto* const other = dynamic_cast<const DMImage*>(element.get());
                other && other->GetDataset() && IsOfSameExposure(image, *other)) {
                finished += other->IsLoaded();
                raw += !other->IsSupportedForProcessing();
            }
    return finished >= raw;
}
