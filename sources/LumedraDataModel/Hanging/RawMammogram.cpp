#include "LumedraDataModel/Hanging/RawMammogram.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>

namespace {

// Without fractions, which not all images of an exposure tell.
std::string GetSecond(const DMImage& image) {
    constexpr std::size_t digits = 6;
    return image.GetAttributeValue(tag::AcquisitionTime).value_or("").substr(0, digits);
}

int CountFrames(const DMImage& image) {
    return std::max(1, LeadingInteger(image.GetAttributeValue(tag::NumberOfFrames).value_or("")));
}

bool IsTomosynthesis(const DMImage& image) {
    return CountFrames(image) > 1;
}

bool IsOfSameExposure(const DMImage& image, const DMImage& other) {
    return GetMammographyView(image) == GetMammographyView(other) &&
           GetViewModifiers(image) == GetViewModifiers(other) && GetSecond(image) == GetSecond(other) &&
           IsTomosynthesis(image) == IsTomosynthesis(other);
}

} // namespace

bool IsRawOfShownMammogram(const DMImage& image) {
    const auto* const study = image.GetAncestor(level::Study);
    if (!study || !image.GetDataset() || image.IsSupportedForProcessing() || !IsMammogram(image))
        return false;
    if (const auto [side, view] = GetMammographyView(image); side.empty() || view.empty())
        return false;
    std::ptrdiff_t finished = 0, raw = 0; // a view may have been taken twice
    for (const auto& series : study->GetChildren())
        for (const auto& element : series->GetChildren())
            if (const auto* const other = dynamic_cast<const DMImage*>(element.get());
                other && other->GetDataset() && IsOfSameExposure(image, *other)) {
                finished += other->IsLoaded();
                // A tomosynthesis has fewer projections than slices, and may have both of them raw.
                raw += !other->IsSupportedForProcessing() && CountFrames(*other) == CountFrames(image);
            }
    return finished >= raw;
}
