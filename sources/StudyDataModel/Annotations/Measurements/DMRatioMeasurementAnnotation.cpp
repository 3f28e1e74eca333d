#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"

#include "LumedraInfrastructure/Values/Numbers.h"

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
    const double first = GetCalibration().Measure(points[0], points[1]).Length(),
                 second = GetCalibration().Measure(points[2], points[3]).Length();
    const std::string ratio = GetCalibration().isMixed ? "?" : FormatNumber(first / second, 2);
    label.SetText(second == 0 ? "1 : 0" : ratio + " : 1");
}
