#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"

DMHipMeasurementAnnotation::DMHipMeasurementAnnotation(const std::array<POINT, 4>& points)
    : DMMeasurementAnnotation(AnnotationType::HipMeasurement, true),
      firstLine(points[0], points[1], true),
      middleLine(points[1], points[2], true),
      lastLine(points[2], points[3], true),
      firstLabel("", points[1], true),
      secondLabel("", points[2], true) {
    AddChild(&firstLabel);
    AddChild(&secondLabel);
    AddChild(&firstLine);
    AddChild(&middleLine);
    AddChild(&lastLine);
    SetAdjustmentPoints({points.begin(), points.end()});
    DMHipMeasurementAnnotation::ApplyCalibration();
}

std::unique_ptr<DMAnnotation> DMHipMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    return std::make_unique<DMHipMeasurementAnnotation>(record.ReadPoints<4>());
}

void DMHipMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'W', GetAdjustmentPoints(), coordinates);
}

const DMLineAnnotation& DMHipMeasurementAnnotation::GetLine(int index) const {
    const DMLineAnnotation* const lines[] = {&firstLine, &middleLine, &lastLine};
    if (index < 0 || index >= std::ssize(lines))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid index.\n");
    return *lines[index];
}

void DMHipMeasurementAnnotation::Reshape() {
    const auto& points = GetAdjustmentPoints();
    firstLine.SetPoints(points[0], points[1]);
    middleLine.SetPoints(points[1], points[2]);
    lastLine.SetPoints(points[2], points[3]);
    firstLabel.SetPosition(points[1]);
    secondLabel.SetPosition(points[2]);
    ApplyCalibration();
}

double DMHipMeasurementAnnotation::GetBend(int index) const {
    const POINT bend = GetAdjustmentPoint(index);
    const DMVector2d before = GetCalibration().Measure(GetAdjustmentPoint(index - 1), bend);
    return before.AngleTo(GetCalibration().Measure(bend, GetAdjustmentPoint(index + 1)));
}

void DMHipMeasurementAnnotation::ApplyCalibration() {
    firstLabel.SetText(FormatNumber(GetFirstAngle(), 1) + "°");
    secondLabel.SetText(FormatNumber(GetSecondAngle(), 1) + "°");
}
