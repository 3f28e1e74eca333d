#include "StudyDataModel/Annotations/Measurements/DMPerpendicularLengthMeasurementAnnotation.h"

DMPerpendicularLengthMeasurementAnnotation::DMPerpendicularLengthMeasurementAnnotation(
    POINT lineStart, POINT lineEnd, POINT point, bool selectable, const DMCalibrationInfo& calibration)
    : DMMeasurementAnnotation(AnnotationType::PerpendicularLengthMeasurement, selectable),
      referenceLine(lineStart, lineEnd, selectable),
      length(point, point, selectable) {
    AddChild(&referenceLine);
    AddChild(&length);
    SetCalibration(calibration);
    SetPoints(lineStart, lineEnd, point);
}

POINT DMPerpendicularLengthMeasurementAnnotation::FindFoot(POINT lineStart, POINT lineEnd, POINT point,
                                                           const DMCalibrationInfo& calibration) {
    const DMVector2d along = calibration.Measure(lineStart, lineEnd);
    if (along.Length() == 0)
        return lineStart;
    const double fraction = along.Dot(calibration.Measure(lineStart, point)) / along.Dot(along);
    const DMVector2d start(lineStart);
    return (start + (DMVector2d(lineEnd) - start).Scaled(fraction)).Round();
}

void DMPerpendicularLengthMeasurementAnnotation::SetPoints(POINT lineStart, POINT lineEnd, POINT point) {
    referenceLine.SetPoints(lineStart, lineEnd);
    length.SetPoints(point, FindFoot(lineStart, lineEnd, point, GetCalibration()));
    SetAdjustmentPoints({point});
}

void DMPerpendicularLengthMeasurementAnnotation::Move(int dx, int dy) {
    referenceLine.Move(dx, dy);
    length.Move(dx, dy);
    DMMeasurementAnnotation::Move(dx, dy);
}

void DMPerpendicularLengthMeasurementAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    SetAdjustmentPoint(index, position);
    length.PlaceAdjustmentPoint(0, position);
}
