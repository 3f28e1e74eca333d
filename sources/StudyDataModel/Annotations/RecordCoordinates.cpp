#include "StudyDataModel/Annotations/RecordCoordinates.h"

#include "LumedraInfrastructure/Values/Conversions.h"

#include <cmath>

namespace {

// Enough for any image, and as short as people would write it
double RoundToThousandths(float number) {
    return std::round(1000.0 * static_cast<double>(number)) / 1000;
}

} // namespace

bool RecordCoordinates::IsInPixels(char letter) const {
    return areAllInPixels || std::string_view("ACLRT").find(letter) != std::string_view::npos;
}

POINT RecordCoordinates::ToOverlay(char letter, const Place& place) const {
    if (!IsInPixels(letter))
        return {static_cast<LONG>(place.x), static_cast<LONG>(place.y)};
    return PointFToPoint(stretch.ImageToDisplay({static_cast<float>(place.x), static_cast<float>(place.y)}));
}

RecordCoordinates::Place RecordCoordinates::ToRecord(char letter, POINT point) const {
    const POINT pixel = IsInPixels(letter) ? stretch.DisplayToImagePoint(point) : point;
    const Place whole{static_cast<double>(pixel.x), static_cast<double>(pixel.y)};
    if (ToOverlay(letter, whole) == point)
        return whole;
    const PointF exact = stretch.DisplayToImage(PointToPointF(point));
    return {RoundToThousandths(exact.x), RoundToThousandths(exact.y)};
}
