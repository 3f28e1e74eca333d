#include "PixelPipeline/DMPixelPipeline.h"

#include "LumedraInfrastructure/DMException.h"
#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(DMPixelPipeline, ShowsStoredValuesThroughTheWindow) {
    const Values inverse = {{tag::PresentationLUTShape, "INVERSE"}};
    const Values monochrome1 = {{tag::PhotometricInterpretation, "MONOCHROME1"}};
    const Values both = {inverse[0], monochrome1[0]};
    const struct {
        const char* what;
        Values values;
        Words samples;
        std::vector<int> shades;
    } cases[] = {
        {"from 0 to 1 inclusive", {}, {0, 40, 239, 240, 4095}, {101, 127, 254, 255, 255}},
        {"rescaled", {{tag::RescaleIntercept, "-1024"}}, {0, 1064, 1500}, {0, 127, 255}},
        {"light is dark", monochrome1, {0, 40, 4095}, {154, 128, 0}},
        {"and for the presentation", inverse, {0, 40, 4095}, {154, 128, 0}},
        {"which do not cancel each other", both, {0, 40, 4095}, {154, 128, 0}},
        {"signed", {{tag::PixelRepresentation, "1"}}, {0x0FFF, 0x0F38, 40}, {101, 0, 127}},
        {"with other bits above the value", {{tag::PixelRepresentation, "1"}}, {0xFFFF, 0x5F38, 0xA028}, {101, 0, 127}},
        {"with a slope wider than the window", {{tag::RescaleSlope, "2000"}}, {0, 1}, {101, 255}},
    };
    for (const auto& [what, values, samples, shades] : cases) {
        const LoadedFrame frame(GrayImage(static_cast<int>(samples.size()), 1, samples, values));
        EXPECT_EQ(GetSamples(Render(frame, {.window = {40, 400}})), shades) << what;
    }
}

TEST(DMPixelPipeline, TurnsAndMirrors) {
    const LoadedFrame frame(DigitImage("123/456"));
    const struct {
        int quarterTurns;
        bool mirror;
        const char* picture;
    } cases[] = {
        {0, false, "123/456"}, {1, false, "41/52/63"}, {2, false, "654/321"}, {3, false, "36/25/14"},
        {0, true, "321/654"},  {1, true, "14/25/36"},  {2, true, "456/123"},  {3, true, "63/52/41"},
    };
    for (const auto& [quarterTurns, mirror, picture] : cases)
        EXPECT_EQ(RenderDigits(frame, {.orientation = {quarterTurns, mirror}}), picture)
            << quarterTurns << " quarter turns" << (mirror ? ", mirrored" : "");
}

TEST(DMPixelPipeline, ShowsTheDisplayedArea) {
    const LoadedFrame frame(DigitImage("1234/2345/3456/4567"));
    const struct {
        RECT area;
        int reduction;
        bool mirror;
        const char* picture;
    } cases[] = {
        {{1, 2, 3, 4}, 0, false, "45/56"},
        {{1, 2, 3, 4}, 0, true, "54/65"},
        {{0, 0, 4, 4}, 0, false, "1234/2345/3456/4567"},
        {{0, 0, 4, 4}, 1, false, "13/35"},
        {{0, 0, 4, 4}, 1, true, "42/64"}, // begins with the last column
        {{1, 1, 4, 4}, 1, false, "35/57"},
        {{0, 0, 4, 4}, 2, false, "1"},
        {{-5, -5, 90, 90}, 0, false, "1234/2345/3456/4567"},
        {{9, 9, 12, 12}, 0, false, ""},
        {{0, 0, 0, 0}, 0, false, ""},
    };
    for (const auto& [area, reduction, mirror, picture] : cases)
        EXPECT_EQ(RenderDigits(frame, {.orientation = {0, mirror}, .displayedArea = area, .reduction = reduction}),
                  picture);
}

TEST(DMPixelPipeline, RefusesImpossibleReductions) {
    const LoadedFrame frame(DigitImage("123/456/789"));
    EXPECT_THROW(Render(frame, {.reduction = 3}), DMException);
    EXPECT_THROW(Render(frame, {.reduction = -1}), DMException);
}

TEST(DMPixelPipeline, ShowsEachWindowAndInversionAnew) {
    const LoadedFrame frame(DigitImage("19"));
    DMPixelPipeline pipeline(frame.GetFrame());
    const auto render = [&](const DMPixelPipeline::View& view) {
        DMGdiplusBitmap bitmap;
        pipeline.Process(view, bitmap);
        return GetSamples(bitmap);
    };
    EXPECT_THAT(render({}), ElementsAre(10, 90));
    EXPECT_THAT(render({.invert = true}), ElementsAre(245, 165));
    EXPECT_THAT(render({.window = {64, 128}}), ElementsAre(20, 180));
    EXPECT_THAT(render({}), ElementsAre(10, 90));
}

