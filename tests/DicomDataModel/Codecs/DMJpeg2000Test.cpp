#include "DicomDataModel/Codecs/DMJpeg2000.h"

#include "DicomDataModel/Codecs/DMJpeg2000Message.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "Support/ServerProcess.h"

#include <cstring>
#include <fstream>
#include <gmock/gmock.h>
#include <iterator>

namespace {

using Bytes = std::vector<std::uint8_t>;

DMPixelModule Pixels(int columns, int rows, int samples, int allocated, int stored, bool isSigned = false) {
    DMPixelModule pixels;
    pixels.columns = static_cast<std::uint16_t>(columns);
    pixels.rows = static_cast<std::uint16_t>(rows);
    pixels.samplesPerPixel = static_cast<std::uint16_t>(samples);
    pixels.bitsAllocated = static_cast<std::uint16_t>(allocated);
    pixels.bitsStored = static_cast<std::uint16_t>(stored);
    pixels.pixelRepresentation = isSigned;
    return pixels;
}

DMCodecSource From(const Bytes& bytes) {
    return [rest = std::span(bytes)](std::span<std::uint8_t> buffer) mutable {
        const std::size_t count = std::min(buffer.size(), rest.size());
        std::copy_n(rest.begin(), count, buffer.begin());
        rest = rest.subspan(count);
        return count;
    };
}

DMCodecSink To(Bytes& bytes) {
    return [&bytes](std::span<const std::uint8_t> added) {
        bytes.insert(bytes.end(), added.begin(), added.end());
        return added.size();
    };
}

Bytes Decode(const Bytes& codeStream, const DMPixelModule& pixels) {
    Bytes frame;
    DMJpeg2000::Decode(From(codeStream), To(frame), pixels);
    return frame;
}

Bytes Encode(const Bytes& frame, const DMPixelModule& pixels) {
    Bytes codeStream;
    DMJpeg2000::Encode(From(frame), To(codeStream), pixels);
    return codeStream;
}

// Shapes and noise over the whole range of values, the lowest and the highest among them.
Bytes MakeFrame(const DMPixelModule& pixels) {
    Bytes frame;
    for (std::uint64_t index = 0; index < pixels.SamplesPerFrame(); ++index) {
        const std::uint64_t value = index % 7 == 0 ? index * 2654435761u : index * 3 / pixels.samplesPerPixel;
        std::uint64_t stored = value & ((1u << pixels.bitsStored) - 1);
        if (pixels.IsSigned() && stored >> (pixels.bitsStored - 1))
            stored |= ~0ull << pixels.bitsStored; // a negative number
        frame.push_back(static_cast<std::uint8_t>(stored));
        if (pixels.BytesPerSample() == 2)
            frame.push_back(static_cast<std::uint8_t>(stored >> 8));
    }
    return frame;
}

Bytes ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

void WriteFile(const std::filesystem::path& path, const Bytes& bytes) {
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}

void RunTool(std::vector<std::string> command) {
    test::ServerProcess tool(std::move(command));
    ASSERT_EQ(tool.WaitForEnd(), 0) << tool.Output();
}

// A code-stream by the codec's own tool. The raw form gives each component as a plane of its own; the layout is
// "components,bits,s or u[@sub-sampling of each]".
Bytes CompressWithTool(const Bytes& planes, int columns, int rows, const std::string& layout,
                       std::vector<std::string> options = {}) {
    const auto folder = test::SandboxFolder();
    WriteFile(folder / "planes.rawl", planes);
    std::vector<std::string> command{"opj_compress",
                                     "-i",
                                     folder / "planes.rawl",
                                     "-o",
                                     folder / "planes.j2k",
                                     "-F",
                                     std::to_string(columns) + "," + std::to_string(rows) + "," + layout};
    command.insert(command.end(), options.begin(), options.end());
    RunTool(command);
    return ReadFile(folder / "planes.j2k");
}

using DMJpeg2000FormatTest = testing::TestWithParam<DMPixelModule>;

TEST_P(DMJpeg2000FormatTest, LosesNothing) {
    const DMPixelModule& pixels = GetParam();
    const Bytes frame = MakeFrame(pixels);
    const Bytes codeStream = Encode(frame, pixels);
    EXPECT_EQ(Decode(codeStream, pixels), frame);
}

INSTANTIATE_TEST_SUITE_P(, DMJpeg2000FormatTest,
                         testing::Values(Pixels(61, 43, 1, 8, 8), Pixels(61, 43, 1, 8, 8, true),
                                         Pixels(64, 64, 1, 16, 12), Pixels(300, 200, 1, 16, 12, true),
                                         Pixels(129, 257, 1, 16, 16), Pixels(129, 257, 1, 16, 16, true),
                                         Pixels(500, 301, 3, 8, 8), Pixels(40, 30, 3, 16, 12), Pixels(1, 1, 1, 16, 10)),
                         [](const auto& info) {
                             const DMPixelModule& pixels = info.param;
                             return std::to_string(pixels.samplesPerPixel) + "x" + std::to_string(pixels.bitsStored) +
                                    (pixels.IsSigned() ? "signed" : "unsigned") + std::to_string(pixels.columns);
                         });

TEST(DMJpeg2000Test, WritesWhatOtherDecodersRead) {
    const DMPixelModule pixels = Pixels(300, 200, 1, 16, 12);
    const Bytes frame = MakeFrame(pixels);
    const auto folder = test::SandboxFolder();
    WriteFile(folder / "own.j2k", Encode(frame, pixels));
    RunTool({"opj_decompress", "-i", folder / "own.j2k", "-o", folder / "own.rawl"});
    EXPECT_EQ(ReadFile(folder / "own.rawl"), frame);
}

TEST(DMJpeg2000Test, DecodesLossyImagesLikeTheToolDoes) {
    const DMPixelModule pixels = Pixels(300, 200, 1, 16, 12, true);
    const Bytes codeStream =
        CompressWithTool(MakeFrame(pixels), 300, 200, "1,12,s", {"-I", "-r", "8", "-t", "128,128"});
    const auto folder = test::SandboxFolder();
    RunTool({"opj_decompress", "-i", folder / "planes.j2k", "-o", folder / "lossy.rawl"});
    Bytes expected = ReadFile(folder / "lossy.rawl");
    for (std::size_t high = 1; high < expected.size(); high += 2)
        if (expected[high] & 0x08)
            expected[high] |= 0xF0; // the tool leaves the sign out
    EXPECT_EQ(Decode(codeStream, pixels), expected);
}

TEST(DMJpeg2000Test, ReadsColourWithAndWithoutTransform) {
    const DMPixelModule pixels = Pixels(100, 80, 3, 8, 8);
    const Bytes frame = MakeFrame(pixels);
    Bytes planes(frame.size());
    for (std::size_t index = 0; index < frame.size(); ++index)
        planes[index % 3 * 8000 + index / 3] = frame[index];
    for (const char* transform : {"0", "1"})
        EXPECT_EQ(Decode(CompressWithTool(planes, 100, 80, "3,8,u", {"-mct", transform}), pixels), frame);
}

TEST(DMJpeg2000Test, TakesTheFirstComponentWhenTheyMakeNoColour) {
    const DMPixelModule gray = Pixels(64, 32, 1, 8, 8);
    const Bytes first = MakeFrame(gray);
    Bytes planes = first;
    planes.resize(first.size() + 2 * first.size() / 4, 99);
    const Bytes subSampled = CompressWithTool(planes, 64, 32, "3,8,u@1x1:2x2:2x2");
    EXPECT_EQ(Decode(subSampled, gray), first);
    EXPECT_THROW(Decode(subSampled, Pixels(64, 32, 3, 8, 8)), DMJpeg2000Message::Jpeg2000Exception);

    planes.resize(2 * first.size(), 99);
    EXPECT_EQ(Decode(CompressWithTool(planes, 64, 32, "2,8,u"), gray), first);
}

TEST(DMJpeg2000Test, BelievesTheHeaderAboutTheSign) {
    const DMPixelModule isSigned = Pixels(64, 64, 1, 16, 13, true);
    const Bytes sameBits = MakeFrame(Pixels(64, 64, 1, 16, 13));
    EXPECT_EQ(Decode(CompressWithTool(sameBits, 64, 64, "1,13,u"), isSigned), MakeFrame(isSigned));
}

TEST(DMJpeg2000Test, FindsTheCodeStreamInAFile) {
    const DMPixelModule pixels = Pixels(61, 43, 1, 8, 8);
    const Bytes frame = MakeFrame(pixels), codeStream = Encode(frame, pixels);
    Bytes file{0, 0, 0, 12, 'j', 'P', ' ', ' ', '\r', '\n', 0x87, '\n', 0, 0, 0, 9, 'f', 'r', 'e', 'e', 0};
    Bytes endless = file;
    for (const std::uint8_t byte : {0, 0, 0, 0, int('j'), int('p'), int('2'), int('c')})
        file.push_back(byte);
    file.insert(file.end(), codeStream.begin(), codeStream.end());
    EXPECT_EQ(Decode(file, pixels), frame);

    endless[15] = 0; // a box that leads nowhere
    EXPECT_THROW(Decode(endless, pixels), DMJpeg2000Message::Jpeg2000Exception);
}

TEST(DMJpeg2000Test, RefusesEveryCodeStreamThatIsCutOff) {
    const DMPixelModule pixels = Pixels(61, 43, 1, 16, 12);
    const Bytes frame = MakeFrame(pixels);
    for (const Bytes& whole : {Encode(frame, pixels), CompressWithTool(frame, 61, 43, "1,12,u", {"-t", "32,32"})}) {
        for (std::size_t length = 0; length + 2 < whole.size(); length += 1 + length / 50) {
            try {
                Decode(Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)), pixels);
                ADD_FAILURE() << "decoded " << length << " of " << whole.size() << " bytes";
            } catch (const DMJpeg2000Message::Jpeg2000Exception& exception) {
                EXPECT_EQ(exception.GetErrorCode(), DMDicomErrorCode::JPEG2000_DECOMPRESSION);
                EXPECT_EQ(exception.GetErrorCode().GetText(), "Error decompression on JPEG2000");
                EXPECT_NE(exception.GetDescription(), "");
            }
        }
    }
}

