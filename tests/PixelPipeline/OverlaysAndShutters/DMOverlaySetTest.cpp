#include "PixelPipeline/OverlaysAndShutters/DMOverlaySet.h"

#include "PixelPipeline/SmallImage.h"
#include "PixelPipeline/Values/FramePixels.h"

#include <gmock/gmock.h>
#include <set>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr std::uint32_t firstOverlay = 0x60000000, lastOverlay = 0x601E0000, curve = 0x50000000;

void PutOverlay(DMDataset& dataset, std::uint32_t group, const Words& words) {
    dataset.SetUint16(group + 0x0102, 0);
    PutWords(dataset, group + 0x3000, words);
}

std::set<int> FindMarks(const DMDataset& dataset, int row, int frame = 1) {
    std::set<int> columns;
    DMOverlaySet(dataset, FramePixels(dataset, frame), frame).FindMarks(row, [&](int column) {
        columns.insert(column);
    });
    return columns;
}

} // namespace

TEST(DMOverlaySet, RowsFollowEachOtherBitByBit) {
    auto dataset = GrayImage(513, 3, Words(3 * 513));
    Words words(97);
    words[32] = 0b11;   // the last pixel of row 0 and the first of row 1
    words[96] = 1 << 2; // the last one of the image
    PutOverlay(*dataset, firstOverlay, words);
    EXPECT_THAT(FindMarks(*dataset, 0), ElementsAre(512));
    EXPECT_THAT(FindMarks(*dataset, 1), ElementsAre(0));
    EXPECT_THAT(FindMarks(*dataset, 2), ElementsAre(512));
    EXPECT_THAT(FindMarks(*dataset, 3), IsEmpty());

    words.resize(50); // the data set is damaged
    PutOverlay(*dataset, firstOverlay, words);
    EXPECT_THAT(FindMarks(*dataset, 1), ElementsAre(0));
    EXPECT_THAT(FindMarks(*dataset, 2), IsEmpty());
}

TEST(DMOverlaySet, DrawsAllPlanesWhereTheyBelong) {
    auto dataset = DigitImage("1111/1111/1111/1111");
    PutOverlay(*dataset, firstOverlay, {0x8001});
    PutOverlay(*dataset, lastOverlay, {0b1101}); // 2 x 2 pixels, the upper left one at row 2, column 3
    dataset->SetUint16(lastOverlay + 0x0010, 2);
    dataset->SetUint16(lastOverlay + 0x0011, 2);
    dataset->SetValue(lastOverlay + 0x0050, "2\\3");
    const LoadedFrame frame(std::move(dataset));
    EXPECT_EQ(RenderDigits(frame), "#111/11#1/11##/111#");
    EXPECT_EQ(RenderDigits(frame, {.orientation = {.mirror = true}, .reduction = 1}), "11/#1");
    EXPECT_EQ(RenderDigits(frame, {.showOverlays = false}), "1111/1111/1111/1111");
}

TEST(DMOverlaySet, EachFrameHasItsOwnDrawing) {
    auto dataset = GrayImage(3, 1, Words(12), {{tag::NumberOfFrames, "4"}});
    PutOverlay(*dataset, firstOverlay, {0b100'001});
    EXPECT_THAT(FindMarks(*dataset, 0, 3), ElementsAre(0)) << "a single one is for all";
    dataset->SetValue(firstOverlay + 0x0015, "2");
    EXPECT_THAT(FindMarks(*dataset, 0, 1), ElementsAre(0));
    EXPECT_THAT(FindMarks(*dataset, 0, 2), ElementsAre(2));
    EXPECT_THAT(FindMarks(*dataset, 0, 3), IsEmpty());
    dataset->SetUint16(firstOverlay + 0x0051, 3);
    EXPECT_THAT(FindMarks(*dataset, 0, 2), IsEmpty());
    EXPECT_THAT(FindMarks(*dataset, 0, 3), ElementsAre(0));
    EXPECT_THAT(FindMarks(*dataset, 0, 4), ElementsAre(2));
}

TEST(DMOverlaySet, FindsOverlaysInTheSamples) {
    auto dataset = DigitImage("123");
    PutWords(*dataset, tag::PixelData, {11, 21 | 1 << 12, 31 | 1 << 15});
    dataset->SetUint16(firstOverlay + 0x0102, 12);
    const LoadedFrame frame(std::move(dataset));
    EXPECT_EQ(RenderDigits(frame), "1#3");
    EXPECT_EQ(RenderDigits(frame, {.showOverlays = false}), "123");
    EXPECT_EQ(DMPixelPipeline(frame.GetFrame()).GetModalityValue(0, 1), 21);
}

TEST(DMOverlaySet, DrawsCurvesOfTwoDimensions) {
    auto dataset = GrayImage(30, 40, Words(1200));
    dataset->SetUint16(curve + 0x0005, 2);
    dataset->SetUint16(curve + 0x0010, 3);
    dataset->SetUint16(curve + 0x0103, 0);
    PutWords(*dataset, curve + 0x3000, {10, 10, 20, 10, 20, 30});
    EXPECT_THAT(FindMarks(*dataset, 9), IsEmpty());
    EXPECT_THAT(FindMarks(*dataset, 10), ElementsAre(10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20));
    EXPECT_THAT(FindMarks(*dataset, 30), ElementsAre(20));

    PutWords(*dataset, curve + 0x3000, {0, 10, 65535, 20, 0, 10});
    EXPECT_THAT(FindMarks(*dataset, 10), SizeIs(30)) << "what lies beside the image would take long";

    dataset->SetUint16(curve + 0x0010, 6); // more points than there are
    EXPECT_THAT(FindMarks(*dataset, 10), IsEmpty());
    dataset->SetUint16(curve + 0x0005, 1);
    EXPECT_THAT(FindMarks(*dataset, 10), IsEmpty());
}
