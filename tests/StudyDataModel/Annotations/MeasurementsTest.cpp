#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Joints/DMHipMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMLongitudinalAxisAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCircAreaMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMCurveMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMPerpendicularLengthMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRatioMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"
#include "StudyDataModel/LoadedImage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const DMCalibrationInfo halfMillimetre(0.5, 0.5);
const DMCalibrationInfo withoutUnit(0.5, 0.5, true);
const DMCalibrationInfo none;

// A part of the body on an image, as the user clicks on it.
class MeasuredImage {
public:
    // Both texts are height\width.
    MeasuredImage(const std::string& pixelSpacing, const std::string& aspectRatio, float viewAngle, bool mirrored)
        : description("pixels of " + pixelSpacing + " mm, aspect ratio " + aspectRatio),
          image(LoadedImage({{tag::PixelSpacing, pixelSpacing}, {tag::PixelAspectRatio, aspectRatio}})),
          view(image->GetTransformation()) {
        EXPECT_TRUE(image->GetCalibration(calibration));
        image->GetPixelSpacing(rowSpacing, columnSpacing);
        view.Rotate(viewAngle);
        view.SetMirror(mirrored, 0);
        view.Scale(2);
        view.Translate(300, 40);
    }

    // The point of the body, in millimetres from the corner of the image, in the coordinates of annotations.
    POINT operator()(double x, double y) const {
        const PointF pixel{static_cast<float>(x / columnSpacing), static_cast<float>(y / rowSpacing)};
        DMTransformation withoutAspectRatio = view;
        withoutAspectRatio.SetAspectRatio(1);
        return withoutAspectRatio.DisplayToImagePoint(PointFToPoint(view.ImageToDisplay(pixel)));
    }

    template <class Measurement>
    std::string Measure(Measurement&& measurement) const {
        measurement.SetCalibration(calibration);
        return measurement.GetLabel().GetText();
    }

    std::string description;
    DMCalibrationInfo calibration;

private:
    std::unique_ptr<DMImage> image;
    DMTransformation view;
    double rowSpacing = 0, columnSpacing = 0;
};

} // namespace

TEST(Measurements, TellWhatTheBodyMeasures) {
    const MeasuredImage images[] = {
        {"0.5\\0.5", "", 0, false},        {"0.5\\0.5", "", 90, true},  {"0.5\\0.25", "2\\1", 0, false},
        {"0.25\\0.5", "1\\2", 270, false}, {"0.5\\0.25", "", 0, false}, {"0.25\\0.5", "", 90, true},
    };
    for (const MeasuredImage& at : images) {
        SCOPED_TRACE(at.description);
        EXPECT_EQ(at.Measure(DMLengthMeasurementAnnotation(at(10, 10), at(40, 50), true)), "50.0 mm");
        EXPECT_EQ(at.Measure(DMCalibrateMeasurementAnnotation(at(10, 10), at(10, 30), true)), "20.0 mm");
        EXPECT_EQ(at.Measure(DMRatioMeasurementAnnotation({at(0, 0), at(30, 0), at(0, 0), at(0, 10)}, true)),
                  "3.00 : 1");
        EXPECT_EQ(
            at.Measure(DMRectAreaMeasurementAnnotation({at(10, 20).x, at(10, 20).y, at(40, 40).x, at(40, 40).y}, true)),
            "600.0 mm2");
        // 45 degrees at a common vertex, and lines that cross at 135.
        EXPECT_EQ(at.Measure(DMAngleMeasurementAnnotation({at(30, 10), at(10, 10), at(10, 10), at(30, 30)}, true)),
                  "45.0°");
        EXPECT_EQ(at.Measure(DMAngleMeasurementAnnotation({at(10, 0), at(0, 0), at(20, 20), at(10, 30)}, true)),
                  "45.0°");

        DMHipMeasurementAnnotation hip({at(0, 0), at(10, 0), at(20, 0), at(30, 10)});
        hip.SetCalibration(at.calibration);
        EXPECT_EQ(hip.GetFirstLabel().GetText(), "0.0°");
        EXPECT_EQ(hip.GetSecondLabel().GetText(), "45.0°");

        // From the corner of a square of 20 mm to its diagonal.
        const DMPerpendicularLengthMeasurementAnnotation distance(at(0, 0), at(20, 20), at(20, 0), true,
                                                                  at.calibration);
        EXPECT_EQ(distance.GetLengthMeasurement().GetLabel().GetText(), "14.1 mm");
    }
}

