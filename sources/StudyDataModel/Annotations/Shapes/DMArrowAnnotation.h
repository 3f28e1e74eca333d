#pragma once

#include "StudyDataModel/Annotations/Shapes/DMArrowHeadAnnotation.h"

// A line from the tail to the tip, with a head at the tip.
class DMArrowAnnotation : public DMLineAnnotation {
public:
    DMArrowAnnotation(POINT tail, POINT tip, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    const DMArrowHeadAnnotation& GetHead() const { return head; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;

protected:
    void Recalculate() override { CopyAttributesTo(head); }
    void Reshape() override;

private:
    DMArrowHeadAnnotation head;
};
