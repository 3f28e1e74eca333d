#include "ImageViewer/VideoOutputs/DMFastVideoOutput.h"
#include "ImageViewer/VideoOutputs/DMGdiplusVideoOutput.h"
#include "ImageViewer/VideoOutputs/SmallFrame.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <gtest/gtest.h>
#include <set>

namespace {

constexpr RECT window{0, 0, 100, 80};

template <class Output>
class EachOutput : public testing::Test {
protected:
    EachOutput() { output.CreateBackBuffer(window); }

    QRgb GetPixel(int x, int y) { return Show(output, window).pixel(x, y); }

    Output output;
};

using Outputs = testing::Types<DMGdiVideoOutput, DMGdiplusVideoOutput, DMFastVideoOutput>;
TYPED_TEST_SUITE(EachOutput, Outputs);

constexpr QRgb black = qRgb(0, 0, 0), green = qRgb(0, 255, 0);

std::shared_ptr<DMOverlay> MakeLine(OverlayType type, POINT from, POINT to) {
    auto overlay = std::make_shared<DMOverlay>(type);
    overlay->AddAnnotation(std::make_unique<DMLineAnnotation>(from, to, true));
    return overlay;
}

} // namespace

TYPED_TEST(EachOutput, ShowsTheFrameInItsOwnSizeAtZoom1) {
    auto& output = this->output;
    output.SetScale(1, 1);
    output.DrawBitmap(MakeFrame(40, 30, 1, [](int x, int y) { return 5 * x + y; }), {70, -10, 110, 20});
    output.FillOutsideImage({70, -10, 110, 20}, window);
    const QImage shown = Show(output, window);
    EXPECT_EQ(shown.pixel(70, 0), qRgb(10, 10, 10));
    EXPECT_EQ(shown.pixel(99, 19), qRgb(174, 174, 174));
    EXPECT_EQ(shown.pixel(69, 0), black);
    EXPECT_EQ(shown.pixel(99, 20), black);
    EXPECT_EQ(Show(output, window), shown) << "as often as the window paints";
}

TYPED_TEST(EachOutput, TurnsColoursToGrayWhenAsked) {
    auto& output = this->output;
    output.SetScale(1, 1);
    const auto frame = MakeFrame(2, 2, 3, [](int i, int) { return 30 * (i % 3) + 10; }); // blue 10, green 40, red 70
    output.DrawBitmap(frame, {10, 10, 12, 12});
    EXPECT_EQ(this->GetPixel(11, 11), qRgb(70, 40, 10));
    output.SetDrawOptions({.gray = true});
    output.DrawBitmap(frame, {10, 10, 12, 12});
    EXPECT_EQ(this->GetPixel(11, 11), qRgb(40, 40, 40));
}

TYPED_TEST(EachOutput, ScalesUnevenPixelsAlsoAtZoom1) {
    auto& output = this->output;
    output.SetScale(1, 2);
    output.DrawBitmap(MakeFrame(10, 10, 1, [](int, int) { return 200; }), {0, 0, 10, 20});
    EXPECT_NEAR(qRed(this->GetPixel(5, 19)), 200, 1);
}

TYPED_TEST(EachOutput, PutsOverlaysAndBorderOnTop) {
    auto& output = this->output;
    DMViewPortPresentationState state;
    state.SetOverlay(OverlayType::Annotations, MakeLine(OverlayType::Annotations, {10, 10}, {50, 10}));
    state.SetOverlay(OverlayType::Position, MakeLine(OverlayType::Position, {10, 20}, {50, 20}));
    output.SetScale(1, 1);
    const auto frame = MakeFrame(100, 80, 1, [](int, int) { return 60; });
    output.DrawBitmap(frame, window);
    output.DrawOverlaySet(state, window, {2, 2, 98, 78}, false);
    output.DrawViewportBorder(RGB(250, 250, 250), 2);
    QImage shown = Show(output, window);
    EXPECT_EQ(shown.pixel(30, 12), green);
    EXPECT_EQ(shown.pixel(30, 22), green);
    for (const QPoint corner : {QPoint(0, 0), QPoint(1, 78), QPoint(99, 79), QPoint(98, 1)})
        EXPECT_EQ(shown.pixel(corner), qRgb(250, 250, 250));
    EXPECT_EQ(shown.pixel(2, 2), qRgb(60, 60, 60));

    output.DrawBitmap(frame, window);
    EXPECT_EQ(this->GetPixel(30, 12), qRgb(60, 60, 60)) << "A new frame brings its own overlays.";
    output.DrawOverlaySet(state, window, {2, 2, 98, 78}, true);
    shown = Show(output, window);
    EXPECT_EQ(shown.pixel(30, 12), black);
    EXPECT_EQ(shown.pixel(30, 22), qRgb(60, 60, 60)) << "Letters have no place in monochrome.";
}

