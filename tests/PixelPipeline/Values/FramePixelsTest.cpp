#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

// The ways in which data sets store pixels, but for the usual ones

TEST(FramePixels, OfOneBitAreBlackAndWhite) {
    const Values oneBit = {
        {tag::BitsAllocated, "1"}, {tag::BitsStored, "1"}, {tag::HighBit, "0"}, {tag::NumberOfFrames, "2"}};
    const auto image = [&] { return GrayImage(3, 3, {0b0101'1000'1011'0111, 0b11}, oneBit); };
    EXPECT_THAT(GetSamples(Render(LoadedFrame(image()))), ElementsAre(255, 255, 255, 0, 255, 255, 0, 255, 0));
    const LoadedFrame second(image(), 2); // begins in the middle of a byte
    EXPECT_THAT(GetSamples(Render(second)), ElementsAre(0, 0, 255, 255, 0, 255, 0, 255, 255));
    EXPECT_THAT(GetSamples(Render(second, {.invert = true})), ElementsAre(255, 255, 0, 0, 255, 0, 255, 0, 0));
    EXPECT_EQ(DMPixelPipeline(second.GetFrame()).GetModalityValue(0, 2), 1);
    const LoadedFrame allWhite(GrayImage(3, 1, {0xFFFF}, oneBit));
    EXPECT_THAT(GetSamples(Render(allWhite)), ElementsAre(255, 255, 255));
}

TEST(FramePixels, OfWhichTwoShareTheirColour) {
    const auto render = [](const char* interpretation, const Words& bytes) {
        return GetSamples(Render(LoadedFrame(GrayImage(2, 1, bytes,
                                                       {{tag::PhotometricInterpretation, interpretation},
                                                        {tag::SamplesPerPixel, "3"},
                                                        {tag::PlanarConfiguration, "0"},
                                                        {tag::BitsAllocated, "8"},
                                                        {tag::BitsStored, "8"},
                                                        {tag::HighBit, "7"}}))));
    };
    const auto expected = render("YBR_FULL", {0x5040, 0x6060, 0x6050});
    EXPECT_THAT(expected, ElementsAre(0, 103, 19, 11, 135, 51));
    EXPECT_EQ(render("YBR_FULL_422", {0x6040, 0x6050}), expected);
    EXPECT_EQ(render("YBR_FULL_422", {0x5040, 0x6060, 0x6050}), expected) << "in name only";
}

TEST(FramePixels, MayHaveTheirValueInTheUpperBits) {
    const Values upperBits = {{tag::HighBit, "15"}, {tag::PixelRepresentation, "1"}};
    auto dataset = GrayImage(3, 1, {0x0A00, 0x0A1F, 0xFFF0}, upperBits);
    dataset->SetUint16(0x60000102, 0); // an overlay in the lowest bit
    const LoadedFrame frame(std::move(dataset));
    const DMPixelPipeline pipeline(frame.GetFrame());
    EXPECT_EQ(pipeline.GetModalityValue(0, 0), 160);
    EXPECT_EQ(pipeline.GetModalityValue(0, 1), 161);
    EXPECT_EQ(pipeline.GetModalityValue(0, 2), -1);
    EXPECT_THAT(GetSamples(Render(frame, {.window = {128, 256}})), ElementsAre(159, 255, 0));
}

TEST(FramePixels, MayHaveTheirBitsCountedFromOne) {
    const Values counted = {{tag::BitsAllocated, "8"}, {tag::BitsStored, "8"}, {tag::HighBit, "8"}};
    const LoadedFrame frame(GrayImage(2, 1, {0xFF03}, counted));
    EXPECT_EQ(DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 0), 3);
    EXPECT_EQ(DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 1), 255);
}
