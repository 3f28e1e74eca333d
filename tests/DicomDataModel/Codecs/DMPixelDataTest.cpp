#include "DicomDataModel/Codecs/DMPixelData.h"

#include "DicomDataModel/Codecs/DMIOBuffer.h"
#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/ServerProcess.h"

#include <dcmtk/dcmdata/dcpxitem.h>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

namespace {

using Bytes = std::vector<std::uint8_t>;
using testing::HasSubstr;

constexpr int columns = 37, rows = 21, frames = 10;
constexpr std::size_t frameSize = 2 * columns * rows;

// 12-bit pixels, another picture in each frame.
Bytes MakePixels() {
    Bytes pixels;
    for (int index = 0; index < columns * rows * frames; ++index) {
        const int value = (index / (columns * rows) * 300 + index % columns * index % 91) & 0xFFF;
        pixels.push_back(static_cast<std::uint8_t>(value));
        pixels.push_back(static_cast<std::uint8_t>(value >> 8));
    }
    return pixels;
}

std::unique_ptr<DcmDataset> MakeHeader(int frameCount = frames) {
    auto dataset = std::make_unique<DcmDataset>();
    dataset->putAndInsertString(DCM_SOPClassUID, UID_MultiframeGrayscaleWordSecondaryCaptureImageStorage);
    dataset->putAndInsertString(DCM_SOPInstanceUID, "1.2.3.4");
    dataset->putAndInsertString(DCM_PhotometricInterpretation, "MONOCHROME2");
    dataset->putAndInsertString(DCM_NumberOfFrames, std::to_string(frameCount).c_str());
    const std::pair<DcmTagKey, int> layout[] = {
        {DCM_Columns, columns}, {DCM_Rows, rows},  {DCM_SamplesPerPixel, 1},     {DCM_BitsAllocated, 16},
        {DCM_BitsStored, 12},   {DCM_HighBit, 11}, {DCM_PixelRepresentation, 0},
    };
    for (const auto& [tag, value] : layout)
        dataset->putAndInsertUint16(tag, static_cast<Uint16>(value));
    return dataset;
}

std::unique_ptr<DcmDataset> MakeNative() {
    auto dataset = MakeHeader();
    const Bytes pixels = MakePixels();
    dataset->putAndInsertUint16Array(DCM_PixelData, reinterpret_cast<const Uint16*>(pixels.data()), pixels.size() / 2);
    return dataset;
}

std::vector<Bytes> CompressFramesNow() {
    const std::unique_ptr<DcmDataset> native = MakeNative();
    DMPixelData* pixels = ReplacePixelData(*native);
    DMIOBuffer buffer(*pixels);
    buffer.SetMode(DMIOBuffer::Mode::Encode, DMCodecId::Jpeg2000);
    std::vector<Bytes> compressed;
    while (buffer.GetNextFragment()) {
        compressed.emplace_back(buffer.GetAvailable().begin(), buffer.GetAvailable().end());
        if (compressed.back().size() % 2 != 0)
            compressed.back().push_back(0); // as every value is filled up
    }
    return compressed;
}

Bytes CompressFrame(DcmDataset& image) {
    DMIOBuffer buffer(*ReplacePixelData(image));
    buffer.SetMode(DMIOBuffer::Mode::Encode, DMCodecId::Jpeg2000);
    EXPECT_TRUE(buffer.GetNextFragment());
    return {buffer.GetAvailable().begin(), buffer.GetAvailable().end()};
}

const std::vector<Bytes>& CompressFrames() {
    static const std::vector<Bytes> compressed = CompressFramesNow();
    return compressed;
}

// Puts the items, the first one being the offset table, into the data set as if it had been read so.
void PutItems(DcmDataset& dataset, const std::vector<Bytes>& items,
              E_TransferSyntax syntax = EXS_JPEG2000LosslessOnly) {
    auto sequence = std::make_unique<DcmPixelSequence>(DcmTag(DCM_PixelData, EVR_OB));
    for (const Bytes& bytes : items) {
        auto item = std::make_unique<DcmPixelItem>(DcmTag(DCM_ItemTag, EVR_OB));
        item->putUint8Array(bytes.data(), bytes.size());
        sequence->insert(item.release());
    }
    auto element = std::make_unique<DcmPixelData>(DcmTag(DCM_PixelData, EVR_OB));
    element->putOriginalRepresentation(syntax, nullptr, sequence.release());
    dataset.insert(element.release(), OFTrue);
    dataset.chooseRepresentation(syntax, nullptr);
    dataset.updateOriginalXfer();
}

std::unique_ptr<DcmDataset> MakeCompressed(const std::vector<Bytes>& items, int frameCount = frames) {
    auto dataset = MakeHeader(frameCount);
    PutItems(*dataset, items);
    return dataset;
}

std::vector<Bytes> WithOffsetTable(const std::vector<Bytes>& fragments, std::size_t tableSize = 0) {
    std::vector<Bytes> items{Bytes(tableSize, 0)};
    items.insert(items.end(), fragments.begin(), fragments.end());
    return items;
}

Bytes GetPixels(const DMDataset& dataset) {
    const std::span<const std::uint16_t> words = dataset.GetPixelData();
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(words.data());
    return Bytes(bytes, bytes + words.size_bytes());
}

Bytes Decoded(std::unique_ptr<DcmDataset> dataset) {
    DecodePixelData(*dataset);
    return GetPixels(DMDataset(std::move(dataset)));
}

std::string ReasonOfRefusal(std::unique_ptr<DcmDataset> dataset) {
    try {
        DecodePixelData(*dataset);
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMDicomErrorCode::JPEG2000_DECOMPRESSION);
        return exception.GetDescription();
    }
    return "shown";
}

