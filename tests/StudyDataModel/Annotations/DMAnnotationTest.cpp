#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/DMVector2d.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

class Dot : public DMAnnotation {
public:
    explicit Dot(POINT place, bool selectable = true) : DMAnnotation(AnnotationType::Line, selectable) {
        SetAdjustmentPoints({place});
    }
    void WriteRecord(std::string&, const RecordCoordinates&) const override {}
    bool HitTest(POINT point, int tolerance) const override {
        return IsNearPoint(GetAdjustmentPoint(0), point, tolerance);
    }
    void Move(int, int) override {}
    RECT GetBoundingRect() const override { return {}; }
};

} // namespace

TEST(DMAnnotation, OutlineStandsOutFromTheColour) {
    const std::pair<COLORREF, COLORREF> cases[] = {
        {RGB(255, 255, 255), 0}, {RGB(0, 255, 0), 0}, {RGB(255, 0, 0), 0}, {RGB(0, 0, 255), 0xC8C8C8}};
    Dot dot({0, 0});
    for (const auto& [color, outline] : cases) {
        dot.SetColor(color);
        EXPECT_EQ(dot.GetOutlineColor(), outline) << std::hex << color;
    }
}

TEST(DMAnnotation, AdjustmentPointAnswersWithinItsBox) {
    Dot dot({100, 100});
    EXPECT_TRUE(dot.GrabAdjustmentPoint({80, 100}));
    EXPECT_FALSE(dot.GrabAdjustmentPoint({120, 100}));
    EXPECT_EQ(dot.GetCurrentAdjustmentPoint(), -1);
    EXPECT_TRUE(dot.UpdateCurrentAdjustmentPoint({100, 100}));
    EXPECT_FALSE(dot.UpdateCurrentAdjustmentPoint({101, 100})) << "still the same point";
}

TEST(DMAnnotation, SegmentIsHitAlongItsLengthOnly) {
    struct Case {
        POINT start, end, point;
        bool hit;
    };
    const Case cases[] = {{{0, 0}, {0, 100}, {3, 50}, true},    {{0, 0}, {0, 100}, {6, 50}, false},
                          {{0, 0}, {100, 100}, {52, 48}, true}, {{0, 0}, {100, 0}, {102, 0}, true},
                          {{0, 0}, {100, 0}, {103, 0}, false},  {{0, 0}, {100, 0}, {50, -4}, true},
                          {{10, 10}, {10, 10}, {11, 10}, true}, {{10, 10}, {10, 10}, {10, 90}, false}};
    for (const Case& c : cases)
        EXPECT_EQ(DMAnnotation::IsNearSegment(c.start, c.end, c.point, 5), c.hit) << c.point.x << "," << c.point.y;
}

TEST(DMOverlay, FindsTheFirstAnnotationThatMayBeSelected) {
    DMOverlay overlay(OverlayType::Annotations);
    EXPECT_FALSE(overlay.AddAnnotation(nullptr));
    overlay.AddAnnotation(std::make_unique<Dot>(POINT{10, 10}, false));
    overlay.AddAnnotation(std::make_unique<Dot>(POINT{11, 10}));
    DMAnnotation* fixed = overlay.GetAnnotationList().front().get();
    DMAnnotation* movable = overlay.GetAnnotationList().back().get();

    EXPECT_EQ(overlay.AnnotationAt({10, 10}, 3, true, {}), movable);
    EXPECT_EQ(overlay.AnnotationAt({10, 10}, 3, false, {}), fixed);
    EXPECT_TRUE(overlay.RemoveAnnotation(fixed));
    EXPECT_FALSE(overlay.RemoveAnnotation(fixed));
    EXPECT_EQ(overlay.AnnotationAt({10, 10}, 3, false, {}), movable);
}

TEST(DMVector2d, SignedAngleTurnsWithTheAxes) {
    constexpr double pi = std::numbers::pi;
    EXPECT_DOUBLE_EQ(DMVector2d(1, 0).SignedAngle({0, 1}), pi / 2);
    EXPECT_DOUBLE_EQ(DMVector2d(0, 1).SignedAngle({1, 0}), -pi / 2);
    EXPECT_DOUBLE_EQ(DMVector2d(1, 0).SignedAngle({-1, 0}), pi);
    EXPECT_DOUBLE_EQ(DMVector2d(0.1, 0.3).SignedAngle({0.1, 0.3}), 0);
    EXPECT_DOUBLE_EQ(DMVector2d(0, 0).SignedAngle({1, 0}), 0);
}