TEST(Measurements, LabelsTellTheUnit) {
    struct Case {
        DMCalibrationInfo calibration;
        const char *length, *diameter, *circle, *rectangle;
    };
    const Case cases[] = {
        {halfMillimetre, "25.0 mm", "d = 10.0 mm", "78.5 mm2", "1250.0 mm2"},
        {withoutUnit, "25.0", "d = 10.0", "Area: 78.5", "Area: 1250.0"},
        {none, "50.0 pix", "d = 20.0 pix", "314.2 pix2", "5000.0 pix2"},
        {{0.5, 0}, "50.0 pix", "d = 20.0 pix", "314.2 pix2", "5000.0 pix2"},
        {{-0.5, -0.5}, "50.0 pix", "d = 20.0 pix", "314.2 pix2", "5000.0 pix2"},
        {{0.5, 2}, "81.4 mm", "d = 20.0 mm", "314.2 mm2", "5000.0 mm2"}, // 15 mm by 80 mm
    };
    const Circle shape{{50, 50}, 10};
    DMLengthMeasurementAnnotation length({10, 10}, {40, 50}, true);
    DMCurveMeasurementAnnotation curve(shape, true);
    DMCalibrateCircleMeasurementAnnotation calibrationCircle(shape, true);
    DMCircAreaMeasurementAnnotation circle(shape, true);
    DMRectAreaMeasurementAnnotation rectangle({10, 20, 110, 70}, true);
    for (const Case& c : cases) {
        for (DMMeasurementAnnotation* measurement :
             std::initializer_list<DMMeasurementAnnotation*>{&length, &curve, &calibrationCircle, &circle, &rectangle})
            measurement->SetCalibration(c.calibration);
        EXPECT_EQ(length.GetLabel().GetText(), c.length);
        EXPECT_EQ(curve.GetLabel().GetText(), c.diameter);
        EXPECT_EQ(calibrationCircle.GetLabel().GetText(), c.diameter);
        EXPECT_EQ(circle.GetLabel().GetText(), c.circle);
        EXPECT_EQ(rectangle.GetLabel().GetText(), c.rectangle);
    }
}

TEST(DMLengthMeasurementAnnotation, FollowsItsEnds) {
    DMLengthMeasurementAnnotation length({3, 4}, {6, 9}, true);
    EXPECT_EQ(length.GetLabel().GetPosition(), (POINT{4, 6}));
    length.SetCalibration(halfMillimetre);
    length.PlaceAdjustmentPoint(1, {3, 14});
    length.Move(10, 0);
    EXPECT_EQ(length.GetLabel().GetText(), "5.0 mm");
    EXPECT_EQ(length.GetLabel().GetPosition(), (POINT{13, 9}));
    EXPECT_EQ(length.GetSecondArrowHead().GetFirstBarb().GetEnd(), (POINT{13, 4}));
    EXPECT_THROW(length.PlaceAdjustmentPoint(2, {0, 0}), DMException);
    EXPECT_EQ(length.GetLength(), 5);

    length.SetLabelText("Offset");
    length.SetCalibration(none);
    EXPECT_EQ(length.GetLabel().GetText(), "Offset");
    EXPECT_EQ(length.GetLength(), 10);
}

TEST(DMLengthMeasurementAnnotation, NeedsTwoPointsOfTheImage) {
    EXPECT_TRUE(DMLengthMeasurementAnnotation({0, 0}, {0, 1}, true).IsValid());
    EXPECT_FALSE(DMLengthMeasurementAnnotation({5, 5}, {5, 5}, true).IsValid());
    EXPECT_FALSE(DMLengthMeasurementAnnotation({5, 5}, {5, -1}, true).IsValid());
}

TEST(DMPerpendicularLengthMeasurementAnnotation, GoesToTheNearestPointOfTheLine) {
    using Distance = DMPerpendicularLengthMeasurementAnnotation;
    EXPECT_EQ(Distance::FindFoot({0, 0}, {10, 0}, {4, 7}, none), (POINT{4, 0}));
    EXPECT_EQ(Distance::FindFoot({5, 0}, {5, 9}, {1, 3}, none), (POINT{5, 3}));
    EXPECT_EQ(Distance::FindFoot({5, 5}, {5, 5}, {1, 3}, none), (POINT{5, 5}));

    Distance distance({0, 0}, {10, 0}, {4, 7}, true);
    distance.PlaceAdjustmentPoint(0, {8, 7});
    distance.Move(0, 1);
    EXPECT_THAT(distance.GetLengthMeasurement().GetAdjustmentPoints(), ElementsAre(POINT{8, 8}, POINT{4, 1}));
    EXPECT_THAT(distance.GetAdjustmentPoints(), ElementsAre(POINT{8, 8}));
}

