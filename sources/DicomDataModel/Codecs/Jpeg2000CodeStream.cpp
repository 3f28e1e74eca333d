#include "DicomDataModel/Codecs/Jpeg2000CodeStream.h"

#include "DicomDataModel/Codecs/DMJpeg2000Message.h"

#include <algorithm>
#include <vector>

namespace {

using Bytes = std::span<const std::uint8_t>;

enum Marker : std::uint32_t {
    StartOfCodeStream = 0xFF4F,
    Size = 0xFF51,
    CodingStyle = 0xFF52,
    CodingStyleOfComponent = 0xFF53,
    StartOfTilePart = 0xFF90,
    StartOfData = 0xFF93,
    EndOfCodeStream = 0xFFD9
};

[[noreturn]] void Refuse(const char* reason) {
    throw DMJpeg2000Message::Jpeg2000Exception(reason);
}

Bytes Part(Bytes bytes, std::size_t offset, std::size_t length) {
    if (offset > bytes.size() || length > bytes.size() - offset)
        Refuse("The compressed image is cut off.\n");
    return bytes.subspan(offset, length);
}

std::uint32_t Number(Bytes bytes, std::size_t offset, std::size_t length) {
    std::uint32_t number = 0;
    for (const std::uint8_t byte : Part(bytes, offset, length))
        number = number << 8 | byte;
    return number;
}

std::uint64_t DivideUp(std::uint64_t value, std::uint64_t divisor) {
    return (value + divisor - 1) / divisor;
}

class CodeStreamCheck {
public:
    CodeStreamCheck(Bytes codeStream, const DMPixelModule& pixels) : codeStream(codeStream), pixels(pixels) {}

    std::uint64_t Run() {
        if (Number(codeStream, 0, 2) != StartOfCodeStream || Number(codeStream, 2, 2) != Size)
            Refuse("The compressed image is no JPEG 2000 code-stream.\n");
        CheckSize(Part(codeStream, 4, Number(codeStream, 4, 2)));
        std::size_t position = CheckSegments(2, StartOfTilePart);
        while (HasMarker(position, StartOfTilePart))
            position = CheckTilePart(position);
        if (position + 1 < codeStream.size() && !HasMarker(position, EndOfCodeStream))
            Refuse("The compressed image is damaged.\n"); // the decoder would find tile parts that were not checked
        if (std::ranges::find(tileSeen, false) != tileSeen.end())
            Refuse("Parts of the compressed image are missing.\n");
        return std::uint64_t{tileWidth} * tileHeight;
    }

private:
    void CheckSize(Bytes size) {
        const std::uint32_t right = Number(size, 4, 4), bottom = Number(size, 8, 4);
        const std::uint32_t left = Number(size, 12, 4), top = Number(size, 16, 4);
        if (right < left || bottom < top || right - left != pixels.columns || bottom - top != pixels.rows)
            Refuse("The compressed image has another size than its header says.\n");

        constexpr std::uint32_t mostComponents = 16; // more than any image has
        components = Number(size, 36, 2);
        if (components == 0 || components > mostComponents || SamplesOfFrame() > MostSamplesIn(codeStream.size()))
            Refuse("The compressed image claims to be larger than its data can be.\n");

        const std::uint32_t columnStep = Number(size, 20, 4), rowStep = Number(size, 24, 4);
        const std::uint32_t tilesLeft = Number(size, 28, 4), tilesTop = Number(size, 32, 4);
        if (columnStep == 0 || rowStep == 0 || tilesLeft > left || tilesTop > top)
            Refuse("The compressed image has no valid tiles.\n");
        tileWidth = std::min<std::uint32_t>(columnStep, pixels.columns);
        tileHeight = std::min<std::uint32_t>(rowStep, pixels.rows);
        const std::uint64_t tiles = DivideUp(right - tilesLeft, columnStep) * DivideUp(bottom - tilesTop, rowStep);
        if (tiles > codeStream.size())
            Refuse("The compressed image claims more tiles than it can hold.\n");
        tileSeen.resize(tiles);
    }