TEST(DMJpeg2000Test, RefusesCodeStreamsThatAreMadeToDoHarm) {
    struct Lie {
        const char* what;
        std::size_t offset; // from the start of the code-stream
        Bytes bytes;
    };
    const Lie lies[] = {
        {"wider than the header says", 8, {0, 0, 0, 62}},
        {"as wide as can be", 8, {0xFF, 0xFF, 0xFF, 0xFF}},
        {"a tile for each pixel", 24, {0, 0, 0, 1, 0, 0, 0, 1}},
        {"no tiles", 24, {0, 0, 0, 0}},
        {"thousands of components", 40, {0x3F, 0xFF}},
        {"more bits than the header says", 42, {31}},
        {"thousands of layers", 51, {0xFF, 0xFF}},
        {"more resolutions than there can be", 54, {33}},
        {"blocks of another codec", 57, {0x40}},
    };
    const DMPixelModule pixels = Pixels(61, 43, 1, 16, 12);
    const Bytes honest = CompressWithTool(MakeFrame(pixels), 61, 43, "1,12,u");
    ASSERT_EQ(honest[45], 0xFF); // coding style follows the sizes
    ASSERT_EQ(honest[46], 0x52);
    for (const Lie& lie : lies) {
        Bytes codeStream = honest;
        std::ranges::copy(lie.bytes, codeStream.begin() + static_cast<std::ptrdiff_t>(lie.offset));
        EXPECT_THROW(Decode(codeStream, pixels), DMJpeg2000Message::Jpeg2000Exception) << lie.what;
    }

    // 65535 x 65535 pixels in a few hundred bytes, and the header says the same.
    Bytes huge = honest;
    std::ranges::copy(Bytes{0, 0, 0xFF, 0xFF, 0, 0, 0xFF, 0xFF}, huge.begin() + 8);
    EXPECT_THROW(Decode(huge, Pixels(65535, 65535, 1, 16, 12)), DMJpeg2000Message::Jpeg2000Exception);
}

