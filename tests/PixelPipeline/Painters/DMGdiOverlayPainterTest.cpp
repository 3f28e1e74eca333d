#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"

#include "PixelPipeline/Painters/AnnotationSheet.h"
#include "PixelPipeline/Painters/Canvas.h"
#include "StudyDataModel/Annotations/DMUnsupportedAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoProsthesisAnnotation.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateManager.h"
#include "StudyDataModel/Annotations/TemplateFolder.h"

#include <gtest/gtest.h>

namespace {

constexpr COLORREF black = 0, green = RGB(0, 255, 0), white = RGB(255, 255, 255), red = RGB(255, 0, 0);
const COLORREF ground = platform::ToColorRef(Canvas::ground);

} // namespace

TEST(DMGdiOverlayPainter, CirclesGrowWithTheZoom) {
    const DMCircleAnnotation circle(Circle{{50, 50}, 10}, true);
    Canvas canvas;
    for (const auto& [zoom, painted] : {std::pair{1.0F, RECT{40, 40, 60, 60}},
                                        {1.5F, {60, 60, 90, 90}},
                                        {1.53F, {62, 62, 92, 92}},
                                        {0.2F, {8, 8, 12, 12}}}) {
        canvas.state.SetZoomFactor(zoom);
        canvas.Paint(circle);
        EXPECT_EQ(canvas.GetPainted(), painted) << zoom;
    }
}

TEST(DMGdiOverlayPainter, PointsAreRoundedAfterTheOffsetIsAdded) {
    Canvas canvas;
    canvas.state.GetTransformation().SetTranslation({-12.5F, 0});
    canvas.settings.offset = {10, 20};
    canvas.Paint(DMLineAnnotation({10, 10}, {20, 10}, true));
    EXPECT_EQ(canvas.GetPainted(), (RECT{8, 30, 18, 31})) << "from 7.5 to 17.5";
}

TEST(DMGdiOverlayPainter, ColoursFollowSelectionOverrideAndTheOutput) {
    struct Look {
        bool selected, gray, monochrome;
        std::optional<COLORREF> override;
        COLORREF expected;
    };
    DMLineAnnotation line({10, 10}, {50, 10}, true);
    line.SetColor(red);
    for (const auto& [selected, gray, monochrome, override, expected] : {
             Look{false, false, false, {}, red},
             Look{true, false, false, {}, white},
             Look{false, true, false, {}, RGB(76, 76, 76)},
             Look{false, true, true, {}, black},
             Look{false, false, false, green, green},
             Look{true, false, false, green, white},
         }) {
        Canvas canvas;
        canvas.state.SetOutputFlag(gray);
        canvas.settings.monochrome = monochrome;
        canvas.settings.overrideColor = override;
        line.SetSelected(selected);
        canvas.Paint(line);
        EXPECT_EQ(canvas.GetColor(30, 10), expected);
    }
    EXPECT_EQ(line.GetColor(), red);
}

TEST(DMGdiOverlayPainter, LinesAreAsThickAsTheirWholePixels) {
    DMLineAnnotation line({10, 50}, {100, 50}, true);
    Canvas canvas;
    for (const auto& [thickness, height] : {std::pair{0.0, 1}, {1.9, 1}, {2.9, 2}, {3.0, 3}}) {
        line.SetLineThickness(thickness);
        canvas.Paint(line);
        EXPECT_EQ(canvas.GetPainted().Height(), height);
    }
    canvas.settings.overrideLineThickness = 2;
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted().Height(), 2);
}

TEST(DMGdiOverlayPainter, OutlinesLeaveNoGapsBesideALine) {
    DMLineAnnotation line({10, 10}, {100, 75}, true);
    Canvas canvas;
    canvas.settings.outlineMode = OutlineMode::AsAnnotated;
    for (const auto& [outlined, color, neighbour] :
         {std::tuple{true, green, black}, {true, RGB(0, 0, 128), RGB(200, 200, 200)}, {false, green, ground}}) {
        line.SetOutlined(outlined);
        line.SetColor(color);
        canvas.Paint(line);
        int length = 0;
        for (int y = 11; y < 74; ++y)
            for (int x = 11; x < 99; ++x) {
                if (canvas.GetColor(x, y) != color)
                    continue;
                ++length;
                for (const COLORREF beside : {canvas.GetColor(x - 1, y), canvas.GetColor(x + 1, y),
                                              canvas.GetColor(x, y - 1), canvas.GetColor(x, y + 1)})
                    EXPECT_TRUE(beside == color || beside == neighbour) << x << ' ' << y;
            }
        EXPECT_GT(length, 80);
    }
}

