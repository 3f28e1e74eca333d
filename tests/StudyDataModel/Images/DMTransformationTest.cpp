#include "StudyDataModel/Images/DMTransformation.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <cmath>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

struct Geometry {
    float aspectRatio = 1;
    float angle = 0;
    bool mirror = false;
    float zoom = 1;
    PointF translation;
};

DMTransformation Make(const Geometry& geometry) {
    DMTransformation transformation;
    transformation.SetAspectRatio(geometry.aspectRatio);
    transformation.SetAngle(geometry.angle);
    transformation.SetMirrorFlag(geometry.mirror);
    transformation.SetZoomFactor(geometry.zoom);
    transformation.SetTranslation(geometry.translation);
    return transformation;
}

void ExpectNear(PointF point, PointF expected, const char* what) {
    EXPECT_NEAR(point.x, expected.x, 1e-3) << what;
    EXPECT_NEAR(point.y, expected.y, 1e-3) << what;
}

} // namespace

TEST(DMTransformation, PointsMapToTheDisplayAndBack) {
    struct Case {
        const char* what;
        Geometry geometry;
        PointF image, display;
    };
    const Case cases[] = {
        {"identity", {}, {3, 4}, {3, 4}},
        {"zoom, then translation", {.zoom = 2, .translation = {10, 20}}, {1, 1}, {12, 22}},
        {"90: to the right becomes down", {.angle = 90}, {1, 0}, {0, 1}},
        {"90: down becomes to the left", {.angle = 90}, {0, 1}, {-1, 0}},
        {"180", {.angle = 180}, {1, 2}, {-1, -2}},
        {"270", {.angle = 270}, {1, 2}, {2, -1}},
        {"mirror", {.mirror = true}, {1, 2}, {-1, 2}},
        {"90, then mirror", {.angle = 90, .mirror = true}, {1, 0}, {0, 1}},
        {"90, then mirror, down", {.angle = 90, .mirror = true}, {0, 1}, {1, 0}},
        {"270, then mirror", {.angle = 270, .mirror = true}, {1, 2}, {-2, -1}},
        {"high pixels stretch down", {.aspectRatio = 2}, {1, 1}, {1, 2}},
        {"wide pixels stretch sideways", {.aspectRatio = 0.5F}, {1, 1}, {2, 1}},
        {"aspect ratio before rotation", {.aspectRatio = 2, .angle = 90}, {1, 1}, {-2, 1}},
        {"all of it", {2, 270, true, 3, {100, 50}}, {1, 2}, {88, 47}},
        {"any angle", {.angle = 30}, {2, 0}, {std::sqrt(3.0F), 1}},
    };
    for (const auto& [what, geometry, image, display] : cases) {
        const auto transformation = Make(geometry);
        ExpectNear(transformation.ImageToDisplay(image), display, what);
        ExpectNear(transformation.DisplayToImage(display), image, what);
    }
}

TEST(DMTransformation, RectanglesStayUpright) {
    const RectF wide{0, 0, 100, 50};
    EXPECT_EQ(Make({.angle = 90}).ImageToDisplayRect(wide), (RectF{-50, 0, 50, 100}));
    EXPECT_EQ(Make({.angle = 90}).DisplayToImageRect({-50, 0, 50, 100}), wide);
    EXPECT_EQ(Make({.mirror = true, .zoom = 2}).ImageToDisplayIntRect({1, 2, 3, 4}), (RECT{-6, 4, -2, 8}));
    EXPECT_EQ(Make({.aspectRatio = 0.5F, .angle = 270}).ImageToDisplayIntSize({10, 5}), (SIZE{5, 20}));
    EXPECT_EQ(Make({.zoom = 0.5F}).ImageToDisplayPoint({3, -3}), (POINT{2, -2})) << "halves round away from zero";
}

