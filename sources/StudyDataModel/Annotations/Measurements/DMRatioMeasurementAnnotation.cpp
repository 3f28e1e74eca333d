#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"

#include "LumedraInfrastructure/Values/Numbers.h"

#include <cmath>

namespace {

// A line that crosses time means either its height or how long it lasts.
DMVector2d AlongMainAxis(DMVector2d line) {
    return std::abs(line.y) >= std::abs(line.x) ? DMVector2d(0, line.y) : DMVector2d(line.x, 0);
}

} // namespace

DMRatioMeasurementAnnotation::DMRatioMeasurementAnnotation(const std::array<POINT, 4>& points, bool selectable)
    : DMMeasurementAnnotation(AnnotationType::RatioMeasurement, selectable),
      firstLine(points[0], points[1], selectable),
      secondLine(points[2], points[3], selectable),
      label("", points[2], selectable) {
    AddChild(&firstLine);
    AddChild(&secondLine);
    AddChild(&label);
    const bool isSecondLonger = secondLine.GetLength() > firstLine.GetLength();
    SetPoints(isSecondLonger ? std::array{points[2], points[3], points[0], points[1]} : points);
}

// The lines keep their order, so that the ratio stays the one that the user saw.
std::unique_ptr<DMAnnotation> DMRatioMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto points = record.ReadPoints<4>();
    auto ratio = std::make_unique<DMRatioMeasurementAnnotation>(points, true);
    ratio->SetPoints(points);
    return ratio;
}

void DMRatioMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'O', GetAdjustmentPoints(), coordinates);
}

void DMRatioMeasurementAnnotation::SetPoints(const std::array<POINT, 4>& points) {
    SetAdjustmentPoints({points.begin(), points.end()});
    DMRatioMeasurementAnnotation::Reshape();
}

void DMRatioMeasurementAnnotation::Reshape() {
    const auto& points = GetAdjustmentPoints();
    firstLine.SetPoints(points[0], points[1]);
    secondLine.SetPoints(points[2], points[3]);
    label.SetPosition(Midpoint(points[2], points[3]));
    DMRatioMeasurementAnnotation::ApplyCalibration();
}

void DMRatioMeasurementAnnotation::ApplyCalibration() {
    const auto& points = GetAdjustmentPoints();
    DMVector2d first = GetCalibration().Measure(points[0], points[1]);
    DMVector2d second = GetCalibration().Measure(points[2], points[3]);
    bool isComparable = !GetCalibration().isMixed;
    if (GetCalibration().overTime) {
        first = AlongMainAxis(first);
        second = AlongMainAxis(second);
        isComparable &= first.Dot(second) != 0;
    }
    const std::string ratio = isComparable ? FormatNumber(first.Length() / second.Length(), 2) : "?";
    label.SetText(second.Length() == 0 ? "1 : 0" : ratio + " : 1");
}
