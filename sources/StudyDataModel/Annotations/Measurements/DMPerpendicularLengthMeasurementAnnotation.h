#pragma once

#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"

// The distance of a point from a reference line. It is part of other measurements and not stored by itself.
class DMPerpendicularLengthMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    DMPerpendicularLengthMeasurementAnnotation(POINT lineStart, POINT lineEnd, POINT point, bool selectable,
                                               const DMCalibrationInfo& calibration = {});

    // The point of the line that is nearest to the given one. Pixels that are not square bend right angles.
    static POINT FindFoot(POINT lineStart, POINT lineEnd, POINT point, const DMCalibrationInfo& calibration);

    void SetPoints(POINT lineStart, POINT lineEnd, POINT point);
    void SetLabelText(std::string text) { length.SetLabelText(std::move(text)); }
    const DMLineAnnotation& GetReferenceLine() const { return referenceLine; }
    const DMLengthMeasurementAnnotation& GetLengthMeasurement() const { return length; }

    void WriteRecord(std::string&, const RecordCoordinates&) const override {}
    void Move(int dx, int dy) override;
    // Moves the free end of the distance only, not its foot on the line.
    void PlaceAdjustmentPoint(int index, POINT position) override;
    void ApplyCalibration() override { length.SetCalibration(GetCalibration()); }

private:
    DMLineAnnotation referenceLine;
    DMLengthMeasurementAnnotation length; // from the point to its foot
};