TEST(DMTransformation, WhatItRefusesChangesNothing) {
    const auto tilted = Make({.angle = 45, .translation = {1, 2}});
    const auto expectRefusal = [&](const char* text, auto operation) {
        auto transformation = tilted;
        EXPECT_THAT([&] { operation(transformation); }, ThrowsMessage<DMException>(HasSubstr(text)));
        EXPECT_EQ(transformation, tilted);
    };
    const char* notRight = "Rotation angle is not a multiple of 90 degrees\n";
    expectRefusal(notRight, [](auto& tilted) { tilted.ImageToDisplayRect({0, 0, 1, 1}); });
    expectRefusal(notRight, [](auto& tilted) { tilted.DisplayToImageRect({0, 0, 1, 1}); });
    expectRefusal(notRight, [](auto& tilted) { tilted.GetRotationAngle(); });
    expectRefusal(notRight, [](auto& tilted) { tilted.Align({1, 1}, {2, 2}, 0.5F, 0.5F); });
    expectRefusal("Invalid angle: 360.00\n", [](auto& tilted) { tilted.RotateAbout(360, {5, 5}); });
    expectRefusal("Invalid angle: -0.50\n", [](auto& tilted) { tilted.SetAngle(-0.5F); });
    expectRefusal("Invalid angle: nan\n", [](auto& tilted) { tilted.Rotate(NAN); });
    for (const float ratio : {0.0F, -1.0F, NAN, INFINITY})
        expectRefusal("Invalid aspect ratio.\n", [=](auto& tilted) { tilted.SetAspectRatio(ratio); });
    EXPECT_NO_THROW(DMTransformation::GetSine(359.99F));
}

TEST(DMTransformation, TurningAndMirroringKeepTheirCentre) {
    const PointF centre{40, 30};
    for (const float start : {0, 90, 180, 270})
        for (const bool mirrored : {false, true}) {
            auto transformation = Make({2, start, mirrored, 1.5F, {7, -9}});
            const PointF image = transformation.DisplayToImage(centre);
            for (const float target : {0, 90, 180, 270}) {
                transformation.SetRotationAngle(target, centre);
                EXPECT_EQ(transformation.GetRotationAngle(), target) << start << " " << mirrored;
                transformation.SetMirror(!transformation.IsMirrored(), centre.x);
                ExpectNear(transformation.ImageToDisplay(image), centre, "turned and mirrored");
            }
        }
}

TEST(DMTransformation, TurnedClockwiseAlsoBehindTheMirror) {
    for (const bool mirrored : {false, true}) {
        auto transformation = Make({.mirror = mirrored, .translation = {5, 0}});
        const PointF above = transformation.DisplayToImage({0, -1});
        transformation.Rotate(90);
        ExpectNear(transformation.ImageToDisplay(above), {1, 0}, mirrored ? "mirrored" : "plain");
        EXPECT_EQ(transformation.GetRotationAngle(), mirrored ? 270 : 90);
    }
}

TEST(DMTransformation, ZoomMovesOneDisplayPointToAnother) {
    auto transformation = Make({.angle = 90, .zoom = 3, .translation = {10, 10}});
    const PointF image = transformation.DisplayToImage({50, 60});
    transformation.SetScaleAbout(0.7F, {50, 60}, {20, 25});
    EXPECT_EQ(transformation.GetZoomFactor(), 0.7F);
    ExpectNear(transformation.ImageToDisplay(image), {20, 25}, "zoomed");
}

TEST(DMTransformation, AlignedImagesLieAtTheEdgeOrInTheMiddle) {
    struct Case {
        float fraction;
        float left, top; // of an image of 100 x 50, turned by 90 degrees, in a view of 300 x 200
    };
    for (const auto& [fraction, left, top] : {Case{0, 0, 0}, {0.5F, 125, 50}, {1, 250, 100}}) {
        auto transformation = Make({.angle = 90, .translation = {-17, 23}});
        transformation.Align({100, 50}, {300, 200}, fraction, fraction);
        EXPECT_EQ(transformation.ImageToDisplayRect({0, 0, 100, 50}), (RectF{left, top, 50, 100}));
    }
}
