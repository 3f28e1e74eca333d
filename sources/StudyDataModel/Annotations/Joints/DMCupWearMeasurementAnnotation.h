#pragma once

#include "StudyDataModel/Annotations/Measurements/DMCompositeMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"

// How far the head of a hip prosthesis has worn its way into the cup: the distance of their centres, along the axis of
// the cup and across it. A metal-backed cup and its head are circles, and a line through the opening of the cup gives
// the axis. Of other cups the metal ring is seen as an ellipse, whose long axis it is. It is not stored.
class DMCupWearMeasurementAnnotation : public DMCompositeMeasurementAnnotation {
public:
    // Points on the outlines. Where they make no circle or ellipse, DMException is thrown.
    DMCupWearMeasurementAnnotation(const std::array<POINT, 3>& head, const std::array<POINT, 3>& cup,
                                   const DMCalibrationInfo& calibration);
    DMCupWearMeasurementAnnotation(const std::array<POINT, 6>& head, const std::array<POINT, 6>& ring,
                                   const DMCalibrationInfo& calibration);
    void SetCupOpeningLine(POINT first, POINT second);

    bool HasCupCircle() const { return cupCircle.has_value(); }
    bool HasCupEllipse() const { return cupEllipse.has_value(); }
    // Null when the cup is of the other form.
    const DMCircleAnnotation* GetHeadCircle() const { return headCircle ? &*headCircle : nullptr; }
    const DMCircleAnnotation* GetCupCircle() const { return cupCircle ? &*cupCircle : nullptr; }
    const DMEllipseAnnotation* GetHeadEllipse() const { return headEllipse ? &*headEllipse : nullptr; }
    const DMEllipseAnnotation* GetCupEllipse() const { return cupEllipse ? &*cupEllipse : nullptr; }
    const DMLineAnnotation* GetCupOpeningLine() const { return openingLine ? &*openingLine : nullptr; }
    const DMLengthMeasurementAnnotation& GetWearLine() const { return wearLine; }

    // In the unit of the calibration.
    double GetWearLength() const { return wearLine.GetLength(); }
    // From the centre of the cup to that of the head. x counts along the axis of the cup, to the right of the view.
    DMVector2d GetWearVector() const;
    double GetWearAngle() const; // of the wear vector with the axis, in radians
    // Where the opening line cuts the cup. From the first point to the second the arc is that of the cup.
    std::optional<std::pair<DMVector2d, DMVector2d>> GetCupOpeningPoints() const;

    void WriteRecord(std::string&, const RecordCoordinates&) const override {}
    void ApplyCalibration() override { wearLine.SetCalibration(GetCalibration()); }

    // How the view showed the image when the measurement was made.
    int viewAngle = 0; // in degrees
    bool viewMirrored = false;

protected:
    void MeasureShapes() override;

private:
    explicit DMCupWearMeasurementAnnotation(const DMCalibrationInfo& calibration);
    POINT GetHeadCentre() const { return headCircle ? headCircle->GetCentre() : headEllipse->GetCentre(); }
    POINT GetCupCentre() const { return cupCircle ? cupCircle->GetCentre() : cupEllipse->GetCentre(); }
    DMVector2d GetCupAxis() const;
    DMVector2d GetViewAxis() const; // the direction in the image that the view showed as its x axis

    std::optional<DMCircleAnnotation> headCircle, cupCircle;
    std::optional<DMEllipseAnnotation> headEllipse, cupEllipse;
    std::optional<DMLineAnnotation> openingLine;
    DMLengthMeasurementAnnotation wearLine;
};
