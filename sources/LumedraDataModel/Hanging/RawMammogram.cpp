#include "LumedraDataModel/Hanging/RawMammogram.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Images/DMImage.h"

#include <algorithm>

namespace {

bool IsTomosynthesis(const DMImage& image) {
    return LeadingInteger(image.GetAttributeValue(tag::NumberOfFrames).value_or("")) > 1;
}

} // namespace

bool IsRawOfShownMammogram(const DMImage& image) {
    const auto* const study = image.GetAncestor(level::Study);
    if (!study || !image.GetDataset() || image.IsSupportedForProcessing() || !IsMammogram(image))
        return false;
    const MammographyView shown = GetMammographyView(image);
    const auto isFinished = [&](const auto& element) {
        const auto* const other = dynamic_cast<const DMImage*>(element.get());
        return other && other->IsLoaded() && GetMammographyView(*other) == shown &&
               GetViewModifiers(*other) == GetViewModifiers(image) && IsTomosynthesis(*other) == IsTomosynthesis(image);
    };
    return !shown.side.empty() && !shown.view.empty() &&
           std::ranges::any_of(study->GetChildren(), [&](const auto& series) {
               return std::ranges::any_of(series->GetChildren(), isFinished);
           });
}
