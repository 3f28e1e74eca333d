#include "StudyDataModel/Annotations/DMScoutLineCalculator.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

bool IsShadow(const DMFrame& localizer) {
    const auto getValue = [&](std::uint32_t tag) {
        return localizer.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    const bool isTopogram =
        getValue(tag::Modality) == "CT" && getValue(tag::ImageType).find("LOCALIZER") != std::string::npos;
    return isTopogram || localizer.GetImage()->IsXRayShadow();
}

} // namespace

DMScoutLineCalculator::DMScoutLineCalculator(const DMFrame* localizerFrame)
    : localizer(ReadFrameGeometry(localizerFrame)), isShadow(IsShadow(*localizerFrame)) {}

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

std::array<DMVector3d, 4> DMScoutLineCalculator::FindCorners(const DMFrame* frame) {
    const FrameGeometry slice = ReadFrameGeometry(frame);
    const DMVector3d firstRow = slice.rowDirection * (slice.columns * slice.columnSpacing);
    const DMVector3d firstColumn = slice.columnDirection * (slice.rows * slice.rowSpacing);
    return {slice.position, slice.position + firstRow, slice.position + firstRow + firstColumn,
            slice.position + firstColumn};
}

DMVector3d DMScoutLineCalculator::FindMiddle(const DMFrame& slice) {
    const auto corners = FindCorners(&slice);
    return (corners[0] + corners[2]) * 0.5;
}

std::array<PointF, 4> DMScoutLineCalculator::ComputeScoutLine(const DMFrame* sliceFrame) const {
    const auto corners = FindCorners(sliceFrame);
    return {Project(corners[0]), Project(corners[1]), Project(corners[2]), Project(corners[3])};
}

std::array<PointF, 2> DMScoutLineCalculator::ComputeCut(const DMFrame* sliceFrame) const {
    const auto corners = FindCorners(sliceFrame);
    const DMVector3d normal = localizer.rowDirection.Cross(localizer.columnDirection);
    std::array<double, 4> heights; // above the localizer
    std::ranges::transform(corners, heights.begin(),
                           [&](const DMVector3d& corner) { return (corner - localizer.position).Dot(normal); });
    const auto [lowest, highest] = std::ranges::minmax(heights);
    const double height = isShadow ? (lowest + highest) / 2 : 0;

    using Line = std::array<PointF, 2>;
    const auto getLength = [](const Line& line) { return std::hypot(line[1].x - line[0].x, line[1].y - line[0].y); };
    std::vector<PointF> ends;
    Line nearestSide{};
    double least = std::numeric_limits<double>::max();
    for (std::size_t from = 0; from < corners.size(); ++from) {
        const std::size_t to = (from + 1) % corners.size();
        const double part = (height - heights[from]) / (heights[to] - heights[from]);
        if (part >= 0 && part <= 1) // never along a side that is parallel to the localizer
            ends.push_back(Project(corners[from] + (corners[to] - corners[from]) * part));
        if (const double distance = std::abs(heights[from]) + std::abs(heights[to]); distance < least) {
            least = distance;
            nearestSide = {Project(corners[from]), Project(corners[to])};
        }
    }
    Line cut = nearestSide;
    for (double length = 1; const PointF end : ends) // a corner that only touches it is no line
        if (const Line line{ends[0], end}; getLength(line) > length) {
            length = getLength(line);
            cut = line;
        }
    return cut;
}

PointF DMScoutLineCalculator::Project(const DMVector3d& point) const {
    const DMVector3d offset = point - localizer.position;
    return {static_cast<float>(offset.Dot(localizer.rowDirection) / localizer.columnSpacing),
            static_cast<float>(offset.Dot(localizer.columnDirection) / localizer.rowSpacing)};
}
