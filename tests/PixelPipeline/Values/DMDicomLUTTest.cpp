#include "PixelPipeline/Values/DMDicomLUT.h"

#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

DMDicomLUT ReadTable(std::uint32_t sequenceTag, const Words& descriptor, const Words& entries) {
    DMDataset dataset;
    PutTable(dataset, sequenceTag, descriptor, entries);
    DMDicomLUT lut(tag::LUTDescriptor, tag::LUTData, sequenceTag);
    lut.Read(dataset);
    return lut;
}

std::vector<int> GetEntries(const DMDicomLUT& lut) {
    std::vector<int> entries;
    for (int i = 0; i < lut.GetCount(); ++i)
        entries.push_back(lut.GetEntry(i));
    return entries;
}

} // namespace

TEST(DMDicomLUT, KeepsOneEntryOfThePlateausOfWindowTables) {
    const auto lut = ReadTable(tag::VOILUTSequence, {7, 100, 16}, {0, 0, 0, 10, 20, 30, 30});
    EXPECT_THAT(GetEntries(lut), ElementsAre(0, 10, 20, 30));
    EXPECT_EQ(lut.GetFirstMapped(), 102);
    EXPECT_EQ(lut.GetSmallest(), 0);
    EXPECT_EQ(lut.GetLargest(), 30);

    EXPECT_TRUE(ReadTable(tag::VOILUTSequence, {3, 0, 16}, {5, 5, 5}).IsEmpty());
    EXPECT_EQ(ReadTable(tag::ModalityLUTSequence, {3, 0, 16}, {5, 5, 5}).GetCount(), 3);
}

TEST(DMDicomLUT, LooksUpSignedAndUnsignedValues) {
    const auto lut = ReadTable(tag::ModalityLUTSequence, {3, static_cast<std::uint16_t>(-1), 16}, {7, 8, 9});
    EXPECT_EQ(lut.LookupSigned(-2), 0);
    EXPECT_EQ(lut.LookupSigned(-1), 7);
    EXPECT_EQ(lut.LookupSigned(1), 9);
    EXPECT_EQ(lut.LookupSigned(2), 65535);
    EXPECT_EQ(lut.Lookup(1), 0);
    EXPECT_EQ(lut.Lookup(65535), 7);
}

TEST(DMDicomLUT, ReadsEntriesOfEightBits) {
    EXPECT_THAT(GetEntries(ReadTable(tag::ModalityLUTSequence, {3, 0, 8}, {1, 2, 3})), ElementsAre(1, 2, 3));
    EXPECT_THAT(GetEntries(ReadTable(tag::ModalityLUTSequence, {3, 0, 8}, {0x0201, 0x0003})), ElementsAre(1, 2, 3));
}

TEST(DMDicomLUT, ReadsPalettesInSegments) {
    const auto read = [](const Words& descriptor, const Words& segments) {
        DMDataset dataset;
        PutWords(dataset, tag::RedPaletteColorLookupTableDescriptor, descriptor);
        PutWords(dataset, 0x00281221, segments);
        DMDicomLUT lut(tag::RedPaletteColorLookupTableDescriptor, tag::RedPaletteColorLookupTableData);
        lut.Read(dataset);
        return GetEntries(lut);
    };
    // Two values, a line of four up to 900, the first segment again; then there is nothing
    EXPECT_THAT(read({9, 0, 16}, {0, 2, 100, 500, 1, 4, 900, 2, 1, 0, 0}),
                ElementsAre(100, 500, 600, 700, 800, 900, 100, 500, 0));
    // The line again, from where the table ends by then
    EXPECT_THAT(read({5, 0, 16}, {0, 1, 600, 1, 2, 800, 2, 1, 6, 0}), ElementsAre(600, 700, 800, 800, 800));
    // With two numbers in a word
    EXPECT_THAT(read({4, 0, 8}, {0x0100, 0x0110, 0x2002, 0x0102, 0, 0}), ElementsAre(0x1000, 0x1800, 0x2000, 0x1000));
    EXPECT_THAT(read({2, 0, 16}, {1, 9, 900}), ElementsAre(0, 0)) << "a line from nowhere";
    EXPECT_THAT(read({2, 0, 16}, {0, 9, 900}), ElementsAre(900, 0)) << "cut off";
}

TEST(DMDicomLUT, SurvivesDamagedTables) {
    EXPECT_TRUE(ReadTable(tag::ModalityLUTSequence, {3, 0}, {1, 2, 3}).IsEmpty());
    EXPECT_TRUE(ReadTable(tag::ModalityLUTSequence, {3, 0, 16}, {}).IsEmpty());
    EXPECT_THAT(GetEntries(ReadTable(tag::ModalityLUTSequence, {5, 0, 99}, {1, 2})), ElementsAre(1, 2, 0, 0, 0));
    const auto largest = ReadTable(tag::ModalityLUTSequence, {0, 0, 16}, {1, 2});
    EXPECT_EQ(largest.GetCount(), 65536);
    EXPECT_EQ(largest.GetEntry(65535), 0);
}
