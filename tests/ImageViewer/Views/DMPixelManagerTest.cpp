#include "ImageViewer/Views/DMPixelManager.h"

#include "ImageViewer/Thumbnails/DMThumbnailPool.h"
#include "ImageViewer/VideoOutputs/MemoryDirectDraw.h"
#include "ImageViewer/Views/PictureWindow.h"
#include "LumedraDataModel/Monitors/DMMonitorSetting.h"
#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "Support/Waiting.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr QRgb black = qRgb(0, 0, 0);

// All pixels white
std::unique_ptr<DMDataset> WhiteImage(SIZE size, Values values = {}) {
    values.insert(values.end(), {{tag::WindowCenter, "128"}, {tag::WindowWidth, "256"}});
    return GrayImage(size.cx, size.cy, Words(static_cast<std::size_t>(size.cx * size.cy), 4000), values);
}

int CountPixels(const QImage& image, int darkest, int brightest) {
    int count = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            count += qGreen(image.pixel(x, y)) >= darkest && qGreen(image.pixel(x, y)) <= brightest;
    return count;
}

int CountWhite(const QImage& image) {
    return CountPixels(image, 250, 255);
}

int CountBlack(const QImage& image) {
    return CountPixels(image, 0, 0);
}

} // namespace

TEST(DMPixelManager, FillsTheViewportWithTheWholeImage) {
    const LoadedFrame frame(WhiteImage({100, 100}));
    PictureWindow window({104, 84}, frame.GetFrame());
    const QImage shown = window.Show();
    EXPECT_EQ(window.pixels.GetImageRect(), (RECT{12, 2, 92, 82}));
    EXPECT_EQ(CountWhite(shown), 80 * 80) << "without a black edge";
    window.pixels.SetViewportBorder(true);
    EXPECT_EQ(window.grab().toImage().pixel(1, 1), qRgb(250, 250, 250));
}

TEST(DMPixelManager, ShowsHighPixelsHigh) {
    const LoadedFrame frame(WhiteImage({100, 100}, {{tag::PixelAspectRatio, "2\\1"}}));
    PictureWindow window({204, 204}, frame.GetFrame());
    EXPECT_EQ(CountWhite(window.Show()), 100 * 200);
    window.state.Turn(90, window.state.GetMiddleOfPicture());
    EXPECT_EQ(CountWhite(window.Show()), 200 * 100);
}

TEST(DMPixelManager, EachChangeIsSeen) {
    const LoadedFrame first(DigitImage("1")), second(DigitImage("5"));
    PictureWindow window({24, 24}, first.GetFrame());
    const auto getShade = [&] { return qRed(window.Show().pixel(12, 12)); };
    EXPECT_EQ(getShade(), 10);
    window.state.SetInverted(true);
    EXPECT_EQ(getShade(), 245);
    window.state.SetWindowLevel(64, 128);
    EXPECT_EQ(getShade(), 235);
    window.state.SetFrame(second.GetFrame());
    EXPECT_EQ(getShade(), 50);
    auto overlay = std::make_shared<DMOverlay>(OverlayType::Annotations);
    overlay->AddAnnotation(std::make_unique<DMLineAnnotation>(POINT{0, 0}, POINT{1, 1}, true));
    window.state.SetOverlay(OverlayType::Annotations, overlay);
    EXPECT_NE(getShade(), 50);
    window.state.ShowOverlay(OverlayType::Annotations, false);
    EXPECT_EQ(getShade(), 50);
}

TEST(DMPixelManager, LeadsTheWayToAnImageOutOfSight) {
    const LoadedFrame frame(WhiteImage({100, 100}));
    PictureWindow window({104, 104}, frame.GetFrame());
    window.state.PanBy(300, 0);
    const QImage shown = window.Show();
    EXPECT_EQ(CountWhite(shown), 0);
    EXPECT_EQ(shown.pixel(80, 52), qRgb(80, 190, 80));
    EXPECT_EQ(shown.pixel(20, 52), black);
    window.state.Fit();
    EXPECT_EQ(CountWhite(window.Show()), 100 * 100);
}

TEST(DMPixelManager, SaysWhyThereIsNoPicture) {
    PictureWindow window({400, 400});
    const QImage waiting = window.Show();
    EXPECT_LT(CountBlack(waiting), 400 * 400);
    window.pixels.MarkNoImage();
    const QImage none = window.Show();
    EXPECT_NE(none, waiting);
    window.pixels.MarkNoImage("The image has no pixels.");
    EXPECT_NE(window.Show(), none);
    const LoadedFrame frame(WhiteImage({100, 100}));
    window.state.SetFrame(frame.GetFrame());
    EXPECT_GT(CountWhite(window.Show()), 390 * 390);
    window.state.ReleaseFrame();
    EXPECT_EQ(window.Show(), waiting) << "for the next one";
}

