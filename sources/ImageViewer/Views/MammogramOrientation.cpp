#include "ImageViewer/Views/MammogramOrientation.h"

#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Images/DMFrameList.h"
#include "StudyDataModel/Images/DMImage.h"

#include <string>

namespace {

// Downwards are the feet, and in a picture from above the other breast. Oblique ones may lead more to a side than to
// the feet.
bool IsUpsideDown(const std::string& downwards, const MammographyView& shown) {
    const auto upright = shown.view.ends_with('O') ? downwards.find_first_of("FH") : downwards.npos;
    const char direction = downwards[upright == downwards.npos ? 0 : upright];
    return direction == 'H' || direction == shown.side.front();
}

} // namespace

BreastSide GetBreastSide(DMImage& image) {
    if (!image.IsMammoOrientationKnown() && image.IsLoaded()) {
        auto side = BreastSide::Unknown;
        try {
            side = DMPipelineMediator(*image.GetFrameList()->GetFirstFrame()).FindBreastSide();
        } catch (const DMException& exception) {
            LogException(LogLevel::Error, exception);
        }
        image.SetMammoOrientation(static_cast<int>(side));
    }
    return static_cast<BreastSide>(image.GetMammoOrientation());
}

DMImageTransformation GetUsualMammogramOrientation(const DMFrame& frame) {
    DMImage* const image = frame.GetImage();
    if (!image || !IsMammogram(*image))
        return {};
    const MammographyView shown = GetMammographyView(*image);
    const std::string directions = GetPatientOrientation(frame);
    const auto backslash = directions.find('\\');
    if (shown.side.empty() || backslash == directions.npos || directions.ends_with('\\'))
        return {};
    const char toTheRight = directions.front();
    if (toTheRight != 'A' && toTheRight != 'P')
        return {};
    const bool isMirrored = toTheRight != (shown.side == "R" ? 'P' : 'A');
    const bool isUpsideDown = IsUpsideDown(directions.substr(backslash + 1), shown);
    const DMImageTransformation usual(isUpsideDown ? 180 : 0, isMirrored != isUpsideDown);
    const auto wrongSide = toTheRight == 'A' ? BreastSide::Right : BreastSide::Left;
    return usual == DMImageTransformation() || GetBreastSide(*image) == wrongSide ? DMImageTransformation() : usual;
}
