#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <cmath>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// A pelvis of 1000 by 800 pixels: the right hip is on the left of the image and 10 pixels higher than the other.
const TotalHipLandmarks landmarks{.horizontalStart = {300, 400},
                                  .horizontalEnd = {700, 400},
                                  .rightCentre = {200, 290},
                                  .leftCentre = {800, 300},
                                  .rightFemur = {150, 500},
                                  .leftFemur = {850, 490}};

DMAnnotation* HitAndMove(DMTotalHipMeasurementAnnotation& hip, POINT at, int dx, int dy) {
    DMAnnotation* hit = hip.HitTestAnnotation(at, 3, {});
    hip.Move(dx, dy);
    return hit;
}

} // namespace

TEST(DMTotalHipMeasurementAnnotation, ReportsBothLegs) {
    struct Case {
        DMCalibrationInfo calibration;
        double x, y; // what a pixel counts
    };
    for (const Case& c : {Case{{}, 1, 1}, Case{{0.5, 0.5}, 0.5, 0.5}, Case{{0.5, 0.25}, 0.5, 0.25}}) {
        const DMTotalHipMeasurementAnnotation hip(landmarks, c.calibration);
        EXPECT_DOUBLE_EQ(hip.GetRightDistanceToMedialLine(), 300 * c.x);
        EXPECT_DOUBLE_EQ(hip.GetLeftDistanceToMedialLine(), 300 * c.x);
        // Heights count downwards from the horizontal line.
        EXPECT_DOUBLE_EQ(hip.GetRightCentreHeight().value(), -110 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetLeftCentreHeight().value(), -100 * c.y);
        // The legs are as long as the femur points are below the centres.
        EXPECT_DOUBLE_EQ(hip.GetRightLegLength().value(), 210 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetCentreHeightDifference().value(), 10 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetLegLengthDifference().value(), -20 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetTotalDifference().value(), -10 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetRightSide().d1.GetLength(), 110 * c.y);
        EXPECT_DOUBLE_EQ(hip.GetRightSide().d2.GetLengthMeasurement().GetLength(), 210 * c.y);
        EXPECT_EQ(hip.GetRightSide().d2.GetLengthMeasurement().GetLabel().GetText(), "D2");
    }
}

// The shaft of the right femur is 40 pixels wide around x = 140, or 60 pixels beside the centre of the head. That of
// the left one leans: its middle is at x = 850 in the height of the first line, 125 pixels below it at x = 860.
TEST(DMTotalHipMeasurementAnnotation, TheOffsetIsTheDistanceToTheAxisThatTheUserHasFitted) {
    DMTotalHipMeasurementAnnotation hip(landmarks, {0.5, 0.5});
    EXPECT_EQ(hip.GetRightOffset(), std::nullopt);
    EXPECT_EQ(hip.GetLeftOffset(), std::nullopt);
    EXPECT_EQ(hip.GetRightSide().offset.GetLabel().GetText(), "");
    const auto restore = [](const DMTotalHipMeasurementAnnotation& stored) {
        std::string record;
        stored.WriteRecord(record, {});
        auto restored = DMTotalHipMeasurementAnnotation::ReadRecord(AnnotationRecord(record.substr(2)));
        dynamic_cast<DMTotalHipMeasurementAnnotation&>(*restored).SetCalibration({0.5, 0.5});
        return restored;
    };
    const auto unfitted = restore(hip);
    EXPECT_EQ(dynamic_cast<DMTotalHipMeasurementAnnotation&>(*unfitted).GetRightOffset(), std::nullopt);

    for (const auto& [index, place] : std::initializer_list<std::pair<int, POINT>>{{12, {120, 575}}, {13, {160, 575}}})
        hip.PlaceAdjustmentPoint(index, place);
    EXPECT_EQ(hip.GetRightOffset(), std::nullopt) << "the other line is still beside the shaft";
    EXPECT_DOUBLE_EQ(hip.GetRightLegLength().value(), 210 * 0.5);
    EXPECT_NEAR(hip.GetRightSide().d2.GetLengthMeasurement().GetLength(), 210 * 0.5, 0.01);
    for (const auto& [index, place] : std::initializer_list<std::pair<int, POINT>>{{10, {120, 450}}, {11, {160, 450}}})
        hip.PlaceAdjustmentPoint(index, place);
    EXPECT_DOUBLE_EQ(hip.GetRightOffset().value(), 60 * 0.5);
    EXPECT_EQ(hip.GetLeftOffset(), std::nullopt) << "that one is not fitted yet";
    for (const auto& [index, place] : std::initializer_list<std::pair<int, POINT>>{
             {15, {830, 440}}, {16, {870, 440}}, {17, {840, 565}}, {18, {880, 565}}})
        hip.PlaceAdjustmentPoint(index, place);
    // At the height of the centre, 140 pixels above the first line, the axis is at x = 850 - 11.2.
    const double left = 38.8 * 125 / std::hypot(125, 10) * 0.5;
    EXPECT_NEAR(hip.GetLeftOffset().value(), left, 0.5) << "to whole pixels";

    const auto fitted = restore(hip);
    auto& restored = dynamic_cast<DMTotalHipMeasurementAnnotation&>(*fitted);
    EXPECT_EQ(restored.GetRightOffset(), hip.GetRightOffset());
    EXPECT_EQ(restored.GetLeftOffset(), hip.GetLeftOffset());
    for (const int index : {10, 12})
        restored.PlaceAdjustmentPoint(index, {100, restored.GetAdjustmentPoint(index).y});
    EXPECT_DOUBLE_EQ(restored.GetRightOffset().value(), 70 * 0.5) << "it still follows the lines";
}