TEST(DMRatioMeasurementAnnotation, LongerLineComesFirstUntilItIsReshaped) {
    DMRatioMeasurementAnnotation ratio({{{0, 0}, {10, 0}, {0, 20}, {30, 20}}}, true);
    EXPECT_EQ(ratio.GetLabel().GetText(), "3.00 : 1");
    EXPECT_THAT(ratio.GetAdjustmentPoints(), ElementsAre(POINT{0, 20}, POINT{30, 20}, POINT{0, 0}, POINT{10, 0}));
    ratio.PlaceAdjustmentPoint(1, {5, 20});
    EXPECT_EQ(ratio.GetLabel().GetText(), "0.50 : 1");
    ratio.PlaceAdjustmentPoint(3, {0, 0});
    EXPECT_EQ(ratio.GetLabel().GetText(), "1 : 0");
    EXPECT_FALSE(ratio.IsValid());
}

TEST(DMAngleMeasurementAnnotation, IsThatOfTheVertexOrAtMostARightAngle) {
    struct Case {
        std::array<POINT, 4> points;
        double angle;
        POINT label;
    };
    const Case cases[] = {
        {{{{10, 0}, {0, 0}, {0, 0}, {0, 10}}}, 90, {0, 0}},
        {{{{10, 0}, {0, 0}, {0, 0}, {-10, 1}}}, 174.289, {0, 0}},
        {{{{10, 0}, {0, 0}, {20, 20}, {10, 32}}}, 50.194, {7, 6}}, // between the lines
        {{{{0, 0}, {10, 0}, {0, 0}, {-10, 10}}}, 45, {2, 1}},      // also when they begin at one point
        {{{{0, 0}, {0, 0}, {0, 0}, {0, 10}}}, 0, {0, 0}},
        {{{{90000, 0}, {0, 0}, {0, 0}, {0, 90000}}}, 90, {0, 0}},
    };
    for (const auto& [points, angle, label] : cases) {
        const DMAngleMeasurementAnnotation measurement(points, true);
        EXPECT_NEAR(measurement.GetAngle(), angle, 0.001);
        EXPECT_EQ(measurement.GetLabel().GetPosition(), label);
    }
}

TEST(DMAngleMeasurementAnnotation, VertexStaysCommon) {
    DMAngleMeasurementAnnotation angle({{{10, 0}, {0, 0}, {0, 0}, {0, 10}}}, true);
    angle.PlaceAdjustmentPoint(2, {10, 10});
    EXPECT_THAT(angle.GetAdjustmentPoints(), ElementsAre(POINT{10, 0}, POINT{10, 10}, POINT{10, 10}, POINT{0, 10}));
    EXPECT_EQ(angle.GetLabel().GetPosition(), (POINT{10, 10}));
    EXPECT_EQ(angle.GetLabel().GetText(), "90.0°");
    EXPECT_THROW(angle.MoveAdjustmentPoint({0, 0}), DMException) << "no point was grabbed";
}

TEST(DMAngleMeasurementAnnotation, SeparateLinesStaySeparateWhenTheyAreStored) {
    DMAngleMeasurementAnnotation cobb({{{10, 0}, {0, 0}, {5, 5}, {-10, 10}}}, true);
    cobb.PlaceAdjustmentPoint(2, {0, 0});
    EXPECT_EQ(cobb.GetLabel().GetText(), "45.0°");
    std::string record;
    cobb.WriteRecord(record, {});
    const auto restored = DMAngleMeasurementAnnotation::ReadRecord(AnnotationRecord(record.substr(2)));
    EXPECT_EQ(dynamic_cast<DMAngleMeasurementAnnotation&>(*restored).GetLabel().GetText(), "45.0°");
}