TEST(DMGdiOverlayPainter, OutlinesContrastWithTheColourThatIsShown) {
    DMLineAnnotation line({10, 10}, {100, 10}, true);
    line.SetColor(RGB(0, 0, 128));
    line.SetSelected(true); // white
    Canvas canvas;
    canvas.settings.outlineMode = OutlineMode::All;
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetColor(50, 11), black);
}

TEST(DMGdiOverlayPainter, HandlesAreThereWhileTheMouseIsAndNothingIsDragged) {
    DMLineAnnotation line({50, 50}, {150, 50}, true);
    const RECT alone{50, 50, 150, 51}, withHandles{46, 46, 154, 54};
    Canvas canvas;
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted(), alone);
    line.SetHot(true);
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted(), withHandles);
    line.SetTextOffset({5, 10});
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted(), (RECT{55, 60, 155, 61}));
    line.ResetTextOffset();
    line.SetAdjustable(false);
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted(), alone);
    line.SetAdjustable(true);
    line.SetHot(false);
    line.GrabAdjustmentPoint({150, 50});
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted(), withHandles);
}

TEST(DMGdiOverlayPainter, LooksTheSameOnScreensOfEachResolution) {
    DMLineAnnotation line({50, 50}, {150, 50}, true);
    DMCircleAnnotation circle(Circle{{100, 100}, 5}, true);
    circle.SetCentreMark(true);
    Canvas canvas;
    for (const int scale : {1, 2, 3}) {
        canvas.settings.screenScale = scale;
        line.SetHot(false);
        canvas.Paint(line);
        EXPECT_EQ(canvas.GetPainted().Height(), scale);
        line.SetHot(true);
        canvas.Paint(line);
        EXPECT_NEAR(canvas.GetPainted().Height(), 8 * scale, scale) << "its handles";
        canvas.Paint(circle);
        EXPECT_NEAR(canvas.GetPainted().Width(), 20 * scale, scale) << "the cross at its centre";
    }
    canvas.settings.outlineMode = OutlineMode::All;
    line.SetHot(false);
    canvas.Paint(line);
    EXPECT_EQ(canvas.GetPainted().Height(), 3 * 3) << "as thick as its outline on each side";
}

TEST(DMGdiOverlayPainter, PaintsAnnotationsOfAllKinds) {
    Canvas canvas(500, 500);
    AnnotationSheet sheet(100);
    const auto endlessLines = MakeEndlessLines(500);
    for (const auto& [overlay, leastSize] : {std::pair{&sheet.GetOverlay(), 50}, {endlessLines.get(), 450}})
        for (const auto& annotation : overlay->GetAnnotationList()) {
            canvas.Paint(*annotation);
            EXPECT_GE(std::max(canvas.GetPainted().Width(), canvas.GetPainted().Height()), leastSize)
                << static_cast<int>(annotation->GetType());
        }
    canvas.Paint(DMUnsupportedAnnotation("Z 1 2"));
    EXPECT_EQ(canvas.GetPainted(), RECT{});
}

TEST(DMGdiOverlayPainter, TemplatesAreShownOnlyAtTheirTrueSize) {
    const TemplateFolder folder;
    folder.Write("cup", "*points\r\npolygons=1\r\nrot.x=0\r\nrot.y=0\r\n"
                        "0.x=0\r\n0.y=0\r\n1.x=4000\r\n1.y=0\r\n2.x=4000\r\n2.y=2000\r\n");
    const DMOrthoTemplateDataId cup{"cup", "X200", OrthoComponentType::Cup, OrthoSide::Left, OrthoImageOrientation::AP};
    DMOrthoTemplateManager::GetInstance().AddTemplate(std::make_unique<DMOrthoTemplateData>(cup));
    DMOrthoProsthesisAnnotation prosthesis(false);
    prosthesis.SetComponent(0, cup);
    prosthesis.SetComponentPlacement(0, {50, 60}, 0);
    Canvas canvas;
    canvas.Paint(prosthesis);
    EXPECT_EQ(canvas.GetPainted(), RECT{});
    prosthesis.SetCalibration({0.5, 0.5});
    prosthesis.ApplyCalibration();
    canvas.Paint(prosthesis);
    EXPECT_EQ(canvas.GetPainted(), (RECT{50, 60, 131, 100})) << "40 mm by 20 mm";
}

