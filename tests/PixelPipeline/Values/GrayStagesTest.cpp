#include "PixelPipeline/Values/GrayStages.h"

#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>
#include <numeric>

using testing::ElementsAre;

namespace {

// Entries that rise from 0 by the step
Words Ramp(int count, int step) {
    Words entries;
    for (int i = 0; i < count; ++i)
        entries.push_back(static_cast<std::uint16_t>(i * step));
    return entries;
}

} // namespace

TEST(GrayStages, ModalityTableStandsInForTheRescaling) {
    auto dataset = GrayImage(4, 1, {5, 10, 109, 110}, {{tag::RescaleIntercept, "1000"}});
    PutTable(*dataset, tag::ModalityLUTSequence, {100, 10, 16}, Ramp(100, 10));
    const LoadedFrame frame(std::move(dataset));
    const DMPixelPipeline pipeline(frame.GetFrame());
    EXPECT_EQ(pipeline.GetModalityValue(0, 0), 0);
    EXPECT_EQ(pipeline.GetModalityValue(0, 1), 0);
    EXPECT_EQ(pipeline.GetModalityValue(0, 2), 990);
    EXPECT_EQ(pipeline.GetModalityValue(0, 3), 65535);
    EXPECT_TRUE(pipeline.ComputeDefaultWindow() == DMWindowLevel(495, 990));
}

TEST(GrayStages, FractionsOfTheModalityHaveShadesOfTheirOwn) {
    const Values values = {{tag::RescaleSlope, "0.01"}, {tag::WindowCenter, "40"}, {tag::WindowWidth, "4"}};
    const LoadedFrame frame(GrayImage(4, 1, {3900, 3950, 4000, 4050}, values));
    EXPECT_THAT(GetSamples(Render(frame)), ElementsAre(63, 95, 127, 159));
}

TEST(GrayStages, AngiographyIgnoresItsModalityTable) {
    auto dataset = GrayImage(1, 1, {50}, {{tag::SOPClassUID, "1.2.840.10008.5.1.4.1.1.12.1"}});
    PutTable(*dataset, tag::ModalityLUTSequence, {100, 0, 16}, Ramp(100, 10));
    const LoadedFrame frame(std::move(dataset));
    EXPECT_EQ(DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 0), 50);
}

TEST(GrayStages, WindowTableIsStretchedByTheWindow) {
    const Words samples = {99, 100, 228, 355, 356};
    auto dataset = GrayImage(5, 1, samples);
    PutTable(*dataset, tag::VOILUTSequence, {256, 100, 8}, Ramp(256, 1));
    const LoadedFrame frame(std::move(dataset));
    EXPECT_TRUE(DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow() == DMWindowLevel(228, 256));
    EXPECT_THAT(GetSamples(Render(frame)), ElementsAre(0, 0, 128, 255, 255));
    EXPECT_THAT(GetSamples(Render(frame, {.invert = true})), ElementsAre(255, 255, 127, 0, 0));
    EXPECT_THAT(GetSamples(Render(frame, {.window = {228, 512}})), ElementsAre(63, 64, 128, 191, 192));
}

// The rescaled values of a computed tomograph are signed, and so is the table's first value.
TEST(GrayStages, WindowTableFitsTheValuesOfTheModality) {
    auto dataset = GrayImage(2, 1, {1024, 1124}, {{tag::RescaleIntercept, "-1024"}});
    DMDataset item;
    auto descriptor = std::make_unique<DcmSignedShort>(DcmTag(0x0028, 0x3002, EVR_SS));
    constexpr Sint16 numbers[] = {200, -50, 16};
    descriptor->putSint16Array(numbers, std::size(numbers));
    item.GetDcmDataset()->insert(descriptor.release());
    PutWords(item, tag::LUTData, Ramp(200, 100));
    dataset->AddSequenceItem(tag::VOILUTSequence, item);
    const LoadedFrame frame(std::move(dataset));
    EXPECT_TRUE(DMPixelPipeline(frame.GetFrame()).ComputeDefaultWindow() == DMWindowLevel(50, 200));
    EXPECT_THAT(GetSamples(Render(frame)), ElementsAre(64, 192));
}

TEST(GrayStages, BothTablesFollowEachOther) {
    auto dataset = GrayImage(2, 1, {10, 60});
    PutTable(*dataset, tag::ModalityLUTSequence, {100, 0, 16}, Ramp(100, 2));
    PutTable(*dataset, tag::VOILUTSequence, {200, 0, 8}, Ramp(200, 1));
    EXPECT_THAT(GetSamples(Render(LoadedFrame(std::move(dataset)))), ElementsAre(25, 154));
}

TEST(GrayStages, PresentationTableComesLast) {
    auto dataset = DigitImage("09");
    Words falling = Ramp(256, 1);
    std::ranges::reverse(falling);
    PutTable(*dataset, tag::PresentationLUTSequence, {256, 0, 8}, falling);
    EXPECT_THAT(GetSamples(Render(LoadedFrame(std::move(dataset)))), ElementsAre(255, 165));
}
