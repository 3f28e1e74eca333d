#include "PixelPipeline/Values/PaletteSegments.h"

#include <algorithm>

namespace {

class SegmentReader {
public:
    SegmentReader(std::span<const std::uint16_t> words, int bitsOfEntry, std::size_t entryCount)
        : hasBytes(bitsOfEntry <= 8), entryCount(entryCount) {
        for (const std::uint16_t word : words)
            if (hasBytes)
                numbers.insert(numbers.end(),
                               {static_cast<std::uint16_t>(word & 0xFF), static_cast<std::uint16_t>(word >> 8)});
            else
                numbers.push_back(word);
    }

    std::vector<std::uint16_t> ReadAll() {
        Read(0, numbers.size(), false);
        return std::move(entries);
    }

private:
    enum Kind { Values = 0, Line = 1, Repetition = 2 };

    void Read(std::size_t position, std::size_t segments, bool isRepetition) {
        for (; segments > 0 && position + 2 < numbers.size() && entries.size() < entryCount; --segments) {
            const int kind = numbers[position], length = numbers[position + 1];
            position += 2;
            if (length == 0) // millions of them would take for ever
                return;
            if (kind == Values) {
                const std::size_t end = std::min(position + length, numbers.size());
                entries.insert(entries.end(), numbers.begin() + position, numbers.begin() + end);
                position = end;
            } else if (kind == Line && !entries.empty()) {
                AddLine(numbers[position++], length);
            } else if (kind == Repetition && !isRepetition) {
                Read(ReadOffset(position), length, true);
                position += hasBytes ? 4 : 2;
            } else {
                return;
            }
        }
    }

    void AddLine(int end, int length) {
        const int start = entries.back();
        for (int i = 1; i <= length; ++i)
            entries.push_back(static_cast<std::uint16_t>(start + (end - start) * double(i) / length + 0.5));
    }

    // Offsets count bytes, with the least significant number first.
    std::size_t ReadOffset(std::size_t position) const {
        const int bits = hasBytes ? 8 : 16;
        std::size_t offset = 0;
        for (int shift = 0; shift < 32 && position < numbers.size(); shift += bits)
            offset |= std::size_t{numbers[position++]} << shift;
        return hasBytes ? offset : offset / 2;
    }

    const bool hasBytes;
    const std::size_t entryCount;
    std::vector<std::uint16_t> numbers;
    std::vector<std::uint16_t> entries;
};

} // namespace

std::vector<std::uint16_t> ExpandPaletteSegments(std::span<const std::uint16_t> words, int bitsOfEntry,
                                                 std::size_t entryCount) {
    return SegmentReader(words, bitsOfEntry, entryCount).ReadAll();
}
