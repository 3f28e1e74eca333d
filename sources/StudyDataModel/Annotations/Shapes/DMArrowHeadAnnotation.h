#pragma once

#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"

// The two barbs at the tip of an arrow.
class DMArrowHeadAnnotation : public DMAnnotation {
public:
    // The barbs are as long as this fraction of the way from the base to the tip.
    DMArrowHeadAnnotation(POINT base, POINT tip, double barbFraction, bool selectable);

    void SetPoints(POINT base, POINT tip);
    const DMLineAnnotation& GetFirstBarb() const { return firstBarb; }
    const DMLineAnnotation& GetSecondBarb() const { return secondBarb; }

    void WriteRecord(std::string&, const RecordCoordinates&) const override {} // part of an arrow
    bool HitTest(POINT point, int tolerance) const override;
    RECT GetBoundingRect() const override;

protected:
    void Recalculate() override;
    void Reshape() override;

private:
    double fraction;
    DMLineAnnotation firstBarb; // from its outer end to the tip
    DMLineAnnotation secondBarb;
};