TEST(DMPixelDataTest, FindsTheFramesHoweverTheyAreCutIntoFragments) {
    const std::vector<Bytes>& whole = CompressFrames();
    ASSERT_EQ(whole.size(), frames);
    EXPECT_EQ(Decoded(MakeCompressed(WithOffsetTable(whole))), MakePixels());
    EXPECT_EQ(Decoded(MakeCompressed(WithOffsetTable(whole, 4 * frames))), MakePixels());
    EXPECT_EQ(Decoded(MakeCompressed(whole)), MakePixels()) << "without offset table";

    std::vector<Bytes> halves;
    for (const Bytes& frame : whole) {
        const auto middle = frame.begin() + std::ssize(frame) / 4 * 2;
        halves.emplace_back(frame.begin(), middle);
        halves.emplace_back(middle, frame.end());
    }
    EXPECT_EQ(Decoded(MakeCompressed(WithOffsetTable(halves))), MakePixels());
}

TEST(DMPixelDataTest, DecodesWhatOthersHaveCompressedAndCanPassItOn) {
    const auto folder = test::SandboxFolder();
    DMDataset(MakeNative()).SaveToFile(folder / "native.dcm");
    test::ServerProcess tool({"gdcmconv", "--j2k", folder / "native.dcm", folder / "compressed.dcm"});
    ASSERT_EQ(tool.WaitForEnd(), 0) << tool.Output();

    DMDataset image(folder / "compressed.dcm");
    ASSERT_EQ(GetCodecIdOfDataset(*image.GetDcmDataset()), DMCodecId::Jpeg2000);
    DecodePixelData(*image.GetDcmDataset());
    EXPECT_EQ(GetPixels(image), MakePixels());

    // As it goes to an archive or a disc.
    EXPECT_TRUE(image.GetDcmDataset()->canWriteXfer(EXS_LittleEndianImplicit));
    image.SaveToFile(folder / "passed-on.dcm");
    EXPECT_EQ(GetPixels(DMDataset(folder / "passed-on.dcm")), MakePixels());
}

TEST(DMPixelDataTest, DescribesColourAsItIsAfterDecoding) {
    const auto folder = test::SandboxFolder();
    constexpr std::size_t planeSize = 63 * 49; // three planes have an odd length
    Bytes planes(3 * planeSize);
    for (std::size_t index = 0; index < planes.size(); ++index)
        planes[index] = static_cast<std::uint8_t>(index * (1 + index / planeSize) / 50);
    auto native = MakeHeader(1);
    native->putAndInsertString(DCM_PhotometricInterpretation, "RGB");
    const std::pair<DcmTagKey, int> layout[] = {
        {DCM_Columns, 63},   {DCM_Rows, 49},   {DCM_SamplesPerPixel, 3},     {DCM_BitsAllocated, 8},
        {DCM_BitsStored, 8}, {DCM_HighBit, 7}, {DCM_PlanarConfiguration, 1},
    };
    for (const auto& [tag, value] : layout)
        native->putAndInsertUint16(tag, static_cast<Uint16>(value));
    native->putAndInsertUint8Array(DCM_PixelData, planes.data(), planes.size());

    const Bytes codeStream = CompressFrame(*native);
    native->putAndInsertString(DCM_PhotometricInterpretation, "YBR_RCT");
    PutItems(*native, WithOffsetTable({codeStream}));
    DecodePixelData(*native);

    const DMDataset image(std::move(native));
    std::string colours;
    image.FindString(tag::PhotometricInterpretation, colours);
    EXPECT_EQ(colours, "RGB");
    EXPECT_EQ(image.GetUint16(tag::PlanarConfiguration), 0);
    const Bytes pixels = GetPixels(image);
    ASSERT_EQ(pixels.size(), planes.size() + 1);
    for (std::size_t index = 0; index < planes.size(); ++index)
        ASSERT_EQ(pixels[index], planes[index % 3 * planeSize + index / 3]) << index;
}