// The report holds what the image showed when it was read.
TEST(DMCircleMeasurementAnnotation, TellsTheSameWhenTheStudyIsOpenedAgain) {
    const auto reopen = [](DMMeasurementAnnotation& measurement) {
        std::string text;
        measurement.WriteRecord(text, {});
        DMAnnotationsOverlay overlay;
        DMAnnotationsOverlayParser(overlay).Parse(text);
        overlay.ApplyCalibration([&](const auto&) { return halfMillimetre; });
        const auto& read = dynamic_cast<const DMCircleMeasurementAnnotation&>(*overlay.GetAnnotationList().front());
        return read.GetLabel().GetText();
    };
    for (const double radius : {0.4, 3.9, std::sqrt(50), 1234.5}) {
        DMCircAreaMeasurementAnnotation area({{100, 100}, radius}, true);
        DMCurveMeasurementAnnotation diameter({{100, 100}, radius}, true);
        area.SetCalibration(halfMillimetre);
        diameter.SetCalibration(halfMillimetre);
        EXPECT_EQ(reopen(area), area.GetLabel().GetText());
        EXPECT_EQ(reopen(diameter), diameter.GetLabel().GetText());
    }
}

TEST(DMCircleMeasurementAnnotation, LabelAndHandlesFollowTheCircle) {
    DMCurveMeasurementAnnotation curve(Circle::Through({50, 40}, {60, 50}, {50, 60}), true);
    EXPECT_TRUE(curve.IsValid());
    curve.PlaceAdjustmentPoint(2, {50, 80});
    EXPECT_EQ(curve.GetLabel().GetText(), "d = 60.0 pix");
    EXPECT_EQ(curve.GetLabel().GetPosition(), (POINT{20, 50}));
    curve.Move(-30, 0);
    EXPECT_THAT(curve.GetAdjustmentPoints(), ElementsAre(POINT{-10, 50}, POINT{20, 20}, POINT{50, 50}, POINT{20, 80}));
    EXPECT_FALSE(curve.IsValid()) << "the label has left the image";
    EXPECT_FALSE(DMCircAreaMeasurementAnnotation(Circle::Through({0, 0}, {1, 1}, {2, 2}), true).IsValid());
    EXPECT_FALSE(DMCalibrateCircleMeasurementAnnotation({{50, 50}, 10}, true).GrabAdjustmentPoint({60, 50}));
}

TEST(DMRectAreaMeasurementAnnotation, CornersMayBeDraggedAcross) {
    DMRectAreaMeasurementAnnotation area({10, 20, 110, 70}, true);
    EXPECT_EQ(area.GetLabel().GetPosition(), (POINT{10, 45}));
    area.PlaceAdjustmentPoint(2, {5, 100});
    EXPECT_EQ(area.GetLabel().GetText(), "400.0 pix2");
    EXPECT_EQ(area.GetLabel().GetPosition(), (POINT{5, 60}));
}

TEST(DMHipMeasurementAnnotation, LabelsFollowTheBends) {
    DMHipMeasurementAnnotation hip({{{0, 0}, {10, 0}, {20, 0}, {20, 10}}});
    EXPECT_EQ(hip.GetSecondAngle(), 90);
    hip.PlaceAdjustmentPoint(1, {0, 0});
    EXPECT_EQ(hip.GetFirstAngle(), 0) << "the first line has no length";
    hip.PlaceAdjustmentPoint(1, {10, 10});
    EXPECT_EQ(hip.GetFirstLabel().GetText(), "90.0°");
    EXPECT_EQ(hip.GetFirstLabel().GetPosition(), (POINT{10, 10}));
    EXPECT_EQ(hip.GetLine(2).GetEnd(), (POINT{20, 10}));
    EXPECT_THROW(hip.GetLine(3), DMException);
}

TEST(DMLongitudinalAxisAnnotation, EndPointStaysInTheMiddleUntilItIsPlaced) {
    DMLongitudinalAxisAnnotation axis({{{20, 0}, {0, 0}, {0, 100}, {30, 100}}}, true);
    EXPECT_THAT(axis.GetAdjustmentPoints(),
                ElementsAre(POINT{0, 0}, POINT{20, 0}, POINT{0, 100}, POINT{30, 100}, POINT{12, 50}));
    axis.PlaceAdjustmentPoint(3, {50, 100});
    EXPECT_EQ(axis.GetAdjustmentPoint(4), (POINT{17, 50}));
    axis.PlaceAdjustmentPoint(4, {40, 40});
    axis.PlaceAdjustmentPoint(3, {20, 100});
    EXPECT_EQ(axis.GetAdjustmentPoint(4), (POINT{40, 40}));
    EXPECT_EQ(axis.GetAxis().GetFirstLineEnd().x, 10) << "upright, between the lines";
    EXPECT_EQ(axis.GetAxis().GetSecondLineEnd().x, 40);
    EXPECT_EQ(axis.GetBoundingRect(), (RECT{-1, -1, 40, 101}));
}