TEST(DMGdiOverlayPainter, LeavesOutWhatIsNotSelectable) {
    Canvas canvas;
    DMOverlay overlay(OverlayType::Annotations);
    overlay.AddAnnotation(std::make_unique<DMLineAnnotation>(POINT{10, 10}, POINT{20, 10}, false));
    overlay.AddAnnotation(std::make_unique<DMLineAnnotation>(POINT{30, 30}, POINT{40, 30}, true));
    canvas.image.fill(Canvas::ground);
    QPainter device(&canvas.image);
    DMGdiOverlayPainter(device, canvas.settings).PaintOverlays({&overlay});
    EXPECT_EQ(canvas.GetPainted(), (RECT{30, 30, 40, 31}));
}

// A cup that opens downwards: its upper half is solid, the lower one dashed, also in the mirror.
TEST(DMGdiOverlayPainter, ArcsOfCupsKeepTheirPlaceInAMirror) {
    DMCupWearMeasurementAnnotation wear(std::array<POINT, 3>{{{90, 100}, {110, 100}, {100, 110}}},
                                        std::array<POINT, 3>{{{40, 100}, {160, 100}, {100, 40}}}, {});
    wear.SetCupOpeningLine({20, 100}, {180, 100});
    for (const bool mirrored : {false, true}) {
        Canvas canvas;
        if (mirrored)
            canvas.state.GetTransformation().MirrorAbout(100);
        canvas.Paint(wear);
        const auto countPainted = [&](int top, int bottom) {
            int count = 0;
            for (int y = top; y < bottom; ++y)
                count += canvas.GetColor(100 + static_cast<int>(std::sqrt(3600 - (y - 100) * (y - 100))), y) != ground;
            return count;
        };
        EXPECT_GT(countPainted(60, 95), countPainted(106, 141) * 5 / 4) << mirrored;
    }
}

// As of damaged records, at the largest zoom
TEST(DMGdiOverlayPainter, PaintsWhatLiesFarAway) {
    Canvas canvas;
    canvas.state.SetZoomFactor(32);
    canvas.settings.outlineMode = OutlineMode::All;
    constexpr LONG far = std::numeric_limits<LONG>::max();
    for (const double thickness : {1.0, 3.0}) {
        const std::unique_ptr<DMAnnotation> annotations[] = {
            std::make_unique<DMLineAnnotation>(POINT{-far, -far}, POINT{far, far}, true),
            std::make_unique<DMCircleAnnotation>(Circle{{far, far}, 1e12}, true),
            std::make_unique<DMCircleAnnotation>(Circle{{100'000, 3}, 100'000}, true),
            std::make_unique<DMRectangleAnnotation>(RECT{-far, -far, far, far}, true),
            std::make_unique<DMEllipseAnnotation>(POINT{100, 100}, 1e10, 1e10, 1, true),
            std::make_unique<DMTextAnnotation>(std::string(3000, 'm'), POINT{-far, 3}, true),
        };
        for (const auto& annotation : annotations) {
            annotation->SetLineThickness(thickness);
            canvas.Paint(*annotation);
        }
    }
    // Endless lines leave the view at both sides, however thick they are.
    for (const double thickness : {1.0, 2.0, 3.0})
        for (const LONG distance : {10'000, far}) {
            DMLineAnnotation line({-distance, 3}, {distance, 3}, true);
            line.SetLineThickness(thickness);
            canvas.Paint(line);
            EXPECT_EQ(canvas.GetColor(0, 96), green) << thickness << ' ' << distance;
            EXPECT_EQ(canvas.GetColor(199, 96), green) << thickness << ' ' << distance;
        }
}
