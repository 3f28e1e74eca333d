#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"

#include "LumedraInfrastructure/Values/Numbers.h"

DMAngleMeasurementAnnotation::DMAngleMeasurementAnnotation(const std::array<POINT, 4>& points, bool selectable)
    : DMMeasurementAnnotation(AnnotationType::AngleMeasurement, selectable),
      separateLines(points[1] != points[2]),
      firstLine(points[0], points[1], selectable),
      secondLine(points[2], points[3], selectable),
      span(points[1], points[2], selectable),
      label("", points[1], selectable) {
    AddChild(&firstLine);
    AddChild(&secondLine);
    AddChild(&label);
    SetAdjustmentPoints({points.begin(), points.end()});
    DMAngleMeasurementAnnotation::Reshape();
}

std::unique_ptr<DMAnnotation> DMAngleMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    return std::make_unique<DMAngleMeasurementAnnotation>(record.ReadPoints<4>(), true);
}

void DMAngleMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    std::vector<POINT> points = GetAdjustmentPoints();
    // Read in this order, separate lines that the user has dragged together would have a vertex.
    if (separateLines && points[1] == points[2])
        std::swap(points[2], points[3]);
    AnnotationRecord::Append(records, 'V', points, coordinates);
}

void DMAngleMeasurementAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    const bool isVertex = !separateLines && (index == 1 || index == 2);
    if (isVertex)
        SetAdjustmentPoint(3 - index, position);
    DMMeasurementAnnotation::PlaceAdjustmentPoint(index, position);
}

void DMAngleMeasurementAnnotation::Recalculate() {
    DMMeasurementAnnotation::Recalculate();
    CopyAttributesTo(span); // so that it is dragged along
}

void DMAngleMeasurementAnnotation::Reshape() {
    const auto& points = GetAdjustmentPoints();
    firstLine.SetPoints(points[0], points[1]);
    secondLine.SetPoints(points[2], points[3]);
    const POINT first = Midpoint(points[0], points[1]), second = Midpoint(points[2], points[3]);
    const POINT upper = first.y <= second.y ? first : second, middle = Midpoint(first, second);
    const POINT quarter = Midpoint(upper, middle);
    span.SetPoints(Midpoint(upper, quarter), Midpoint(quarter, middle));
    label.SetPosition(separateLines ? quarter : points[1]);
    ApplyCalibration();
}

bool DMAngleMeasurementAnnotation::IsAround(const DMAngleMeasurementAnnotation& other) const {
    constexpr double tolerance = 0.1; // an end plate that both have in common is drawn twice
    const auto getMiddle = [](const DMLineAnnotation& line) {
        return DMVector2d(line.GetStart()).Midpoint(DMVector2d(line.GetEnd()));
    };
    const DMVector2d start = getMiddle(firstLine), way = getMiddle(secondLine) - start;
    const double width = std::max(firstLine.GetLength(), secondLine.GetLength());
    const auto isBetween = [&](const DMLineAnnotation& line) {
        const DMVector2d position = getMiddle(line) - start;
        const double part = position.Dot(way) / way.Dot(way);
        return part > -tolerance && part < 1 + tolerance && (position - way.Scaled(part)).Length() < width;
    };
    return isBetween(other.firstLine) && isBetween(other.secondLine);
}

double DMAngleMeasurementAnnotation::GetAngle() const {
    const auto& points = GetAdjustmentPoints();
    const double angle =
        GetCalibration().Measure(points[1], points[0]).AngleTo(GetCalibration().Measure(points[2], points[3]));
    return separateLines && angle > 90 ? 180 - angle : angle;
}

void DMAngleMeasurementAnnotation::ApplyCalibration() {
    label.SetText(FormatNumber(GetAngle(), 1) + "°");
}
