#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMCalibrationInfo.h"

// Base of annotations that show a measured value. A measurement consists of parts (lines, circles, its label) that the
// concrete class owns; what changes its look changes theirs.
class DMMeasurementAnnotation : public DMAnnotation {
public:
    using DMAnnotation::DMAnnotation;

    const DMCalibrationInfo& GetCalibration() const { return calibration; }
    void SetCalibration(const DMCalibrationInfo& value) { calibration = value; } // then call ApplyCalibration
    virtual void ApplyCalibration() {}                                           // works the value and label out anew
    std::string GetUnitText() const;                                             // "pix", "mm" or nothing

    COLORREF SetColor(COLORREF value) override;
    void SetSelectedColor(COLORREF value) override;
    void SetSelected(bool value) override;
    void SetLineThickness(double value) override;
    void SetTextOffset(POINT offset) override;
    void ResetTextOffset() override;

protected:
    void AddChild(DMAnnotation* part) { parts.push_back(part); }
    void RemoveChild(const DMAnnotation* part);

private:
    std::vector<DMAnnotation*> parts;
    DMCalibrationInfo calibration;
};