TEST(DMPixelPipeline, ShowsTheRightFrame) {
    auto dataset = DigitImage("12/34", {{tag::NumberOfFrames, "3"}});
    PutWords(*dataset, tag::PixelData, {11, 21, 31, 41, 51, 61, 71, 81, 91, 11, 21, 31});
    const LoadedFrame frame(std::move(dataset), 3);
    EXPECT_EQ(RenderDigits(frame), "91/23");
}

TEST(DMPixelPipeline, ShowsColours) {
    const Values eightBits = {{tag::BitsAllocated, "8"}, {tag::BitsStored, "8"}, {tag::HighBit, "7"}};
    const auto with = [&](Values values) {
        values.insert(values.end(), eightBits.begin(), eightBits.end());
        return values;
    };
    const Values rgb = with({{tag::SamplesPerPixel, "3"}, {tag::PhotometricInterpretation, "RGB"}});
    const std::vector<int> blueGreenRed = {3, 2, 1, 6, 5, 4};

    const LoadedFrame interleaved(GrayImage(2, 1, {0x0201, 0x0403, 0x0605}, rgb));
    EXPECT_EQ(GetSamples(Render(interleaved)), blueGreenRed);

    Values planar = rgb;
    planar.push_back({tag::PlanarConfiguration, "1"});
    EXPECT_EQ(GetSamples(Render(LoadedFrame(GrayImage(2, 1, {0x0401, 0x0502, 0x0603}, planar)))), blueGreenRed);

    const Values deep = {{tag::SamplesPerPixel, "3"}, {tag::PhotometricInterpretation, "RGB"}};
    EXPECT_EQ(GetSamples(Render(LoadedFrame(GrayImage(2, 1, {0x10, 0x20, 0x30, 0x40, 0x50, 0x60}, deep)))),
              blueGreenRed);

    auto palette = GrayImage(2, 2, {0x0100, 0x0302}, with({{tag::PhotometricInterpretation, "PALETTE COLOR"}}));
    PutWords(*palette, tag::RedPaletteColorLookupTableDescriptor, {3, 0, 16});
    PutWords(*palette, tag::RedPaletteColorLookupTableData, {0x1100, 0x2200, 0x3300});
    PutWords(*palette, tag::GreenPaletteColorLookupTableDescriptor, {3, 0, 8}); // a byte in each word
    PutWords(*palette, tag::GreenPaletteColorLookupTableData, {0x44, 0x55, 0x66});
    PutWords(*palette, tag::BluePaletteColorLookupTableDescriptor, {3, 0, 8}); // two bytes in each word
    PutWords(*palette, tag::BluePaletteColorLookupTableData, {0x8877, 0x0099});
    const LoadedFrame frame(std::move(palette));
    EXPECT_THAT(GetSamples(Render(frame, {.orientation = {1}})),
                ElementsAre(0x99, 0x66, 0x33, 0x77, 0x44, 0x11, 0, 0, 0, 0x88, 0x55, 0x22));
}

TEST(DMPixelPipeline, FindsADefaultWindow) {
    const struct {
        const char* what;
        Values values;
        DMWindowLevel window;
    } cases[] = {
        {"the stored one", {{tag::WindowCenter, "40\\300"}, {tag::WindowWidth, "400\\1500"}}, {40, 400}},
        {"all that the bits can hold", {}, {2048, 4096}},
        {"likewise, when the width is none", {{tag::WindowCenter, "40"}, {tag::WindowWidth, "0"}}, {2048, 4096}},
        {"signed", {{tag::PixelRepresentation, "1"}}, {1023.5, 6143}},
        {"rescaled", {{tag::RescaleSlope, "-2"}, {tag::RescaleIntercept, "10"}}, {-4086, 8192}},
    };
    for (const auto& [what, values, window] : cases) {
        const LoadedFrame frame(GrayImage(1, 1, {0}, values));
        const auto found = DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow();
        EXPECT_TRUE(found == window) << what << ": " << found.GetDescription();
    }

    auto dataset = GrayImage(1, 1, {0}, {{tag::PixelRepresentation, "1"}});
    PutWords(*dataset, tag::SmallestImagePixelValue, {static_cast<std::uint16_t>(-100)});
    PutWords(*dataset, tag::LargestImagePixelValue, {300});
    const LoadedFrame frame(std::move(dataset));
    EXPECT_TRUE(DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow() == DMWindowLevel(100, 400));
}
