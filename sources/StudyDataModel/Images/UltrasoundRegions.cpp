#include "StudyDataModel/Images/UltrasoundRegions.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"
#include "LumedraInfrastructure/Values/Numbers.h"

#include <algorithm>
#include <cmath>

namespace {

struct Region {
    RECT place; // with its last row and column
    bool hasUnits;
    DMCalibrationInfo scale;
};

int GetNumber(const DMDataset& region, std::uint32_t tag) {
    return LeadingInteger(region.FindValue(tag).value_or(""));
}

// In millimetres; 0 where the axis shows something else, such as time
double ReadLength(const DMDataset& region, std::uint32_t unitsTag, std::uint32_t deltaTag) {
    constexpr int centimetres = 3;
    double delta = 0;
    region.FindFloat64(deltaTag, delta);
    return GetNumber(region, unitsTag) == centimetres ? 10 * std::abs(delta) : 0;
}

std::vector<Region> ReadRegions(const DMDataset& image) {
    std::vector<Region> regions;
    DMDataset region;
    while (image.GetSequenceItem(tag::SequenceOfUltrasoundRegions, regions.size(), region) == DMBasicErrorCode::SUCCESS)
        regions.push_back({{GetNumber(region, tag::RegionLocationMinX0), GetNumber(region, tag::RegionLocationMinY0),
                            GetNumber(region, tag::RegionLocationMaxX1), GetNumber(region, tag::RegionLocationMaxY1)},
                           GetNumber(region, tag::PhysicalUnitsXDirection) != 0,
                           {ReadLength(region, tag::PhysicalUnitsXDirection, tag::PhysicalDeltaX),
                            ReadLength(region, tag::PhysicalUnitsYDirection, tag::PhysicalDeltaY)}});
    return regions;
}

bool IsIn(const RECT& place, POINT point) {
    return point.x >= place.left && point.x <= place.right && point.y >= place.top && point.y <= place.bottom;
}

bool Fit(double size, double other) {
    constexpr double tolerance = 0.01; // spacings are often rounded
    return size == 0 || other == 0 || std::abs(size / other - 1) <= tolerance;
}

} // namespace

std::optional<DMCalibrationInfo> FindCommonScale(const DMDataset& image, const DMCalibrationInfo& ofWhole) {
    DMCalibrationInfo common = ofWhole;
    for (const auto& [place, hasUnits, scale] : ReadRegions(image)) {
        if (!Fit(scale.spacingX, common.spacingX) || !Fit(scale.spacingY, common.spacingY))
            return std::nullopt;
        if (scale.IsCalibrated() || common.spacingY == 0)
            common = scale;
    }
    return common;
}

double FindRatioOfRegions(const DMDataset& image) {
    constexpr double greatest = 4; // beyond it one of the units is wrong, which must not distort the picture
    const DMCalibrationInfo scale = FindCommonScale(image).value_or(DMCalibrationInfo());
    const double ratio = scale.IsCalibrated() ? scale.spacingY / scale.spacingX : 1;
    return ratio <= greatest && ratio >= 1 / greatest ? ratio : 1;
}

bool ReachTimeOrSpeed(const std::vector<POINT>& pixels, const DMDataset& image) {
    return std::ranges::any_of(ReadRegions(image), [&](const Region& region) {
        return region.hasUnits && !region.scale.IsCalibrated() &&
               std::ranges::any_of(pixels, [&](POINT pixel) { return IsIn(region.place, pixel); });
    });
}