TEST(DMPixelDataTest, GivesEachPixelOfAMaskAByte) {
    auto mask = MakeHeader(1);
    for (const auto& [tag, value] : {std::pair{DCM_BitsAllocated, 8}, {DCM_BitsStored, 1}, {DCM_HighBit, 0}})
        mask->putAndInsertUint16(tag, static_cast<Uint16>(value));
    Bytes pixels(columns * rows + 1); // of an even length
    for (std::size_t index = 0; index < columns * rows; ++index)
        pixels[index] = index % 5 == 0;
    mask->putAndInsertUint8Array(DCM_PixelData, pixels.data(), pixels.size());
    const Bytes codeStream = CompressFrame(*mask);

    mask->putAndInsertUint16(DCM_BitsAllocated, 1); // as it is stored without compression
    PutItems(*mask, WithOffsetTable({codeStream}));
    DecodePixelData(*mask);
    const DMDataset image(std::move(mask));
    EXPECT_EQ(image.GetUint16(tag::BitsAllocated), 8);
    EXPECT_EQ(GetPixels(image), pixels);
}

TEST(DMPixelDataTest, LeavesNativePixelsAndDataWithoutPixelsAlone) {
    EXPECT_EQ(Decoded(MakeNative()), MakePixels());
    const auto report = MakeHeader();
    EXPECT_FALSE(ReplacePixelData(*report));
    EXPECT_NO_THROW(DecodePixelData(*report));
    EXPECT_FALSE(report->tagExists(DCM_PixelData));
}

TEST(DMPixelDataTest, RefusesAnImageWhenAnyFrameIsNotWhole) {
    const std::vector<Bytes>& whole = CompressFrames();
    std::vector<Bytes> damaged = whole;
    damaged[7].resize(damaged[7].size() / 2);
    EXPECT_THAT(ReasonOfRefusal(MakeCompressed(WithOffsetTable(damaged))), HasSubstr("cut off"));
    EXPECT_THAT(ReasonOfRefusal(MakeCompressed(WithOffsetTable(whole), frames + 1)), HasSubstr("fewer frames"));
    EXPECT_THAT(ReasonOfRefusal(MakeCompressed(WithOffsetTable(whole), 2147483647)), HasSubstr("fewer frames"));
    EXPECT_THAT(ReasonOfRefusal(MakeCompressed({})), HasSubstr("fewer frames"));
}

TEST(DMPixelDataTest, RefusesImagesThatAreNotAsTheirHeaderSays) {
    const std::tuple<DcmTagKey, int, const char*> lies[] = {
        {DCM_Rows, rows + 1, "another size"},   {DCM_Rows, 0, "cannot have the size"},
        {DCM_SamplesPerPixel, 3, "colours"},    {DCM_SamplesPerPixel, 65535, "cannot have the size"},
        {DCM_BitsAllocated, 8, "1 to 16 bits"}, {DCM_BitsAllocated, 32, "1 to 16 bits"},
    };
    for (const auto& [tag, value, reason] : lies) {
        auto image = MakeCompressed(WithOffsetTable(CompressFrames()));
        image->putAndInsertUint16(tag, static_cast<Uint16>(value));
        EXPECT_THAT(ReasonOfRefusal(std::move(image)), HasSubstr(reason)) << tag << " = " << value;
    }
    auto huge = MakeCompressed(WithOffsetTable(CompressFrames()));
    huge->putAndInsertUint16(DCM_Rows, 65535);
    huge->putAndInsertUint16(DCM_Columns, 65535);
    EXPECT_THAT(ReasonOfRefusal(std::move(huge)), HasSubstr("cannot have the size"));
}

TEST(DMPixelDataTest, NamesTheCompressionThatItCannotDecode) {
    const std::tuple<E_TransferSyntax, DMCodecId, const char*> syntaxes[] = {
        {EXS_JPEGProcess14SV1, DMCodecId::JpegLossless, "JPEG Lossless"},
        {EXS_JPEGProcess1, DMCodecId::Jpeg, "JPEG Baseline"},
        {EXS_JPEGProcess2_4, DMCodecId::Jpeg, "JPEG Extended"},
        {EXS_RLELossless, DMCodecId::RunLength, "RLE Lossless"},
        {EXS_JPEGLSLossless, DMCodecId::None, "JPEG-LS Lossless"},
    };
    for (const auto& [syntax, codec, name] : syntaxes) {
        auto image = MakeHeader();
        PutItems(*image, {Bytes(), Bytes(100, 1)}, syntax);
        EXPECT_EQ(GetCodecIdOfDataset(*image), codec) << name;
        EXPECT_THAT(ReasonOfRefusal(std::move(image)), HasSubstr(name));
    }
}

