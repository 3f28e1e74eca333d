#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/Joints/DMMediaReferenceLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPolygonAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <gmock/gmock.h>
#include <numbers>

using testing::ElementsAre;

namespace {

// As the mouse does it.
void Drag(DMAnnotation& annotation, int adjustmentPoint, POINT to) {
    DMAnnotation::SetAdjustmentPointSize({50, 50});
    ASSERT_TRUE(annotation.GrabAdjustmentPoint(annotation.GetAdjustmentPoint(adjustmentPoint)));
    annotation.MoveAdjustmentPoint(to);
}

} // namespace

TEST(DMLineAnnotation, IsReshapedByItsEnds) {
    DMLineAnnotation line({10, 10}, {0, 0}, true);
    EXPECT_THROW(line.MoveAdjustmentPoint({5, 5}), DMException) << "no end was grabbed";
    line.SetLineThickness(2.9);
    EXPECT_EQ(line.GetBoundingRect(), (RECT{-2, -2, 12, 12}));
    Drag(line, 1, {40, 50});
    line.Move(1, 2);
    EXPECT_EQ(line.GetStart(), (POINT{11, 12}));
    EXPECT_THAT(line.GetAdjustmentPoints(), ElementsAre(POINT{11, 12}, POINT{41, 52}));
    EXPECT_DOUBLE_EQ(line.GetLength(), 50);
}

TEST(DMArrowAnnotation, HeadFollowsTheTipAndLooksLikeTheArrow) {
    DMArrowAnnotation arrow({0, 0}, {100, 0}, true);
    EXPECT_EQ(arrow.GetHead().GetFirstBarb().GetStart(), (POINT{84, 10}));
    EXPECT_EQ(arrow.GetHead().GetSecondBarb().GetStart(), (POINT{84, -11}));
    EXPECT_TRUE(arrow.HitTest({90, 6}, 3)) << "on a barb";

    arrow.SetColor(RGB(1, 2, 3));
    arrow.SetSelected(true);
    arrow.SetTextOffset({4, 5});
    Drag(arrow, 1, {0, 100});
    const DMLineAnnotation& barb = arrow.GetHead().GetFirstBarb();
    EXPECT_EQ(barb.GetEnd(), (POINT{0, 100}));
    EXPECT_EQ(barb.GetShownColor(), arrow.GetSelectedColor());
    EXPECT_EQ(barb.GetTextOffset(), (POINT{4, 5}));
    arrow.SetSelected(false);
    EXPECT_EQ(barb.GetShownColor(), RGB(1, 2, 3));
}

TEST(DMExtendedLineAnnotation, RunsOnBeyondItsPoints) {
    DMExtendedLineAnnotation line({0, 0}, {10, 0}, true);
    EXPECT_EQ(line.GetStart(), (POINT{-10000, 0}));
    EXPECT_EQ(line.GetEnd(), (POINT{10010, 0}));
    line.Move(0, 7);
    Drag(line, 1, {0, 100});
    EXPECT_EQ(line.GetEnd(), (POINT{0, 10100}));
    EXPECT_TRUE(line.HitTest({2, -500}, 4));
}

TEST(DMParallelAnnotation, SecondLineGoesThroughTheThirdPoint) {
    const DMParallelAnnotation parallel({0, 0}, {100, 0}, {50, 50}, true);
    EXPECT_EQ(parallel.GetFirstLineStart(), (POINT{10100, 0}));
    EXPECT_EQ(parallel.GetFirstLineEnd(), (POINT{-9900, 0}));
    EXPECT_EQ(parallel.GetSecondLineStart(), (POINT{10050, 50}));
    EXPECT_EQ(parallel.GetSecondLineEnd(), (POINT{-9950, 50}));
    EXPECT_FALSE(DMParallelAnnotation({5, 5}, {5, 5}, {50, 50}, true).IsValid()) << "no direction";

    DMPerpendicularAnnotation perpendicular({0, 0}, {100, 0}, {50, 50}, true);
    EXPECT_EQ(perpendicular.GetSecondLineStart(), (POINT{50, 10050}));
    EXPECT_EQ(perpendicular.GetSecondLineEnd(), (POINT{50, -9950}));
    Drag(perpendicular, 1, {0, 100});
    perpendicular.Move(1, 1);
    EXPECT_EQ(perpendicular.GetSecondLineStart().y, 51) << "the first line is upright now";
}

TEST(DMMediaReferenceLineAnnotation, PerpendicularStaysInTheMiddle) {
    DMMediaReferenceLineAnnotation line({0, 0}, {100, 0}, true);
    EXPECT_EQ(line.GetLines().GetSecondLineStart().x, 50);
    Drag(line, 1, {200, 0});
    line.Move(10, 0);
    EXPECT_EQ(line.GetLines().GetSecondLineStart().x, 110);
}

