#include "StudyDataModel/Images/UltrasoundRegions.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"
#include "LumedraInfrastructure/Values/Numbers.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>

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

// Of a pixel; null where the axis shows something else than these units.
std::optional<double> FindSize(const DMDataset& region, const Axis& axis, std::uint16_t wantedUnits) {
    std::uint16_t units = 0;
    double delta = 0;
    const bool isFound = region.FindUint16(axis.physicalUnits, units) == SUCCESS && units == wantedUnits &&
                         region.FindFloat64(axis.physicalDelta, delta) == SUCCESS && delta != 0;
    return isFound ? std::optional(std::abs(delta)) : std::nullopt;
}

struct Scale {
    DMCalibrationInfo lengths; // 0 for an axis that shows something else, such as time
    double speed = 0;          // which a pixel of a spectrum is high
};

Scale ReadScale(const DMDataset& region) {
    constexpr std::uint16_t centimetres = 3, centimetresPerSecond = 7;
    const auto findMillimetres = [&](const Axis& axis) { return 10 * FindSize(region, axis, centimetres).value_or(0); };
    return {{findMillimetres(xDirection), findMillimetres(yDirection)},
            FindSize(region, yDirection, centimetresPerSecond).value_or(0)};
}

// Of the region in front, such as a magnified part of the picture that lies over it. None where it cannot be told.
std::optional<Scale> FindScaleAt(POINT point, const DMDataset& image) {
    constexpr int behindOthers = 1;
    std::optional<Scale> inFront, behind;
    bool isAmbiguous = false;
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        if (!HasUnits(region) || !Contains(region, point))
            continue;
        const Scale scale = ReadScale(region);
        const bool isBehind = LeadingInteger(region.FindValue(tag::RegionFlags).value_or("")) & behindOthers;
        auto& found = isBehind ? behind : inFront;
        isAmbiguous |= found.value_or(scale).lengths != scale.lengths;
        found = scale;
    }
    return isAmbiguous ? std::nullopt : inFront ? inFront : behind;
}

// Whatever shows no lengths fits all.
bool Fit(double size, double other) {
    constexpr double tolerance = 0.01; // spacings are often rounded
    return size == 0 || other == 0 || std::abs(size / other - 1) <= tolerance;
}

} // namespace

bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image) {
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        const DMCalibrationInfo lengths = ReadScale(region).lengths;
        if (!Fit(lengths.spacingX, columnSpacing) || !Fit(lengths.spacingY, rowSpacing))
            return false;
    }
    return true;
}

std::optional<DMCalibrationInfo> FindCommonScale(const DMDataset& image) {
    DMCalibrationInfo common;
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, index, region) == SUCCESS;
         ++index) {
        const DMCalibrationInfo lengths = ReadScale(region).lengths;
        if (!FitsAllRegions(lengths.spacingY, lengths.spacingX, image))
            return std::nullopt;
        if (lengths.IsCalibrated() || common.spacingY == 0)
            common = lengths;
    }
    return common;
}

double FindRatioOfRegions(const DMDataset& image) {
    constexpr double greatest = 4; // beyond it one of the units is wrong, which must not distort the picture
    const DMCalibrationInfo scale = FindCommonScale(image).value_or(DMCalibrationInfo());
    const double ratio = scale.IsCalibrated() ? scale.spacingY / scale.spacingX : 1;
    return ratio <= greatest && ratio >= 1 / greatest ? ratio : 1;
}

std::optional<DMCalibrationInfo> FindScaleAt(const std::vector<POINT>& points, const DMDataset& image) {
    std::optional<DMCalibrationInfo> common;
    for (const POINT point : points) {
        const auto scale = FindScaleAt(point, image);
        if (!scale || common.value_or(scale->lengths) != scale->lengths)
            return std::nullopt;
        common = scale->lengths;
    }
    return common;
}

bool ReachPartWithoutLengths(const std::vector<POINT>& points, const DMDataset& image) {
    return std::ranges::any_of(points, [&](POINT point) {
        const auto scale = FindScaleAt(point, image);
        return scale && !scale->lengths.IsCalibrated();
    });
}

bool ReachSeveralSpeeds(const std::vector<POINT>& points, const DMDataset& image) {
    std::set<double> speeds;
    for (const POINT point : points)
        if (const auto scale = FindScaleAt(point, image); scale && scale->speed > 0)
            speeds.insert(scale->speed);
    return speeds.size() > 1;
}
