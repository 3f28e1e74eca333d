#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

// Base of annotations that show a measured value. A measurement consists of parts (lines, circles, its label) that the
// concrete class owns and that always look like it.
class DMMeasurementAnnotation : public DMAnnotation {
public:
    using DMAnnotation::DMAnnotation;

    const DMCalibrationInfo& GetCalibration() const { return calibration; }
    void SetCalibration(const DMCalibrationInfo& value);
    virtual void ApplyCalibration() {} // works the value and label out anew
    std::string GetUnitText() const;   // "pix", "mm" or nothing

    bool HitTest(POINT point, int tolerance) const override; // of any part
    bool HitTestTexts(POINT point, int tolerance, const TextPlaces& texts) const override;
    RECT GetBoundingRect() const override; // around all parts

protected:
    void AddChild(DMAnnotation* part) { parts.push_back(part); }
    void RemoveChild(const DMAnnotation* part);
    const std::vector<DMAnnotation*>& GetChildren() const { return parts; }
    void Recalculate() override;

    std::string FormatLength(double length) const; // "12.5 mm", "12.5 pix", "12.5"
    std::string FormatArea(double area) const;     // "12.5 mm2", "12.5 pix2", "Area: 12.5"

private:
    std::vector<DMAnnotation*> parts;
    DMCalibrationInfo calibration;
};
