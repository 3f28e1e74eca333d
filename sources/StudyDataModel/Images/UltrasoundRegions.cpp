#include "StudyDataModel/Images/UltrasoundRegions.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"
#include "LumedraInfrastructure/Values/Numbers.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

struct Axis {
    std::uint32_t physicalUnits;
    std::uint32_t physicalDelta;
};
constexpr Axis xDirection{tag::PhysicalUnitsXDirection, tag::PhysicalDeltaX};
constexpr Axis yDirection{tag::PhysicalUnitsYDirection, tag::PhysicalDeltaY};

bool HasUnits(const DMDataset& region) {
    return LeadingInteger(region.FindValue(tag::PhysicalUnitsXDirection).value_or("")) != 0;
}

bool Contains(const DMDataset& region, POINT point) {
    const auto get = [&](std::uint32_t tag) { return LeadingInteger(region.FindValue(tag).value_or("")); };
    return point.x >= get(tag::RegionLocationMinX0) && point.x <= get(tag::RegionLocationMaxX1) &&
           point.y >= get(tag::RegionLocationMinY0) && point.y <= get(tag::RegionLocationMaxY1);
}

// In millimetres; null where the axis shows something else, such as time.
std::optional<double> FindPixelSize(const DMDataset& region, const Axis& axis) {
    constexpr std::uint16_t centimetres = 3;
    std::uint16_t units = 0;
    double delta = 0;
    const bool hasLength = region.FindUint16(axis.physicalUnits, units) == SUCCESS && units == centimetres &&
                           region.FindFloat64(axis.physicalDelta, delta) == SUCCESS && delta != 0;
    return hasLength ? std::optional(std::abs(delta) * 10) : std::nullopt;
}

bool Fits(double millimetres, const DMDataset& region, const Axis& axis) {
    constexpr double tolerance = 0.01; // spacings are often rounded
    return std::abs(FindPixelSize(region, axis).value_or(millimetres) / millimetres - 1) <= tolerance;
}

// Of the region in front, such as a magnified part of the picture that lies over it. None where it cannot be told.
std::optional<DMCalibrationInfo> FindScaleAt(POINT point, const DMDataset& image) {
    constexpr int behindOthers = 1;
    std::optional<DMCalibrationInfo> inFront, behind;
    bool isAmbiguous = false;
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        if (!HasUnits(region) || !Contains(region, point))
            continue;
        const DMCalibrationInfo scale(FindPixelSize(region, xDirection).value_or(0),
                                      FindPixelSize(region, yDirection).value_or(0));
        const bool isBehind = LeadingInteger(region.FindValue(tag::RegionFlags).value_or("")) & behindOthers;
        auto& found = isBehind ? behind : inFront;
        isAmbiguous |= found.value_or(scale) != scale;
        found = scale;
    }
    return isAmbiguous ? std::nullopt : inFront ? inFront : behind;
}

} // namespace

bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image) {
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index)
        if (!Fits(columnSpacing, region, xDirection) || !Fits(rowSpacing, region, yDirection))
            return false;
    return true;
}

bool HasSeveralScales(const DMDataset& image) {
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        const auto width = FindPixelSize(region, xDirection), height = FindPixelSize(region, yDirection);
        if (width && height && !FitsAllRegions(*height, *width, image))
            return true;
    }
    return false;
}

std::optional<DMCalibrationInfo> FindCommonScale(const DMDataset& image) {
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        const auto width = FindPixelSize(region, xDirection), height = FindPixelSize(region, yDirection);
        if (width && height)
            return FitsAllRegions(*height, *width, image) ? std::optional(DMCalibrationInfo(*width, *height))
                                                          : std::nullopt;
    }
    return std::nullopt;
}

double FindRatioOfRegions(const DMDataset& image) {
    constexpr double greatest = 4; // beyond it one of the units is wrong, which must not distort the picture
    const auto scale = FindCommonScale(image);
    const double ratio = scale ? scale->spacingY / scale->spacingX : 1;
    return ratio <= greatest && ratio >= 1 / greatest ? ratio : 1;
}

std::optional<DMCalibrationInfo> FindScaleAt(const std::vector<POINT>& points, const DMDataset& image) {
    std::optional<DMCalibrationInfo> common;
    for (const POINT point : points) {
        const auto scale = FindScaleAt(point, image);
        if (!scale || common.value_or(*scale) != *scale)
            return std::nullopt;
        common = scale;
    }
    return common;
}

bool ReachPartWithoutLengths(const std::vector<POINT>& points, const DMDataset& image) {
    return std::ranges::any_of(points, [&](POINT point) {
        const auto scale = FindScaleAt(point, image);
        return scale && !scale->IsCalibrated();
    });
}
