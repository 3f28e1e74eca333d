#pragma once

#include "StudyDataModel/Annotations/Joints/DMLongitudinalAxisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMMediaReferenceLineAnnotation.h"
#include "StudyDataModel/Annotations/Joints/TotalHipLandmarks.h"
#include "StudyDataModel/Annotations/Measurements/DMCompositeMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMPerpendicularLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"

// Both hips of a pelvis, measured to plan a prosthesis: how far the centre of rotation of each lies from the axis of
// the femur, from the medial line and above the horizontal line, and how long the femur is from there to a landmark.
class DMTotalHipMeasurementAnnotation : public DMCompositeMeasurementAnnotation {
public:
    struct Side {
        Side(std::span<const POINT, 2> circle, std::span<const POINT, 5> axisPoints, POINT landmark);

        DMCircleAnnotation centre;
        DMLongitudinalAxisAnnotation axis;
        DMLengthMeasurementAnnotation offset;          // from the axis of the femur to the centre
        DMLengthMeasurementAnnotation medialDistance;  // from the medial line to the centre
        DMLengthMeasurementAnnotation d1;              // from the horizontal line to the centre
        DMPerpendicularLengthMeasurementAnnotation d2; // along the femur, from the centre to the landmark
    };

    DMTotalHipMeasurementAnnotation(const TotalHipLandmarks& landmarks, const DMCalibrationInfo& calibration);
    DMTotalHipMeasurementAnnotation(const TotalHipPoints& points, const DMCalibrationInfo& calibration);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    const DMMediaReferenceLineAnnotation& GetReferenceLine() const { return referenceLine; }
    const Side& GetRightSide() const { return right; }
    const Side& GetLeftSide() const { return left; }
    std::string GetPatientOrientation() const; // that an image of these hips has to tell: "L\F"

    // In the unit of the calibration. The offsets have no value before the axes are fitted to the femurs, others while
    // lines have no length.
    std::optional<double> GetRightOffset() const { return GetOffset(right); }
    std::optional<double> GetLeftOffset() const { return GetOffset(left); }
    double GetRightDistanceToMedialLine() const { return right.medialDistance.GetLength(); }
    double GetLeftDistanceToMedialLine() const { return left.medialDistance.GetLength(); }
    std::optional<double> GetRightCentreHeight() const { return GetCentreHeight(right); }
    std::optional<double> GetLeftCentreHeight() const { return GetCentreHeight(left); }
    std::optional<double> GetRightLegLength() const { return GetLegLength(right); }
    std::optional<double> GetLeftLegLength() const { return GetLegLength(left); }
    // Of the left leg, compared with the right one.
    std::optional<double> GetCentreHeightDifference() const;
    std::optional<double> GetLegLengthDifference() const;
    std::optional<double> GetTotalDifference() const;

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool IsMovable() const override;
    std::string GetToolTipText() const override; // the name of the part that was hit
    void ApplyCalibration() override;

protected:
    void MeasureShapes() override;
    DMAnnotation* FindPart(POINT point, int tolerance, const TextPlaces& texts) const override;

private:
    struct Part {
        DMAnnotation* annotation;
        const char* name;
        bool isMovable = false;
    };
    const Part* GetNamedHitPart() const;
    void MeasureSide(Side& side);
    std::optional<DMVector2d> GetDownwards() const; // at right angles to the horizontal line, towards the femurs
    // Of a femur, with the length 1. As long as its axis is not fitted, it counts as upright.
    std::optional<DMVector2d> GetDirection(const Side& side) const;
    static std::optional<double> GetOffset(const Side& side);
    std::optional<double> GetCentreHeight(const Side& side) const;
    std::optional<double> GetLegLength(const Side& side) const;

    DMMediaReferenceLineAnnotation referenceLine; // the horizontal and the medial line
    Side right;
    Side left;
    const std::array<Part, 13> parts; // in the order in which the mouse finds them
};
