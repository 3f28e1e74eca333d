#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"

namespace {

constexpr double headFraction = 0.05; // of the line

} // namespace

DMLengthMeasurementAnnotation::DMLengthMeasurementAnnotation(POINT first, POINT second, bool selectable)
    : DMMeasurementAnnotation(AnnotationType::LengthMeasurement, selectable),
      line(first, second, selectable),
      label("", first, true),
      firstHead(first, second, headFraction, selectable),
      secondHead(second, first, headFraction, selectable) {
    AddChild(&line);
    AddChild(&label);
    SetPoints(first, second);
}

std::unique_ptr<DMAnnotation> DMLengthMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [first, second] = record.ReadPoints<2>();
    return std::make_unique<DMLengthMeasurementAnnotation>(first, second, true);
}

void DMLengthMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'J', GetAdjustmentPoints(), coordinates);
}

void DMLengthMeasurementAnnotation::SetPoints(POINT first, POINT second) {
    SetAdjustmentPoints({first, second});
    DMLengthMeasurementAnnotation::Reshape();
}

void DMLengthMeasurementAnnotation::Reshape() {
    const POINT first = GetAdjustmentPoint(0);
    const POINT second = GetAdjustmentPoint(1);
    line.SetPoints(first, second);
    label.SetPosition(Midpoint(first, second));
    firstHead.SetPoints(first, second);
    secondHead.SetPoints(second, first);
    DMLengthMeasurementAnnotation::ApplyCalibration();
}

// The heads lie along the line and need no hit test of their own.
void DMLengthMeasurementAnnotation::Recalculate() {
    DMMeasurementAnnotation::Recalculate();
    CopyAttributesTo(firstHead);
    CopyAttributesTo(secondHead);
}

bool DMLengthMeasurementAnnotation::IsValid() const {
    const auto isInside = [](POINT point) { return point.x >= 0 && point.y >= 0; };
    return line.GetStart() != line.GetEnd() && isInside(line.GetStart()) && isInside(line.GetEnd());
}

double DMLengthMeasurementAnnotation::GetLength() const {
    return GetCalibration().Measure(line.GetStart(), line.GetEnd()).Length();
}

void DMLengthMeasurementAnnotation::SetLabelText(std::string text) {
    customLabel = std::move(text);
    ApplyCalibration();
}

void DMLengthMeasurementAnnotation::ApplyCalibration() {
    label.SetText(customLabel ? *customLabel : FormatLength(GetLength()));
}
