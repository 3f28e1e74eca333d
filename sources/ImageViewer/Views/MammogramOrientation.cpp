#include "ImageViewer/Views/MammogramOrientation.h"

#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"

#include <string>

DMImageTransformation GetUsualMammogramOrientation(const DMFrame& frame) {
    if (!frame.GetImage() || !IsMammogram(*frame.GetImage()))
        return {};
    const std::string side = GetSide(*frame.GetImage()), directions = GetPatientOrientation(frame);
    const auto backslash = directions.find('\\');
    if (side.empty() || backslash == directions.npos)
        return {};
    const char toTheRight = directions.front();
    const std::string downwards = directions.substr(backslash + 1);
    if (toTheRight != 'A' && toTheRight != 'P')
        return {};
    const bool isMirrored = toTheRight != (side == "R" ? 'P' : 'A');
    // Downwards are the feet, and in a picture from above the other breast.
    const bool isUpsideDown = downwards.starts_with('H') || downwards.starts_with(side);
    return {isUpsideDown ? 180 : 0, isMirrored != isUpsideDown};
}