// Both femurs lean by as much, as they do in adduction.
TEST(DMTotalHipMeasurementAnnotation, LegsAreComparedInOneDirectionAlsoWhileOnlyOneShaftIsFitted) {
    auto equal = landmarks;
    equal.leftCentre.y = equal.rightCentre.y;
    equal.leftFemur.y = equal.rightFemur.y;
    DMTotalHipMeasurementAnnotation hip(equal, {});
    const auto fit = [&](std::initializer_list<std::pair<int, POINT>> ends) {
        for (const auto& [index, place] : ends)
            hip.PlaceAdjustmentPoint(index, place);
    };
    fit({{10, {120, 450}}, {11, {160, 450}}, {12, {140, 570}}, {13, {180, 570}}});
    EXPECT_TRUE(hip.GetRightOffset());
    EXPECT_DOUBLE_EQ(hip.GetLegLengthDifference().value(), 0);
    EXPECT_DOUBLE_EQ(hip.GetRightLegLength().value(), 210);
    fit({{15, {840, 450}}, {16, {880, 450}}, {17, {820, 570}}, {18, {860, 570}}});
    EXPECT_NEAR(hip.GetLegLengthDifference().value(), 0, 1e-9);
    EXPECT_NEAR(hip.GetRightLegLength().value(), (210 * 120 - 50 * 20) / std::hypot(120, 20), 1e-9) << "its shaft";
}

// Their end points were put 200 pixels beside the femurs, and the distance to there was told as the offset.
TEST(DMTotalHipMeasurementAnnotation, AStoredMeasurementTellsNoOffsetThatNobodyHasMeasured) {
    const auto read = [](const std::string& endPoint) {
        auto restored = DMTotalHipMeasurementAnnotation::ReadRecord(
            AnnotationRecord("H 300 400 700 400 200 290 50 290 800 300 650 300 50 450 250 450 70 575 230 575 " +
                             endPoint + " 750 440 950 440 770 565 930 565 1050 290 150 500 850 490"));
        return dynamic_cast<DMTotalHipMeasurementAnnotation&>(*restored).GetRightOffset();
    };
    EXPECT_EQ(read("-50 300"), std::nullopt);
    EXPECT_EQ(read("130 480"), 70) << "the user has dragged it there";
}

TEST(DMTotalHipMeasurementAnnotation, IsTheSameAfterItWasStored) {
    const DMTotalHipMeasurementAnnotation hip(landmarks, {});
    std::string record;
    hip.WriteRecord(record, {});
    EXPECT_EQ(record, "\r\nH 300 400 700 400 200 290 50 290 800 300 650 300 50 450 250 450 70 575 230 575 150 450 "
                      "750 440 950 440 770 565 930 565 850 440 150 500 850 490");
    const auto restored = DMTotalHipMeasurementAnnotation::ReadRecord(AnnotationRecord(record.substr(2)));
    EXPECT_EQ(restored->GetAdjustmentPoints(), hip.GetAdjustmentPoints());
    std::string again;
    restored->WriteRecord(again, {});
    EXPECT_EQ(again, record);
}