TEST(DMJpeg2000Test, TranscodesToTheRate) {
    const DMPixelModule pixels = Pixels(300, 200, 1, 16, 12);
    const Bytes frame = MakeFrame(pixels);
    const Bytes codeStream = Encode(frame, pixels);
    Bytes unlimited, limited;
    DMJpeg2000::Transcode(From(codeStream), To(unlimited), 0, pixels);
    DMJpeg2000::Transcode(From(codeStream), To(limited), 2, pixels);
    EXPECT_EQ(Decode(unlimited, pixels), frame);
    EXPECT_LE(limited.size(), 2 * 300 * 200 / 8);
    EXPECT_GT(limited.size(), 300 * 200 / 8);
    EXPECT_EQ(Decode(limited, pixels).size(), frame.size());
}

TEST(DMCodecTest, KeepsTheFirstCodecOfAnId) {
    const DMCodec* codec = FindCodec(DMCodecId::Jpeg2000);
    ASSERT_TRUE(codec);
    EXPECT_FALSE(FindCodec(DMCodecId::JpegLossless));

    RegisterCodec(DMCodecId::Jpeg2000, nullptr, nullptr, nullptr);
    EXPECT_EQ(FindCodec(DMCodecId::Jpeg2000), codec);
    const DMPixelModule pixels = Pixels(16, 16, 1, 8, 8);
    Bytes codeStream;
    codec->Encode(From(MakeFrame(pixels)), To(codeStream), pixels);
    EXPECT_EQ(Decode(codeStream, pixels), MakeFrame(pixels));
}

} // namespace
