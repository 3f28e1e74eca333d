#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// What the pipeline says of missing pixels, with the row in which they begin
std::string Report(int row) {
    return "Win32 Exception in DMPixelPipelineImplementation::Process\nImage: 1.2.3\nRow: " + std::to_string(row) +
           '\n';
}

} // namespace

TEST(DamagedImages, ShowAsManyPixelsAsThereAre) {
    const std::string image = "1234/1234/1234/1234";
    const struct {
        const char* what;
        std::size_t samples;
        int quarterTurns;
        const char* picture;
        int row;
    } cases[] = {
        {"half of them", 8, 0, "1234/1234/0000/0000", 2},
        {"and part of a row", 9, 0, "1234/1234/1000/0000", 2},
        {"turned", 9, 1, "0111/0022/0033/0044", 2},
        {"one", 1, 2, "0000/0000/0000/0001", 0},
    };
    for (const auto& [what, samples, quarterTurns, picture, row] : cases) {
        auto dataset = DigitImage(image);
        Words words(16);
        const auto all = dataset->GetPixelData();
        words.assign(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(samples));
        PutWords(*dataset, tag::PixelData, words);
        const LoadedFrame frame(std::move(dataset));
        testing::internal::CaptureStderr();
        EXPECT_EQ(RenderDigits(frame, {.orientation = {quarterTurns}}), picture) << what;
        EXPECT_EQ(testing::internal::GetCapturedStderr(), Report(row)) << what;
    }
}

TEST(DamagedImages, ShowNothingOfFramesThatAreNotThere) {
    auto dataset = DigitImage("12/34", {{tag::NumberOfFrames, "9"}});
    const LoadedFrame frame(std::move(dataset), 9);
    testing::internal::CaptureStderr();
    EXPECT_EQ(RenderDigits(frame), "00/00");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), Report(0));
}

TEST(DamagedImages, ShowNothingOfPlanesThatAreNotThere) {
    const Values rgb = {
        {tag::SamplesPerPixel, "3"}, {tag::PhotometricInterpretation, "RGB"}, {tag::PlanarConfiguration, "1"}};
    testing::internal::CaptureStderr();
    const LoadedFrame frame(GrayImage(2, 1, {0x10, 0x20, 0x30, 0x40, 0x50}, rgb));
    EXPECT_EQ(GetSamples(Render(frame)), (std::vector{5, 3, 1, 0, 0, 0}));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), Report(0));
}

TEST(DamagedImages, WithImpossibleHeadersDoNoHarm) {
    const Values cases[] = {
        {{tag::Columns, "0"}},
        {{tag::Rows, "0"}},
        {{tag::Columns, "0"}, {tag::Rows, "0"}},
        {{tag::Columns, "65535"}, {tag::Rows, "1"}},
        {{tag::BitsAllocated, "0"}, {tag::BitsStored, "0"}, {tag::HighBit, "0"}},
        {{tag::BitsAllocated, "1"}},
        {{tag::BitsAllocated, "65535"}, {tag::BitsStored, "65535"}, {tag::HighBit, "65535"}},
        {{tag::BitsStored, "65535"}, {tag::HighBit, "3"}, {tag::PixelRepresentation, "1"}},
        {{tag::SamplesPerPixel, "0"}},
        {{tag::SamplesPerPixel, "2"}},
        {{tag::SamplesPerPixel, "65535"}},
        {{tag::SamplesPerPixel, "3"}, {tag::BitsStored, "65535"}},
        {{tag::PhotometricInterpretation, "PALETTE COLOR"}},
        {{tag::WindowWidth, "-1e300"}, {tag::WindowCenter, "1e300"}},
        {{tag::WindowWidth, "1e-300"}, {tag::WindowCenter, "1e300"}},
        {{tag::WindowWidth, "1e300"}, {tag::RescaleSlope, "-1e300"}, {tag::RescaleIntercept, "1e300"}},
    };
    for (const Values& values : cases) {
        const LoadedFrame frame(GrayImage(2, 2, {1, 2, 3, 4}, values));
        const SIZE size = frame.GetFrame().GetImageSize();
        const bool hasPixels = size.cx > 0 && size.cy > 0;
        testing::internal::CaptureStderr();
        for (int turns = 0; turns < 4; ++turns)
            for (int reduction = 0; reduction < 3; ++reduction)
                EXPECT_EQ(Render(frame, {.orientation = {turns}, .reduction = reduction}).IsValid(), hasPixels)
                    << values[0].second;
        DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 0);
        testing::internal::GetCapturedStderr();
    }
}
