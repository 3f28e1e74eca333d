#include "PixelPipeline/OverlaysAndShutters/DMCircularShutter.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Values/Numbers.h"

void DMCircularShutter::Read(const DMDataset& dataset) {
    constexpr int hiddenRim = 3; // the edge of the circle is not sharp
    radius = std::max(dataset.GetUint16(tag::RadiusOfCircularShutter) - hiddenRim, 0);

    std::string centre;
    dataset.FindString(tag::CenterOfCircularShutter, centre);
    const auto row = GetValueComponent(centre, 0), column = GetValueComponent(centre, 1);
    if (!row || !column)
        ThrowDMException(DMDicomErrorCode::NO_VALUE, "DMCircularShutter::Initialize", tag::CenterOfCircularShutter);
    centreRow = LeadingInteger(*row);
    centreColumn = LeadingInteger(*column);
}

bool DMCircularShutter::IsInside(int column, int row) const {
    const std::int64_t x = column - centreColumn, y = row - centreRow;
    return radius == 0 || x * x + y * y < std::int64_t{radius} * radius;
}
