#include "StudyDataModel/Images/UltrasoundRegions.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"

#include <cmath>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

constexpr std::uint32_t sequenceOfUltrasoundRegions = 0x00186011;

struct Axis {
    std::uint32_t physicalUnits;
    std::uint32_t physicalDelta; // from pixel to pixel
};
constexpr Axis xDirection{0x00186024, 0x0018602C}, yDirection{0x00186026, 0x0018602E};

bool Fits(double millimetres, const DMDataset& region, const Axis& axis) {
    constexpr std::uint16_t centimetres = 3;
    constexpr double tolerance = 0.01; // spacings are often rounded
    std::uint16_t units = 0;
    double delta = 0;
    const bool hasLength = region.FindUint16(axis.physicalUnits, units) == SUCCESS && units == centimetres &&
                           region.FindFloat64(axis.physicalDelta, delta) == SUCCESS && delta != 0;
    return !hasLength || std::abs(std::abs(delta) * 10 / millimetres - 1) <= tolerance;
}

} // namespace

bool FitsAllRegions(double rowSpacing, double columnSpacing, const DMDataset& image) {
    DMDataset region;
    for (std::size_t index = 0; image.GetSequenceItem(sequenceOfUltrasoundRegions, index, region) == SUCCESS; ++index)
        if (!Fits(columnSpacing, region, xDirection) || !Fits(rowSpacing, region, yDirection))
            return false;
    return true;
}
