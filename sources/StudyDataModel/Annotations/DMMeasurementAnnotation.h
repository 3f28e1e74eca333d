#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMCalibrationInfo.h"

// Base of annotations that show a measured value. A measurement consists of parts (lines, circles, its label) that the
// concrete class owns and that always look like it.
class DMMeasurementAnnotation : public DMAnnotation {
public:
    using DMAnnotation::DMAnnotation;

    const DMCalibrationInfo& GetCalibration() const { return calibration; }
    void SetCalibration(const DMCalibrationInfo& value) { calibration = value; } // then call ApplyCalibration
    virtual void ApplyCalibration() {}                                           // works the value and label out anew
    std::string GetUnitText() const;                                             // "pix", "mm" or nothing

protected:
    void AddChild(DMAnnotation* part) { parts.push_back(part); }
    void RemoveChild(const DMAnnotation* part);
    void Recalculate() override;

private:
    std::vector<DMAnnotation*> parts;
    DMCalibrationInfo calibration;
};
