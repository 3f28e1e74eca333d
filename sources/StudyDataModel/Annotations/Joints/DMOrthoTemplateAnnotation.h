#pragma once

#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateData.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPolygonAnnotation.h"
#include "StudyDataModel/Images/DMTransformation.h"

class DMOrthoProsthesisAnnotation;

// The outline of one component of a prosthesis as it lies on an image, at its true size. The user moves it and turns
// it.
//
// With another size or calibration, its point of rotation stays where the user has put it on the joint, or its centre
// when it has none.
class DMOrthoTemplateAnnotation : public DMMeasurementAnnotation {
public:
    DMOrthoTemplateAnnotation(DMOrthoProsthesisAnnotation& owner, DMOrthoTemplateData templateData, bool mirrored);

    DMOrthoProsthesisAnnotation& GetProsthesis() const { return prosthesis; }
    const DMOrthoTemplateData& GetTemplateData() const { return data; }
    void SetTemplateData(DMOrthoTemplateData templateData);
    void Calibrate(const DMCalibrationInfo& calibration);
    const std::vector<std::unique_ptr<DMPolygonAnnotation>>& GetPolygons() const { return polygons; }

    POINT GetPosition() const; // of the template's origin
    float GetAngle() const { return turn.GetAngle(); }
    void SetPlacement(POINT place, float angle); // in degrees, 0 <= angle < 360; any other throws
    void CentreAt(POINT point);
    std::string GetPatientOrientation() const; // that an image has to tell where it fits; empty when seen from the side
    void StandUprightIn(const DMTransformation& picture);

    // Without a length unit the size is not known: the template is neither shown nor hit.
    bool IsCalibratedInLength() const;

    // The user drags the template round its centre with the mouse, from the anchor to the current point.
    void BeginRotation();
    void Rotate(POINT anchor, POINT current);
    void EndRotation();

    void WriteRecord(std::string& text, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    std::function<void()> KeepShape() override;
    RECT GetBoundingRect() const override;
    void SetTextOffset(POINT offset) override;
    void ResetTextOffset() override;
    void ApplyCalibration() override;

private:
    void BuildPolygons();
    void RebuildPolygonPoints();
    void UpdateCentre();
    PointF GetPlace(bool ofJoint) const; // else of the centre
    void MoveFrom(PointF from, PointF to);
    PointF TemplateToImage(POINT point) const;
    std::vector<POINT> TemplateToImage(const DMOrthoPolygonData& polygon) const;

    DMOrthoProsthesisAnnotation& prosthesis;
    DMOrthoTemplateData data;
    std::vector<std::unique_ptr<DMPolygonAnnotation>> polygons; // one for each of the template's
    DMTransformation turn;                                      // angle and mirror, about the template's origin
    PointF position;
    POINT centre; // of the outline when it was placed
    // When the user began to turn it.
    float startAngle = 0;
    DMVector2d startOffset; // from the centre, in millimetres: the image may be calibrated anew meanwhile
};
