#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// Three lines in a row, of which the middle one runs on over the image, and how much they bend where they meet.
class DMHipMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    explicit DMHipMeasurementAnnotation(const std::array<POINT, 4>& points);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return firstLabel.IsValid() && secondLabel.IsValid(); }
    // In degrees: 0 where the lines run straight on.
    double GetFirstAngle() const { return GetBend(1); }
    double GetSecondAngle() const { return GetBend(2); }
    const DMLineAnnotation& GetLine(int index) const; // 0 to 2; any other throws
    const DMTextAnnotation& GetFirstLabel() const { return firstLabel; }
    const DMTextAnnotation& GetSecondLabel() const { return secondLabel; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void ApplyCalibration() override;

protected:
    void Reshape() override;

private:
    double GetBend(int index) const;

    DMLineAnnotation firstLine;
    DMExtendedLineAnnotation middleLine;
    DMLineAnnotation lastLine;
    DMTextAnnotation firstLabel;
    DMTextAnnotation secondLabel;
};
