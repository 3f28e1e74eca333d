#include "ImageViewer/Views/MammogramOrientation.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"

#include <string>

DMImageTransformation GetUsualMammogramOrientation(const DMFrame& frame) {
    if (!frame.GetImage() || !IsMammogram(*frame.GetImage()))
        return {};
    const MammographyView view = GetMammographyView(*frame.GetImage());
    const std::string directions = frame.GetAttributeValue(tag::PatientOrientation).value_or("");
    const auto backslash = directions.find('\\');
    if (!view.IsStandard() || backslash == directions.npos)
        return {};
    const char toTheRight = directions.front();
    const std::string downwards = directions.substr(backslash + 1);
    if (toTheRight != 'A' && toTheRight != 'P')
        return {};
    const bool isMirrored = toTheRight != (view.side == "R" ? 'P' : 'A');
    // Downwards are the feet, and in a picture from above the other breast.
    const bool isUpsideDown = downwards.starts_with(view.view == "CC" ? view.side : "H");
    return {isUpsideDown ? 180 : 0, isMirrored != isUpsideDown};
}
