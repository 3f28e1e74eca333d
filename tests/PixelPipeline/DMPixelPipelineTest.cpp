#include "PixelPipeline/DMPixelPipeline.h"

#include "LumedraInfrastructure/Errors/DMException.h"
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

    auto palette = GrayImage(2, 2, {0x0605, 0x0807}, with({{tag::PhotometricInterpretation, "PALETTE COLOR"}}));
    PutWords(*palette, tag::RedPaletteColorLookupTableDescriptor, {3, 5, 16});
    PutWords(*palette, tag::RedPaletteColorLookupTableData, {0x1100, 0x2200, 0x3300});
    PutWords(*palette, tag::GreenPaletteColorLookupTableDescriptor, {3, 5, 8}); // a byte in each word
    PutWords(*palette, tag::GreenPaletteColorLookupTableData, {0x44, 0x55, 0x66});
    PutWords(*palette, tag::BluePaletteColorLookupTableDescriptor, {3, 5, 8}); // two bytes in each word
    PutWords(*palette, tag::BluePaletteColorLookupTableData, {0x8877, 0x0099});
    const LoadedFrame frame(std::move(palette));
    EXPECT_THAT(GetSamples(Render(frame, {.orientation = {1}})),
                ElementsAre(0x99, 0x66, 0x33, 0x77, 0x44, 0x11, 0x99, 0x66, 0x33, 0x88, 0x55, 0x22));
}

TEST(DMPixelPipeline, FindsADefaultWindow) {
    const Values stored = {{tag::WindowCenter, "40\\300"}, {tag::WindowWidth, "400\\1500"}};
    const Values signedPixels = {{tag::PixelRepresentation, "1"}};
    const struct {
        const char* what;
        Values values;
        Words samples;
        DMWindowLevel window;
    } cases[] = {
        {"the stored one", stored, {100, 700, 3000}, {40, 400}},
        {"from the darkest to the brightest pixel", {}, {100, 700, 3000}, {1550, 2900}},
        {"likewise, when the width is none", {{tag::WindowWidth, "0"}}, {100, 700, 3000}, {1550, 2900}},
        {"signed", signedPixels, {0x0FFF, 0x0800, 101}, {-973.5, 2149}},
        {"rescaled", {{tag::RescaleSlope, "-2"}, {tag::RescaleIntercept, "10"}}, {100, 3000}, {-3090, 5800}},
        {"all that the bits can hold, when the pixels are equal", {}, {7, 7}, {2047.5, 4095}},
    };
    for (const auto& [what, values, samples, window] : cases) {
        const LoadedFrame frame(GrayImage(static_cast<int>(samples.size()), 1, samples, values));
        EXPECT_EQ(DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow(), window) << what;
    }
}

TEST(DMPixelPipeline, LeavesPaddingOutOfTheDefaultWindow) {
    auto dataset = GrayImage(4, 1, {100, 700, 2500, 3000});
    PutWords(*dataset, tag::LargestImagePixelValue, {4095}); // headers are often wrong about it
    PutWords(*dataset, tag::PixelPaddingValue, {3000});
    const LoadedFrame one(std::make_unique<DcmDataset>(*dataset->GetDcmDataset()));
    EXPECT_EQ(DMPixelPipeline(one.GetFrame()).ComputeDefaultWindow(), DMWindowLevel(1300, 2400));
    PutWords(*dataset, tag::PixelPaddingRangeLimit, {2000});
    const LoadedFrame several(std::move(dataset));
    EXPECT_EQ(DMPixelPipeline(several.GetFrame()).ComputeDefaultWindow(), DMWindowLevel(400, 600));
}

namespace {

// Images of one series, in the order in which they came
class Series {
public:
    explicit Series(const std::string& modality) { series.SetAttributeValue(tag::Modality, modality); }

    DMWindowLevel FindWindow(int number, const Words& samples, Values values = {}) {
        values.emplace_back(tag::InstanceNumber, std::to_string(number));
        auto image = std::make_unique<DMImage>();
        image->SetDataset(GrayImage(static_cast<int>(samples.size()), 1, samples, values));
        series.AddChild(std::move(image));
        auto& added = dynamic_cast<DMImage&>(*series.GetChildren().back());
        added.ValidateDataset();
        return DMPixelPipeline(DMFrame(&added, 1)).ComputeDefaultWindow();
    }

private:
    DMDicomTreeElement series{level::Series};
};

} // namespace

TEST(DMPixelPipeline, SlicesShareTheWindowOfTheMiddleOne) {
    Series slices("MR");
    EXPECT_EQ(slices.FindWindow(1, {100, 110}), DMWindowLevel(105, 10)) << "which is all there is";
    slices.FindWindow(5, {100, 900});
    slices.FindWindow(3, {100, 200});
    EXPECT_EQ(slices.FindWindow(2, {100, 110}), DMWindowLevel(150, 100));
    EXPECT_EQ(slices.FindWindow(4, {0, 4000}), DMWindowLevel(150, 100));
    EXPECT_EQ(slices.FindWindow(6, {0, 1}, {{tag::WindowCenter, "40"}, {tag::WindowWidth, "80"}}),
              DMWindowLevel(40, 80));
    EXPECT_EQ(slices.FindWindow(7, {100, 900}, {{tag::BitsStored, "10"}, {tag::HighBit, "9"}}), DMWindowLevel(500, 800))
        << "another kind of picture";

    Series withEmptySlice("MR");
    withEmptySlice.FindWindow(1, {100, 200});
    EXPECT_EQ(withEmptySlice.FindWindow(2, {7, 7}), DMWindowLevel(150, 100));
}

// Their scanner names another one for each, up to its hottest pixel.
TEST(DMPixelPipeline, TheSameUptakeIsEquallyBrightInAllSlicesOfPet) {
    Series slices("PT");
    slices.FindWindow(2, {0, 500}, {{tag::WindowCenter, "250"}, {tag::WindowWidth, "500"}});
    slices.FindWindow(1, {0, 20}, {{tag::WindowCenter, "10"}, {tag::WindowWidth, "20"}});
    EXPECT_EQ(slices.FindWindow(3, {0, 900}, {{tag::WindowCenter, "450"}, {tag::WindowWidth, "900"}}),
              DMWindowLevel(250, 500));
}

TEST(DMPixelPipeline, AWindowThatAllSlicesOfPetHaveIsTheirs) {
    const Values stored{{tag::WindowCenter, "15000"}, {tag::WindowWidth, "30000"}};
    Series slices("PT");
    for (const int number : {2, 1, 3}) // cold ones, too
        EXPECT_EQ(slices.FindWindow(number, {0, 4000}, stored), DMWindowLevel(15000, 30000));
}

TEST(DMPixelPipeline, EachRadiographHasItsOwnWindow) {
    Series radiographs("CR");
    EXPECT_EQ(radiographs.FindWindow(1, {200, 1200}), DMWindowLevel(700, 1000));
    EXPECT_EQ(radiographs.FindWindow(2, {2200, 4000}), DMWindowLevel(3100, 1800));
}