TYPED_TEST(EachOutput, PaintsAsTheScreenNeedsItAndTellsWhereTextsLie) {
    auto& output = this->output;
    DMViewPortPresentationState state;
    const auto overlay = MakeLine(OverlayType::Annotations, {10, 10}, {50, 10});
    overlay->AddAnnotation(std::make_unique<DMTextAnnotation>("5 mm", POINT{10, 30}, true));
    state.SetOverlay(OverlayType::Annotations, overlay);
    output.SetDrawOptions({.screenScale = 3});
    output.SetScale(1, 1);
    output.DrawBitmap(MakeFrame(100, 80, 1, [](int, int) { return 60; }), window);
    output.DrawOverlaySet(state, window, {2, 2, 98, 78}, false);
    const QImage shown = Show(output, window);
    for (const int y : {11, 12, 13})
        EXPECT_EQ(shown.pixel(30, y), green);
    const auto& text = dynamic_cast<const DMTextAnnotation&>(*overlay->GetAnnotationList().back());
    EXPECT_EQ(output.GetTextPlaces().at(&text).top, 30);
}

TYPED_TEST(EachOutput, LeadsTheWayToAnImageOutside) {
    auto& output = this->output;
    output.SetDrawOptions({.gray = true});
    output.FillOutsideImage({}, window);
    output.DrawLineToBackBuffer({50, 40}, {500, 40});
    const QImage shown = Show(output, window);
    int thickness = 0;
    for (int y = 0; y < 80; ++y)
        thickness += shown.pixel(80, y) == qRgb(144, 144, 144);
    EXPECT_EQ(thickness, 7);
    EXPECT_EQ(shown.pixel(20, 40), black);
    output.Clear();
    EXPECT_EQ(this->GetPixel(80, 40), black);
}

TYPED_TEST(EachOutput, RefusesWhatItCannotDraw) {
    auto& output = this->output;
    EXPECT_THROW(output.DrawBitmap(DMGdiplusBitmap(), window), DMException);
    output.DrawBitmap(MakeFrame(5, 5, 1, [](int, int) { return 9; }), {10, 10, 10, 20});
    EXPECT_EQ(this->GetPixel(10, 15), black);

    TypeParam fresh;
    EXPECT_FALSE(fresh.IsBackBufferValid());
    EXPECT_EQ(Show(fresh, window).pixel(50, 50), black) << "A window may paint before anything has been drawn.";
}

// A microcalcification may be no larger.
TYPED_TEST(EachOutput, LosesNoPixelWhereAnAxisShrinks) {
    auto& output = this->output;
    const RECT places[] = {{0, 0, 45, 45}, {0, 0, 99, 60}, {0, 0, 60, 80}, {0, 0, 100, 45}};
    for (int dot = 0; dot < 70; ++dot)
        for (const RECT& place : places) {
            output.SetScale(0.5, 1);
            output.Clear();
            output.DrawBitmap(MakeFrame(70, 70, 1, [=](int x, int y) { return x == dot && y == dot ? 255 : 0; }),
                              place);
            const QImage shown = Show(output, window);
            bool isSeen = false;
            for (int y = 0; y < place.bottom; ++y)
                for (int x = 0; x < place.right; ++x)
                    isSeen = isSeen || qRed(shown.pixel(x, y)) > 20;
            EXPECT_TRUE(isSeen) << dot << " in " << place.right << " x " << place.bottom;
        }
}

TEST(DMVideoOutput, OnlyThePlainOneRepeatsPixels) {
    const auto countShades = [](auto&& output, bool resample, RECT place) {
        output.SetDrawOptions({.resample = resample});
        output.SetScale(0.5, 1);
        output.CreateBackBuffer(window);
        output.DrawBitmap(MakeFrame(40, 40, 1, [](int x, int) { return x % 2 * 200; }), place);
        const QImage shown = Show(output, window);
        std::set<QRgb> shades;
        for (int x = 0; x < 50; ++x)
            shades.insert(shown.pixel(x, 20));
        return shades.size();
    };
    const RECT slightlyLarger{0, 0, 60, 60}, muchLarger{0, 0, 400, 400};
    EXPECT_EQ(countShades(DMGdiVideoOutput(), false, slightlyLarger), 2U);
    EXPECT_GT(countShades(DMGdiVideoOutput(), false, muchLarger), 5U);
    EXPECT_GT(countShades(DMGdiVideoOutput(), true, slightlyLarger), 5U);
    EXPECT_GT(countShades(DMGdiplusVideoOutput(), false, slightlyLarger), 5U);
    EXPECT_GT(countShades(DMFastVideoOutput(), false, slightlyLarger), 5U);
}