TEST(DMCircleAnnotation, GoesThroughThreePoints) {
    struct Case {
        POINT points[3];
        POINT centre;
        double radius;
    };
    const Case cases[] = {{{{0, 0}, {10, 0}, {0, 10}}, {5, 5}, std::sqrt(50)},
                          {{{0, 0}, {3, 0}, {0, 5}}, {2, 3}, std::sqrt(13)},
                          {{{0, 0}, {10, 10}, {20, 20}}, {0, 0}, 0},
                          {{{0, 0}, {2500, 1}, {4999, 2}}, {0, 0}, 0}, // no image has room for the centre
                          {{{4900, 5000}, {5100, 5000}, {5000, 5100}}, {5000, 5000}, 100}};
    for (const auto& [points, centre, radius] : cases) {
        const DMCircleAnnotation circle(Circle::Through(points[0], points[1], points[2]), true);
        EXPECT_EQ(circle.GetCentre(), centre) << radius;
        EXPECT_DOUBLE_EQ(circle.GetRadius(), radius);
        EXPECT_EQ(circle.IsValid(), radius > 0);
    }
}

TEST(DMCircleAnnotation, IsHitAtItsOutlineAndCentreAndResizedByItsHandles) {
    DMAnnotation::SetAdjustmentPointSize({100, 100});
    DMCircleAnnotation circle({{50, 50}, 10}, true);
    EXPECT_TRUE(circle.HitTest({62, 50}, 2));
    EXPECT_TRUE(circle.HitTest({50, 52}, 2));
    EXPECT_FALSE(circle.HitTest({55, 50}, 2));
    Drag(circle, 0, {50, 80});
    circle.Move(100, 0);
    EXPECT_THAT(circle.GetAdjustmentPoints(),
                ElementsAre(POINT{120, 50}, POINT{150, 20}, POINT{180, 50}, POINT{150, 80}));
    EXPECT_EQ(circle.GetBoundingRect(), (RECT{120, 20, 180, 80}));
}

TEST(DMCircleAnnotation, IsCutByLines) {
    const DMCircleAnnotation circle({{10, 0}, 5}, true);
    const auto points = circle.IntersectLine({0, 0}, {20, 0});
    ASSERT_TRUE(points);
    EXPECT_DOUBLE_EQ(points->first.x, 15);
    EXPECT_DOUBLE_EQ(points->second.x, 5);
    EXPECT_FALSE(circle.IntersectLine({0, 6}, {20, 6}));
    EXPECT_FALSE(circle.IntersectLine({10, 0}, {10, 0}));
}

TEST(DMRectangleAnnotation, IsHitAtItsEdges) {
    DMAnnotation::SetAdjustmentPointSize({100, 100});
    struct Case {
        POINT point;
        int tolerance;
        bool hit;
    };
    const Case cases[] = {{{12, 45}, 3, true},  {{60, 45}, 3, false},  {{113, 45}, 3, false}, {{112, 45}, -3, true},
                          {{110, 45}, 0, true}, {{111, 45}, 0, false}, {{60, 18}, 3, true},   {{7, 17}, 3, true}};
    const DMRectangleAnnotation rectangles[] = {{{10, 20}, {110, 70}, true}, {{110, 70}, {10, 20}, true}};
    for (const DMRectangleAnnotation& rectangle : rectangles)
        for (const Case& c : cases)
            EXPECT_EQ(rectangle.HitTest(c.point, c.tolerance), c.hit) << c.point.x << "," << c.point.y;
}

TEST(DMRectangleAnnotation, CornersMayBeDraggedAcross) {
    DMRectangleAnnotation rectangle({10, 20}, {110, 70}, true);
    EXPECT_TRUE(rectangle.IsValid());
    Drag(rectangle, 1, {100, 10});
    Drag(rectangle, 3, {120, 80});
    EXPECT_EQ(rectangle.GetBoundingRect(), (RECT{120, 10, 100, 80}));
    EXPECT_FALSE(rectangle.IsValid());
    EXPECT_FALSE(DMRectangleAnnotation({-5, 0}, {10, 10}, true).IsValid());
}

TEST(DMPolygonAnnotation, IsAnOpenChain) {
    const DMPolygonAnnotation polygon({{0, 0}, {10, 0}, {10, 10}}, true);
    EXPECT_TRUE(polygon.HitTest({5, 0}, 2));
    EXPECT_TRUE(polygon.HitTest({10, 5}, 2));
    EXPECT_FALSE(polygon.HitTest({5, 5}, 2)) << "between its ends";
    EXPECT_EQ(polygon.GetBoundingRect(), (RECT{0, 0, 10, 10}));
    EXPECT_FALSE(DMPolygonAnnotation({{0, 0}}, true).HitTest({0, 0}, 2));
}

TEST(DMAnnotation, LooksAsTheUserHasSetLast) {
    EXPECT_EQ(DMLineAnnotation({}, {}, true).GetColor(), DMFrameViewSetting().annotationColor);
    DMFrameViewSetting settings;
    settings.annotationColor = RGB(0, 0, 255);
    ASSERT_TRUE(settings.Write());
    EXPECT_EQ(DMLineAnnotation({}, {}, true).GetColor(), RGB(0, 0, 255));
    DMFrameViewSetting().Write();
}

