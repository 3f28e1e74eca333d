#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"

// Base of measurements between several shapes, which the user moves, turns and reshapes one by one. What is measured
// follows them.
class DMCompositeMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    using DMMeasurementAnnotation::DMMeasurementAnnotation;

    bool HitTest(POINT point, int tolerance) const override { return FindPart(point, tolerance, {}) != nullptr; }
    // The part that is hit is the one to be moved.
    DMAnnotation* HitTestAnnotation(POINT point, int tolerance, const TextPlaces& texts) override;
    void Move(int dx, int dy) override;
    void SetTextOffset(POINT offset) override;
    void ResetTextOffset() override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    bool IsOnRotationHandle(POINT point, int tolerance) const override;
    void RotateWithHandle(POINT position) override;

protected:
    void AddShape(DMAnnotation* shape); // its adjustment points come after those of the others
    void FollowShapes();
    virtual void MeasureShapes() = 0; // places what lies between the shapes
    virtual DMAnnotation* FindPart(POINT point, int tolerance, const TextPlaces& texts) const;
    const DMAnnotation* GetHitPart() const { return hitPart; }
    void Recalculate() override;

private:
    std::vector<DMAnnotation*> shapes;
    DMAnnotation* hitPart = nullptr;
};