    // Goes from a marker with a length to the end marker and answers with where that stands.
    std::size_t CheckSegments(std::size_t position, std::uint32_t endMarker) {
        for (;;) {
            const std::uint32_t marker = Number(codeStream, position, 2);
            if (marker == endMarker)
                return position;
            const std::uint32_t length = Number(codeStream, position + 2, 2);
            if (marker < 0xFF00 || length < 2)
                Refuse("The compressed image is damaged.\n");
            const Bytes segment = Part(codeStream, position + 4, length - 2);
            if (marker == CodingStyle)
                CheckStyle(Number(segment, 2, 2), Number(segment, 0, 1), Part(segment, 5, segment.size() - 5));
            else if (marker == CodingStyleOfComponent)
                CheckStyle(1, Number(segment, 1, 1), Part(segment, 2, segment.size() - 2));
            position += 2 + length;
        }
    }

    // A tile part gives its length, or 0 when it reaches to the end of the code-stream. Some writers add empty ones.
    std::size_t CheckTilePart(std::size_t position) {
        constexpr std::uint32_t empty = 12;
        const std::uint32_t tile = Number(codeStream, position + 4, 2);
        const std::uint32_t length = Number(codeStream, position + 6, 4);
        if (tile >= tileSeen.size())
            Refuse("The compressed image is damaged.\n");
        if (length == empty)
            return position + empty;
        tileSeen[tile] = true;
        CheckSegments(position, StartOfData);
        if (length != 0)
            return position + std::max<std::size_t>(Part(codeStream, position, length).size(), empty);
        if (!EndsWithMarker())
            Refuse("The compressed image is cut off.\n");
        return codeStream.size();
    }

    bool HasMarker(std::size_t position, Marker marker) const {
        return position + 1 < codeStream.size() && Number(codeStream, position, 2) == marker;
    }

    // A byte may follow that makes the length even.
    bool EndsWithMarker() const {
        return HasMarker(codeStream.size() - 2, EndOfCodeStream) || HasMarker(codeStream.size() - 3, EndOfCodeStream);
    }

    // The decoder takes a few hundred bytes for each precinct, and time for each packet: one per precinct and layer.
    void CheckStyle(std::uint64_t layers, std::uint32_t flags, Bytes style) const {
        const bool hasPrecinctSizes = (flags & 1) != 0;
        const std::uint32_t levels = Number(style, 0, 1);
        // High-throughput blocks have transfer syntaxes of their own. Beside ordinary ones they would make the library
        // write past its buffers.
        constexpr std::uint32_t highThroughput = 0xC0;
        if (levels > 32 || (Number(style, 3, 1) & highThroughput) != 0)
            Refuse("The compressed image is damaged.\n");
        std::uint64_t precincts = 0;
        for (std::uint32_t level = 0; level <= levels; ++level) {
            const std::uint32_t size = hasPrecinctSizes ? Number(style, 5 + level, 1) : 0xFF; // two powers of 2
            const std::uint32_t reduced = levels - level;
            const std::uint64_t width = DivideUp(tileWidth, 1ull << reduced);
            const std::uint64_t height = DivideUp(tileHeight, 1ull << reduced);
            precincts += DivideUp(width, 1ull << (size & 15)) * DivideUp(height, 1ull << (size >> 4));
        }
        precincts *= tileSeen.size() * components;
        if (precincts > 4096 + SamplesOfFrame() / 64 || precincts * layers > 65536 + 4 * codeStream.size())
            Refuse("The compressed image claims more packets than it can hold.\n");
    }

    std::uint64_t SamplesOfFrame() const { return std::uint64_t{pixels.columns} * pixels.rows * components; }

    Bytes codeStream;
    const DMPixelModule& pixels;
    std::uint32_t components = 0;
    std::uint32_t tileWidth = 0;
    std::uint32_t tileHeight = 0;
    std::vector<bool> tileSeen;
};

} // namespace

std::span<const std::uint8_t> FindJpeg2000CodeStream(std::span<const std::uint8_t> data) {
    constexpr std::uint32_t signature = 12, codeStreamBox = 0x6A703263; // length of the first box; "jp2c"
    if (data.size() < 12 || Number(data, 0, 4) != signature)
        return data;
    std::size_t position = 0;
    for (;;) {
        // 0 is a box that reaches to the end, 1 one with a long length after its name.
        const std::uint64_t length = Number(data, position, 4);
        const std::size_t header = length == 1 ? 16 : 8;
        if (Number(data, position + 4, 4) == codeStreamBox)
            return Part(data, position + header, length < header ? data.size() - position - header : length - header);
        if (length < header)
            Refuse("The compressed image holds no code-stream.\n");
        position += length;
    }
}

std::uint64_t CheckJpeg2000CodeStream(std::span<const std::uint8_t> codeStream, const DMPixelModule& pixels) {
    return CodeStreamCheck(codeStream, pixels).Run();
}