TEST(DMPixelDataTest, TellsTheKindsOfLosslessJpegApart) {
    auto image = MakeHeader();
    PutItems(*image, {Bytes(), Bytes(100, 1)}, EXS_JPEGProcess14SV1);
    image->putAndInsertUint16(DCM_BitsStored, 16);
    EXPECT_EQ(GetCodecIdOfDataset(*image), DMCodecId::JpegLossless16);
    image->putAndInsertString(DCM_DerivationDescription, "by DMJPEG 1.0");
    EXPECT_EQ(GetCodecIdOfDataset(*image), DMCodecId::JpegLossless);
}

TEST(DMIOBufferTest, HandsOutFragmentsFramesAndNativePieces) {
    const std::vector<Bytes>& whole = CompressFrames();
    const auto compressed = MakeCompressed(WithOffsetTable(whole));
    DMIOBuffer fragments(*ReplacePixelData(*compressed));
    Bytes first(whole[0].size() + 5);
    ASSERT_EQ(fragments.Read(first), first.size());
    EXPECT_TRUE(std::ranges::equal(whole[0], std::span(first).first(whole[0].size())));
    EXPECT_TRUE(std::ranges::equal(std::span(whole[1]).first(5), std::span(first).last(5)));

    DMIOBuffer decoded(*ReplacePixelData(*compressed));
    decoded.SetMode(DMIOBuffer::Mode::Decode, DMCodecId::Jpeg2000);
    Bytes pixels(frames * frameSize + 100);
    EXPECT_EQ(decoded.Read(pixels), frames * frameSize);
    pixels.resize(frames * frameSize);
    EXPECT_EQ(pixels, MakePixels());

    const auto native = MakeNative();
    DMIOBuffer pieces(*ReplacePixelData(*native));
    Bytes copy(frames * frameSize);
    EXPECT_EQ(pieces.Read(copy), copy.size());
    EXPECT_EQ(copy, MakePixels());
    EXPECT_FALSE(pieces.GetNextFragment());
}

TEST(DMIOBufferTest, ComparesCompressedFramesWithNativeOnes) {
    const auto compressed = MakeCompressed(WithOffsetTable(CompressFrames()));
    for (const bool isSame : {true, false}) {
        const auto native = MakeNative();
        if (!isSame) {
            Uint16* words = nullptr;
            DcmElement* element = nullptr;
            native->findAndGetElement(DCM_PixelData, element);
            element->getUint16Array(words);
            ++words[columns * rows * 3];
        }
        DMIOBuffer buffer(*ReplacePixelData(*compressed));
        buffer.SetMode(DMIOBuffer::Mode::Verify, DMCodecId::Jpeg2000);
        buffer.SetReference(ReplacePixelData(*native));
        while (buffer.GetNextFragment()) {
        }
        EXPECT_EQ(buffer.IsEqual(), isSame);
    }
}

TEST(DMIOBufferTest, CompressesAnewAndSmaller) {
    const auto compressed = MakeCompressed(WithOffsetTable(CompressFrames()));
    DMIOBuffer again(*ReplacePixelData(*compressed, DMCodecId::Jpeg2000));
    again.SetMode(DMIOBuffer::Mode::Encode, DMCodecId::Jpeg2000);
    std::vector<Bytes> anew;
    while (again.GetNextFragment())
        anew.emplace_back(again.GetAvailable().begin(), again.GetAvailable().end());
    EXPECT_EQ(Decoded(MakeCompressed(WithOffsetTable(anew))), MakePixels());

    DMIOBuffer smaller(*ReplacePixelData(*compressed));
    smaller.SetMode(DMIOBuffer::Mode::Transcode, DMCodecId::Jpeg2000);
    smaller.SetRate(6);
    ASSERT_TRUE(smaller.GetNextFragment());
    EXPECT_LT(smaller.GetAvailable().size(), anew[0].size());

    DMIOBuffer unknown(*ReplacePixelData(*compressed));
    unknown.SetMode(DMIOBuffer::Mode::Decode, DMCodecId::RunLength);
    EXPECT_FALSE(unknown.GetNextFragment());
}

} // namespace
