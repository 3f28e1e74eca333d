#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMFrame.h"

DMScoutLineCalculator::FrameGeometry DMScoutLineCalculator::ReadFrameGeometry(const DMFrame* frame) {
    if (!frame || !frame->IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    std::string position, orientation;
    frame->GetInstanceProperty(tag::ImagePositionPatient, position, "");
    frame->GetInstanceProperty(tag::ImageOrientationPatient, orientation, "");
    std::uint16_t rows = 0, columns = 0;
    frame->GetInstanceProperty(tag::Rows, rows, 0);
    frame->GetInstanceProperty(tag::Columns, columns, 0);
    FrameGeometry geometry{.position = DMVector3d(position),
                           .rowDirection = DMVector3d(orientation),
                           .columnDirection = DMVector3d(orientation, 3),
                           .rows = rows,
                           .columns = columns};
    frame->GetImage()->GetPixelSpacing(geometry.rowSpacing, geometry.columnSpacing, frame->GetFrameNumber());
    return geometry;
}

std::array<PointF, 4> DMScoutLineCalculator::ComputeScoutLine(const DMFrame* sliceFrame) const {
    const FrameGeometry slice = ReadFrameGeometry(sliceFrame);
    const DMVector3d firstRow = slice.rowDirection * (slice.columns * slice.columnSpacing);
    const DMVector3d firstColumn = slice.columnDirection * (slice.rows * slice.rowSpacing);
    return {Project(slice.position), Project(slice.position + firstRow),
            Project(slice.position + firstRow + firstColumn), Project(slice.position + firstColumn)};
}

PointF DMScoutLineCalculator::Project(const DMVector3d& point) const {
    const DMVector3d offset = point - localizer.position;
    return {static_cast<float>(offset.Dot(localizer.rowDirection) / localizer.columnSpacing),
            static_cast<float>(offset.Dot(localizer.columnDirection) / localizer.rowSpacing)};
}
