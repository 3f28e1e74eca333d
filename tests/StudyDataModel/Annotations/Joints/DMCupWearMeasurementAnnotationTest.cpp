#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

using CirclePoints = std::array<POINT, 3>;
using EllipsePoints = std::array<POINT, 6>;

CirclePoints Around(POINT centre, int radius) {
    return {{{centre.x - radius, centre.y}, {centre.x + radius, centre.y}, {centre.x, centre.y + radius}}};
}

EllipsePoints Around(POINT centre, int a, int b) {
    return {{{centre.x - a, centre.y},
             {centre.x + a, centre.y},
             {centre.x, centre.y + b},
             {centre.x, centre.y - b},
             {centre.x + a * 3 / 5, centre.y + b * 4 / 5},
             {centre.x - a * 3 / 5, centre.y + b * 4 / 5}}};
}

// The head has moved by 2 pixels along the opening of the cup and by 1 upwards.
DMCupWearMeasurementAnnotation MetalCup(const DMCalibrationInfo& calibration = {}) {
    return {Around({202, 199}, 50), Around({200, 200}, 80), calibration};
}

} // namespace

TEST(DMCupWearMeasurementAnnotation, WearIsToldInTheAxesOfTheCupAsTheViewShowsIt) {
    struct Case {
        DMCalibrationInfo calibration;
        int angle;
        bool mirrored;
        double x, y;
    };
    const Case cases[] = {{{}, 0, false, 2, 1},       {{0.2, 0.2}, 0, false, 0.4, 0.2},
                          {{0.2, 0}, 0, false, 2, 1}, {{0.2, 0.4}, 0, false, 0.4, 0.4},
                          {{}, 180, false, -2, -1},   {{}, 0, true, -2, 1}};
    for (const Case& c : cases) {
        DMCupWearMeasurementAnnotation wear = MetalCup(c.calibration);
        wear.viewAngle = c.angle;
        wear.viewMirrored = c.mirrored;
        EXPECT_THROW(wear.GetWearVector(), DMException) << "no opening line";
        for (const bool backwards : {false, true}) {
            wear.SetCupOpeningLine({backwards ? 300 : 100, 200}, {backwards ? 100 : 300, 200});
            EXPECT_NEAR(wear.GetWearVector().x, c.x, 1e-9);
            EXPECT_NEAR(wear.GetWearVector().y, c.y, 1e-9);
            EXPECT_NEAR(wear.GetWearAngle(), std::atan2(c.y, c.x), 1e-9);
        }
        EXPECT_NEAR(wear.GetWearLength(), std::hypot(c.x, c.y), 1e-9);
    }
}

TEST(DMCupWearMeasurementAnnotation, LongAxisOfTheRingIsThatOfTheCup) {
    const EllipsePoints head = Around({201, 198}, 50, 50);
    const DMCupWearMeasurementAnnotation wide(head, Around({200, 200}, 80, 40), {});
    EXPECT_NEAR(wide.GetWearVector().x, 1, 1e-9);
    EXPECT_NEAR(wide.GetWearVector().y, 2, 1e-9);
    const DMCupWearMeasurementAnnotation high(head, Around({200, 200}, 40, 80), {});
    EXPECT_NEAR(std::abs(high.GetWearVector().x), 2, 1e-9);
    EXPECT_NEAR(std::abs(high.GetWearVector().y), 1, 1e-9);
}

TEST(DMCupWearMeasurementAnnotation, OpeningPointsKeepTheirSidesOfTheCup) {
    DMCupWearMeasurementAnnotation wear = MetalCup();
    EXPECT_THROW(wear.GetCupOpeningPoints(), DMException);
    for (const bool mirrored : {false, true})
        for (const bool backwards : {false, true}) {
            wear.viewMirrored = mirrored;
            wear.SetCupOpeningLine({backwards ? 300 : 100, 200}, {backwards ? 100 : 300, 200});
            const auto points = wear.GetCupOpeningPoints();
            ASSERT_TRUE(points);
            EXPECT_DOUBLE_EQ(points->first.x, 280);
            EXPECT_DOUBLE_EQ(points->second.x, 120);
        }
    wear.SetCupOpeningLine({100, 300}, {300, 300});
    EXPECT_FALSE(wear.GetCupOpeningPoints()) << "beside the cup";
}

TEST(DMCupWearMeasurementAnnotation, ShapesAreMovedAndReshapedOneByOne) {
    DMAnnotation::SetAdjustmentPointSize({500, 500});
    DMCupWearMeasurementAnnotation wear(Around({200, 200}, 50, 40), Around({200, 200}, 90, 80), {0.5, 0.5});
    wear.SetCupOpeningLine({100, 350}, {300, 350});
    ASSERT_EQ(wear.GetAdjustmentPointCount(), 12);
    ASSERT_TRUE(wear.HitTestAnnotation({290, 200}, 2, {})) << "the ring";
    wear.Move(30, 40);
    EXPECT_EQ(wear.GetHeadEllipse()->GetCentre(), (POINT{200, 200}));
    EXPECT_EQ(wear.GetWearLine().GetLabel().GetText(), "25.0 mm");
    EXPECT_FALSE(wear.HitTestAnnotation({10, 10}, 2, {}));
    wear.Move(30, 40);
    EXPECT_EQ(wear.GetCupEllipse()->GetCentre(), (POINT{230, 240}));

    wear.PlaceAdjustmentPoint(6, {330, 240});
    EXPECT_NEAR(wear.GetCupEllipse()->GetSemiAxisA(), 100, 1e-9);
    wear.PlaceAdjustmentPoint(11, {310, 360});
    EXPECT_EQ(wear.GetCupOpeningLine()->GetEnd(), (POINT{310, 360}));

    const POINT handle = wear.GetHeadEllipse()->GetRotationHandle();
    EXPECT_TRUE(wear.IsOnRotationHandle(handle, 0));
    ASSERT_TRUE(wear.HitTestAnnotation(handle, 2, {}));
    wear.RotateWithHandle({200 - (handle.y - 200), 200 + (handle.x - 200)});
    EXPECT_NEAR(wear.GetHeadEllipse()->GetAngle(), std::numbers::pi / 2, 1e-9);
    EXPECT_EQ(wear.GetAdjustmentPoint(4), wear.GetHeadEllipse()->GetRotationHandle());
}

TEST(DMCupWearMeasurementAnnotation, RefusesPointsOnALine) {
    const CirclePoints line{{{0, 0}, {10, 10}, {20, 20}}};
    EXPECT_THROW(DMCupWearMeasurementAnnotation(line, Around({200, 200}, 80), {}), DMException);
    EXPECT_THROW(DMCupWearMeasurementAnnotation(Around({200, 200}, 50, 40), EllipsePoints{}, {}), DMException);
}
