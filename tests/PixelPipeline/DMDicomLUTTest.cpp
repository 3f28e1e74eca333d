#include "PixelPipeline/DMDicomLUT.h"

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

TEST(DMDicomLUT, LosesThePlateausOfWindowTables) {
    const auto lut = ReadTable(tag::VOILUTSequence, {7, 100, 16}, {0, 0, 0, 10, 20, 30, 30});
    EXPECT_THAT(GetEntries(lut), ElementsAre(10, 20));
    EXPECT_EQ(lut.GetFirstMapped(), 103);
    EXPECT_EQ(lut.GetSmallest(), 10);
    EXPECT_EQ(lut.GetLargest(), 20);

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

TEST(DMDicomLUT, SurvivesDamagedTables) {
    EXPECT_TRUE(ReadTable(tag::ModalityLUTSequence, {3, 0}, {1, 2, 3}).IsEmpty());
    EXPECT_TRUE(ReadTable(tag::ModalityLUTSequence, {3, 0, 16}, {}).IsEmpty());
    EXPECT_THAT(GetEntries(ReadTable(tag::ModalityLUTSequence, {5, 0, 99}, {1, 2})), ElementsAre(1, 2, 0, 0, 0));
    const auto largest = ReadTable(tag::ModalityLUTSequence, {0, 0, 16}, {1, 2});
    EXPECT_EQ(largest.GetCount(), 65536);
    EXPECT_EQ(largest.GetEntry(65535), 0);
}