TEST(DMTotalHipMeasurementAnnotation, PartsAreMovedOneByOne) {
    DMAnnotation::SetAdjustmentPointSize({500, 500});
    DMTotalHipMeasurementAnnotation hip(landmarks, {});
    EXPECT_FALSE(hip.IsMovable());
    EXPECT_EQ(HitAndMove(hip, {200, 290}, 10, 20), &hip) << "the right centre of rotation";
    EXPECT_EQ(hip.GetToolTipText(), "Center of Rotation");
    EXPECT_EQ(hip.GetRightSide().centre.GetCentre(), (POINT{210, 310}));
    EXPECT_DOUBLE_EQ(hip.GetRightDistanceToMedialLine(), 290);
    EXPECT_DOUBLE_EQ(hip.GetLeftDistanceToMedialLine(), 300);

    hip.SetTextOffset({7, 8});
    EXPECT_EQ(hip.GetRightSide().centre.GetTextOffset(), (POINT{7, 8}));
    EXPECT_EQ(hip.GetLeftSide().centre.GetTextOffset(), POINT{});
    hip.ResetTextOffset();
    EXPECT_EQ(hip.GetRightSide().centre.GetTextOffset(), POINT{});

    const auto before = hip.GetAdjustmentPoints();
    EXPECT_EQ(HitAndMove(hip, {210, 360}, 10, 20), &hip) << "a distance follows from the other parts";
    EXPECT_EQ(hip.GetToolTipText(), "Right Leg D1");
    EXPECT_FALSE(hip.IsMovable());
    EXPECT_EQ(hip.GetAdjustmentPoints(), before);
    EXPECT_EQ(HitAndMove(hip, {500, 790}, 10, 0), &hip) << "the medial line";
    EXPECT_EQ(hip.GetToolTipText(), "Horizontal and Medial Reference Line");
    EXPECT_EQ(hip.GetAdjustmentPoint(0), (POINT{310, 400}));
}

TEST(DMTotalHipMeasurementAnnotation, EachAdjustmentPointReshapesItsPart) {
    DMTotalHipMeasurementAnnotation hip(landmarks, {});
    ASSERT_EQ(hip.GetAdjustmentPointCount(), 22);
    hip.PlaceAdjustmentPoint(1, {700, 401});
    EXPECT_EQ(hip.GetReferenceLine().GetAdjustmentPoint(1), (POINT{700, 401}));
    hip.PlaceAdjustmentPoint(3, {200, 190});
    EXPECT_EQ(hip.GetRightSide().centre.GetRadius(), 100);
    hip.PlaceAdjustmentPoint(9, {800, 320});
    EXPECT_EQ(hip.GetLeftSide().centre.GetRadius(), 20);
    hip.PlaceAdjustmentPoint(14, {0, 0});
    EXPECT_EQ(hip.GetRightSide().axis.GetAdjustmentPoint(4), (POINT{0, 0}));
    hip.PlaceAdjustmentPoint(15, {760, 450});
    EXPECT_EQ(hip.GetLeftSide().axis.GetAdjustmentPoint(0), (POINT{760, 450}));
    const double leftLeg = hip.GetLeftLegLength().value();
    hip.PlaceAdjustmentPoint(20, {175, 490});
    EXPECT_NEAR(hip.GetRightLegLength().value(), 200, 0.1);
    EXPECT_EQ(hip.GetLeftLegLength(), leftLeg);
    EXPECT_THROW(hip.PlaceAdjustmentPoint(22, {0, 0}), DMException);
}

TEST(DMTotalHipMeasurementAnnotation, NeedsALineForHeights) {
    auto without = landmarks;
    without.horizontalEnd = without.horizontalStart;
    const DMTotalHipMeasurementAnnotation hip(without, {});
    EXPECT_FALSE(hip.GetRightCentreHeight());
    EXPECT_FALSE(hip.GetTotalDifference());
    EXPECT_DOUBLE_EQ(hip.GetRightDistanceToMedialLine(), 100);
}
