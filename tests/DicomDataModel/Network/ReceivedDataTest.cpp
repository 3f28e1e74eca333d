#include "DicomDataModel/Network/ReceivedData.h"

#include "DicomDataModel/Network/DicomInput.h"
#include "DicomDataModel/RawDicom.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gtest/gtest.h>

TEST(ReceivedData, IsReadAcrossTheBordersOfItsBlocks) {
    constexpr std::size_t megabyte = 1024 * 1024, header = 8;
    std::string pixels(50 * megabyte, '\0');
    for (std::size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<char>(i * i / 4096);
    // The second element begins 4 bytes before the end of the first block.
    const std::string bytes = test::Element(0x00281201, std::string(16 * megabyte - header - 4, 'r')) +
                              test::Element(0x00281202, "gg") + test::Element(0x7FE00010, pixels);

    ReceivedData data;
    for (int image = 0; image < 2; ++image) {
        const auto all = test::AsBytes(bytes);
        constexpr std::size_t fragment = 100'001;
        for (std::size_t begin = 0; begin < all.size(); begin += fragment)
            data.Append(all.subspan(begin, std::min(fragment, all.size() - begin)));
        DcmDataset dataset;
        ASSERT_TRUE(ReadDicomDataset(data, EXS_LittleEndianImplicit, dataset).good());
        const Uint16* words = nullptr;
        unsigned long count = 0;
        EXPECT_TRUE(dataset.findAndGetUint16Array(DcmTagKey(0x0028, 0x1202), words, &count).good());
        EXPECT_EQ(count, 1u);
        ASSERT_TRUE(dataset.findAndGetUint16Array(DCM_PixelData, words, &count).good());
        ASSERT_EQ(count * 2, pixels.size());
        EXPECT_EQ(std::memcmp(words, pixels.data(), pixels.size()), 0);
        data.Clear();
    }
}
