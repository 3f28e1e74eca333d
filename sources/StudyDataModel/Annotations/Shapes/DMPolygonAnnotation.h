#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"

// An open chain of straight lines. It is part of other annotations and not stored by itself.
class DMPolygonAnnotation : public DMAnnotation {
public:
    DMPolygonAnnotation(std::vector<POINT> vertices, bool selectable)
        : DMAnnotation(AnnotationType::Polygon, selectable), points(std::move(vertices)) {}

    const std::vector<POINT>& GetPoints() const { return points; }
    void SetPoints(std::vector<POINT> vertices) { points = std::move(vertices); }

    void WriteRecord(std::string&, const RecordCoordinates&) const override {}
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    RECT GetBoundingRect() const override;

private:
    std::vector<POINT> points;
};
