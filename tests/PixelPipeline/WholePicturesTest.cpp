#include "PixelPipeline/SmallImage.h"
#include "comparison/ForeignPicture.h"
#include "samples/SampleStudies.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <random>

// Whole pictures have to look as the toolkit's own converter makes them.

namespace {

using Options = std::vector<std::string>;

// With the converter's options, or with the pipeline's default window when there are none.
int CompareWithConverter(std::unique_ptr<DMDataset> dataset, Options options = {}) {
    const LoadedFrame frame(std::move(dataset));
    if (options.empty()) {
        const DMWindowLevel window = DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow();
        options = {"+Ww", std::to_string(window.GetCenter()), std::to_string(window.GetWidth())};
    }
    const QImage expected = test::ConvertToPicture(*frame.GetFrame().GetDataset()->GetDcmDataset(), options);
    return test::CompareShades(Render(frame).GetGdiplusBitmap().convertToFormat(QImage::Format_RGB888), expected);
}

Words Count(std::uint16_t first, std::size_t count) {
    Words words(count);
    std::iota(words.begin(), words.end(), first);
    return words;
}

// All 4096 values, row by row
std::unique_ptr<DMDataset> AllValues(const Values& values) {
    return GrayImage(64, 64, Count(0, 4096), values);
}

// From 0 to 4095, as films react to light
Words FilmCurve() {
    Words curve;
    for (int i = 0; i < 4096; ++i)
        curve.push_back(static_cast<std::uint16_t>(4095 * (0.5 - 0.5 * std::cos(i * M_PI / 4095))));
    return curve;
}

// Black up to a value, white from another one on
Words BoneWindow() {
    Words curve;
    for (int i = 0; i < 4096; ++i)
        curve.push_back(static_cast<std::uint16_t>(std::clamp((i - 1000) * 10, 0, 4095)));
    return curve;
}

} // namespace

TEST(WholePictures, OfAllModalities) {
    const samples::Examination small{.matrix = 256, .images = 2};
    const std::pair<const char*, samples::Images> studies[] = {
        {"CT", samples::CtThorax(small)}, {"MR", samples::MrBrain(small)},     {"CR", samples::CrThorax(small)},
        {"DX", samples::DxThorax(small)}, {"MG", samples::Mammography(small)}, {"XA", samples::Angiography(small)},
    };
    for (const auto& [modality, images] : studies)
        EXPECT_LE(CompareWithConverter(std::make_unique<DMDataset>(images.back()())), 1) << modality;
    EXPECT_EQ(CompareWithConverter(std::make_unique<DMDataset>(samples::Ultrasound(small).back()()), {"-W"}), 0);
}

TEST(WholePictures, OfAllGrayStages) {
    EXPECT_LE(CompareWithConverter(AllValues({{tag::PhotometricInterpretation, "MONOCHROME1"}})), 1);
    EXPECT_LE(CompareWithConverter(AllValues(
                  {{tag::WindowCenter, "-100"}, {tag::WindowWidth, "3000"}, {tag::PixelRepresentation, "1"}})),
              1);
    // The converter takes all values for whole ones.
    EXPECT_LE(CompareWithConverter(AllValues({{tag::WindowCenter, "180"},
                                              {tag::WindowWidth, "400"},
                                              {tag::RescaleSlope, "0.1"},
                                              {tag::RescaleIntercept, "-20.5"}})),
              2);

    auto modality = AllValues({{tag::WindowCenter, "2000"}, {tag::WindowWidth, "1500"}});
    PutTable(*modality, tag::ModalityLUTSequence, {4096, 0, 12}, FilmCurve());
    EXPECT_LE(CompareWithConverter(std::move(modality)), 1);

    for (const Words& curve : {FilmCurve(), BoneWindow()}) {
        auto voi = AllValues({});
        PutTable(*voi, tag::VOILUTSequence, {4096, 0, 12}, curve);
        EXPECT_LE(CompareWithConverter(std::move(voi), {"+Wl", "1"}), 1);
    }
}

TEST(WholePictures, OfAllKindsOfColours) {
    auto palette =
        GrayImage(16, 16, Count(0, 256),
                  {{tag::PhotometricInterpretation, "PALETTE COLOR"}, {tag::BitsStored, "8"}, {tag::HighBit, "7"}});
    std::uint32_t data = tag::RedPaletteColorLookupTableData;
    for (const std::uint32_t descriptor :
         {tag::RedPaletteColorLookupTableDescriptor, tag::GreenPaletteColorLookupTableDescriptor,
          tag::BluePaletteColorLookupTableDescriptor}) {
        PutWords(*palette, descriptor, {256, 0, 16});
        Words colour = Count(0, 256);
        for (auto& entry : colour)
            entry = static_cast<std::uint16_t>(entry * 257 ^ data << 8);
        PutWords(*palette, data++, colour);
    }
    EXPECT_EQ(CompareWithConverter(std::move(palette), {"-W"}), 0);

    Words samples(3 * 64 * 32);
    std::ranges::generate(samples,
                          [random = std::minstd_rand()]() mutable { return static_cast<std::uint16_t>(random()); });
    for (const char* interpretation : {"YBR_FULL", "YBR_FULL_422"}) {
        // The converter cuts off each term of its sums.
        EXPECT_LE(CompareWithConverter(GrayImage(64, 64, samples,
                                                 {{tag::PhotometricInterpretation, interpretation},
                                                  {tag::SamplesPerPixel, "3"},
                                                  {tag::PlanarConfiguration, "0"},
                                                  {tag::BitsAllocated, "8"},
                                                  {tag::BitsStored, "8"},
                                                  {tag::HighBit, "7"}}),
                                       {"-W"}),
                  2);
        samples.resize(64 * 64); // two neighbours share their colour
    }
}

TEST(WholePictures, WithOverlays) {
    constexpr std::uint32_t overlay = 0x60000000;
    auto dataset = AllValues({{overlay + 0x0040, "G"}, {overlay + 0x0050, "5\\-3"}, {overlay + 0x0102, "0"}});
    for (const auto& [element, value] : {std::pair{0x0010, 30}, {0x0011, 50}, {0x0100, 1}}) // rows, columns, bits
        dataset->SetUint16(overlay + element, static_cast<std::uint16_t>(value));
    Words marks = Count(0, 94);
    std::ranges::for_each(marks, [](auto& word) { word = static_cast<std::uint16_t>(word * 9973); });
    PutWords(*dataset, overlay + 0x3000, marks);
    EXPECT_LE(CompareWithConverter(std::move(dataset)), 1);
}