TEST(DMTextAnnotation, FontIsScaledByTheUsersFactor) {
    struct Case {
        int height;
        float factor;
        int expected;
    };
    for (const Case& c : {Case{16, 1.5F, 24}, Case{-13, 1, -12}}) {
        DMFrameViewSetting settings;
        settings.font.lfHeight = c.height;
        settings.fontFactor = c.factor;
        ASSERT_TRUE(settings.Write());
        DMTextAnnotation text("5 mm", {1, 2}, true);
        EXPECT_EQ(text.GetLogFont().lfHeight, c.expected);
        text.SetLogFont(settings.font);
        EXPECT_EQ(text.GetLogFont().lfHeight, c.expected);
    }
    DMFrameViewSetting().Write();
}

TEST(DMTextAnnotation, IsHitWhereTheViewHasPaintedIt) {
    const DMTextAnnotation text("5 mm", {10, 20}, true);
    EXPECT_FALSE(text.HitTestTexts({10, 20}, 3, {})) << "never painted";
    const TextPlaces places{{&text, {10, 20, 50, 30}}};
    EXPECT_TRUE(text.HitTestTexts({8, 19}, -3, places));
    EXPECT_TRUE(text.HitTestTexts({10, 20}, 0, places));
    EXPECT_FALSE(text.HitTestTexts({50, 25}, 0, places));
    EXPECT_FALSE(DMTextAnnotation("", {-1, 5}, true).IsValid());
}

TEST(DMEllipseAnnotation, FitsSixPoints) {
    struct Case {
        std::array<POINT, 6> points;
        POINT centre;
        double a, b, angle;
    };
    const Case cases[] = {
        // On a circle, and on an ellipse along the axes.
        {{{{300, 200}, {100, 200}, {200, 300}, {200, 100}, {260, 280}, {140, 280}}}, {200, 200}, 100, 100, 0},
        {{{{200, 100}, {0, 100}, {100, 150}, {100, 50}, {160, 140}, {40, 60}}}, {100, 100}, 100, 50, 0},
        // Scattered: from the eigenvectors of the 6 x 6 scatter matrix.
        {{{{668, 763}, {738, 596}, {797, 544}, {1016, 571}, {1027, 705}, {812, 866}}},
         {853, 692},
         204.551896,
         151.828071,
         -0.688793},
        {{{{756, 352}, {710, 474}, {628, 491}, {538, 338}, {610, 248}, {653, 239}}},
         {647, 367},
         127.110806,
         110.563441,
         1.477868}};
    for (const Case& c : cases) {
        const DMEllipseAnnotation ellipse(c.points, true);
        EXPECT_EQ(ellipse.GetCentre(), c.centre);
        EXPECT_NEAR(ellipse.GetSemiAxisA(), c.a, 1e-5);
        EXPECT_NEAR(ellipse.GetSemiAxisB(), c.b, 1e-5);
        EXPECT_TRUE(c.a == c.b || std::abs(ellipse.GetAngle() - c.angle) < 1e-6) << ellipse.GetAngle();
    }
    const std::array<POINT, 6> line{{{0, 0}, {10, 10}, {20, 20}, {30, 30}, {40, 40}, {50, 50}}};
    EXPECT_FALSE(DMEllipseAnnotation(line, true).IsValid());
    EXPECT_FALSE(DMEllipseAnnotation(std::array<POINT, 6>{}, true).IsValid());
}

TEST(DMEllipseAnnotation, IsStretchedAndTurnedByItsHandles) {
    DMAnnotation::SetAdjustmentPointSize({50, 50});
    DMEllipseAnnotation ellipse({100, 100}, 80, 40, 0, true);
    EXPECT_THAT(ellipse.GetAdjustmentPoints(),
                ElementsAre(POINT{20, 100}, POINT{180, 100}, POINT{100, 60}, POINT{100, 140}, POINT{156, 128}));
    EXPECT_TRUE(ellipse.HitTest({100, 141}, 3));
    EXPECT_FALSE(ellipse.HitTest({110, 144}, 3));
    EXPECT_TRUE(ellipse.HitTest({102, 99}, 3)) << "the centre";

    Drag(ellipse, 1, {150, 117});
    EXPECT_DOUBLE_EQ(ellipse.GetSemiAxisA(), 50);
    Drag(ellipse, 2, {90, 80});
    EXPECT_DOUBLE_EQ(ellipse.GetSemiAxisB(), 20);

    const POINT handle = ellipse.GetRotationHandle();
    EXPECT_TRUE(ellipse.IsOnRotationHandle({handle.x + 2, handle.y}, 2));
    for (int quarter = 1; quarter <= 5; ++quarter) {
        const POINT from = ellipse.GetRotationHandle();
        ellipse.RotateWithHandle({100 - (from.y - 100), 100 + (from.x - 100)});
        EXPECT_NEAR(ellipse.GetAngle(), quarter % 4 * std::numbers::pi / 2, 1e-9) << quarter;
    }
    EXPECT_EQ(ellipse.GetBoundingRect(), (RECT{80, 50, 120, 150}));
}