TEST(DMPixelManager, DrawsLargeImagesWithFewerPixelsWhileTheMouseDrags) {
    auto& configuration = GetImageReductionConfiguration();
    const auto before = std::exchange(configuration, {.navigation = false,
                                                      .reductionLevel2 = true,
                                                      .reductionLevel1WidthHeight = 50,
                                                      .reductionLevel2WidthHeight = 90});
    // Only every second column is white, and these are left out.
    const auto countWhite = [](SIZE image, ReductionContext context) {
        Words samples(static_cast<std::size_t>(image.cx * image.cy));
        for (std::size_t i = 1; i < samples.size(); i += 2)
            samples[i] = 4000;
        const LoadedFrame frame(
            GrayImage(image.cx, image.cy, samples, {{tag::WindowCenter, "128"}, {tag::WindowWidth, "256"}}));
        PictureWindow window({34, 34}, frame.GetFrame());
        window.pixels.UpdateReductionLevel(context);
        const int count = CountBlack(window.Show());
        const auto showsAll = [&] { return CountBlack(window.Show()) < 34 * 34; };
        EXPECT_TRUE(test::ProcessEventsUntil(showsAll)) << "when the mouse stands still, button down or not";
        return count;
    };
    EXPECT_EQ(countWhite({60, 60}, ReductionContext::WindowLevel), 34 * 34);
    EXPECT_EQ(countWhite({60, 60}, ReductionContext::Panning), 34 * 34);
    EXPECT_LT(countWhite({60, 60}, ReductionContext::Navigation), 34 * 34) << "not wanted there";
    EXPECT_LT(countWhite({40, 40}, ReductionContext::Panning), 34 * 34) << "too small";
    EXPECT_EQ(countWhite({100, 100}, ReductionContext::Panning), 34 * 34);
    configuration = before;
}

TEST(ImageReduction, ThumbnailsAreDrawnWithFewerPixelsWhenTheUserWantsIt) {
    auto& configuration = GetImageReductionConfiguration();
    const auto before = std::exchange(configuration, {.reductionLevel1WidthHeight = 150});
    constexpr int side = 200;
    Words samples(side * side); // only every second column is white, and these are left out
    for (std::size_t i = 1; i < samples.size(); i += 2)
        samples[i] = 4000;
    const LoadedFrame frame(GrayImage(side, side, samples, {{tag::WindowCenter, "128"}, {tag::WindowWidth, "256"}}));
    for (const bool isWanted : {true, false}) {
        configuration.thumbnails = isWanted;
        const QImage thumbnail = RenderThumbnail(frame.GetFrame());
        ASSERT_FALSE(thumbnail.isNull());
        EXPECT_EQ(CountBlack(thumbnail) == thumbnail.width() * thumbnail.height(), isWanted);
    }
    configuration = before;
}

TEST(DMPixelManager, DrawsAsTheMonitorWantsIt) {
    const LoadedFrame frame(GrayImage(1, 1, {0x0010, 0x00FF},
                                      {{tag::SamplesPerPixel, "3"},
                                       {tag::PhotometricInterpretation, "RGB"},
                                       {tag::BitsAllocated, "8"},
                                       {tag::BitsStored, "8"},
                                       {tag::HighBit, "7"}}));
    const struct {
        const char* what;
        DMMonitorSettingInfo record;
        int bitsPerPixel;
        bool isGray;
    } cases[] = {
        {"by default", {}, 32, false},
        {"in gray scale", {.draw8Bits = true, .useDirectDraw = false}, 32, true},
        {"smoothly, which has colours", {.draw8Bits = true}, 32, false},
        {"likewise, fast", {.draw8Bits = true, .useDirectDraw = false, .useFast = true}, 32, true},
        {"on a monitor that has no colours", {}, 8, true},
    };
    for (auto [what, record, bitsPerPixel, isGray] : cases) {
        const ReplacedMonitors monitors({{1600, 1200}}, bitsPerPixel);
        record.name = "A";
        DMMonitorSetting settings;
        settings.AddOrReplace(record);
        ASSERT_TRUE(settings.Save());
        PictureWindow window({20, 20}, frame.GetFrame());
        const QColor shown = window.Show().pixelColor(10, 10);
        EXPECT_EQ(shown.red() == shown.green(), isGray) << what;
        EXPECT_EQ(window.state.GetOutputFlag(), isGray) << what;
    }
}

TEST(DMPixelManager, DoesWithoutAGraphicsCardThatFails) {
    MemoryDirectDraw card;
    card.screen.fill(Qt::black);
    const LoadedFrame frame(WhiteImage({100, 100}));
    PictureWindow window({104, 104}, frame.GetFrame());
    window.Show();
    EXPECT_EQ(CountWhite(card.screen), 100 * 100);
    card.isBroken = true;
    EXPECT_EQ(CountWhite(window.Show()), 100 * 100);
}
