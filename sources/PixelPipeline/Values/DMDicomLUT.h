#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

class DMDataset;
class FramePixels;

// A look-up table of a data set: for modality, window, presentation or one colour of a palette.
class DMDicomLUT {
public:
    // With a sequence the table is that of its first item. Without one it is a colour of a palette, which may be given
    // in segments.
    DMDicomLUT(std::uint32_t descriptorTag, std::uint32_t dataTag, std::uint32_t sequenceTag = 0)
        : descriptorTag(descriptorTag), dataTag(dataTag), sequenceTag(sequenceTag) {}

    // Stays empty when there is no table, or one that cannot be used, which is logged.
    void Read(const DMDataset& dataset);

    // The curve that makes raw mammograms of one maker readable. It starts from the densest tissue of the picture, so
    // it stays empty for pictures that are too small to look for it.
    void BuildHologicDisplayLUT(const FramePixels& pixels, double level, double contrast);

    bool IsEmpty() const { return entries.empty(); }
    int GetCount() const { return static_cast<int>(entries.size()); }
    int GetFirstMapped() const { return firstMapped; }
    int GetBits() const { return bits; } // of an entry
    std::uint16_t GetEntry(int index) const { return entries[index]; }
    std::uint16_t GetSmallest() const { return smallest; }
    std::uint16_t GetLargest() const { return largest; }

    // 0 for a value below the table, 65535 for one above it
    std::uint16_t Lookup(std::uint16_t value) const {
        return FindEntry(value - static_cast<std::uint16_t>(firstMapped));
    }
    std::uint16_t LookupSigned(std::int16_t value) const { return FindEntry(value - firstMapped); }
    // The colour of a value. Beyond both ends of the palette its first and last colour hold.
    std::uint8_t GetPaletteByte(int value) const {
        return entries.empty() ? 0 : entries[std::clamp(value - firstMapped, 0, GetCount() - 1)] >> 8;
    }

private:
    std::uint16_t FindEntry(int index) const;
    void TrimPlateaus();
    void Measure();

    std::uint32_t descriptorTag;
    std::uint32_t dataTag;
    std::uint32_t sequenceTag;
    std::vector<std::uint16_t> entries;
    int firstMapped = 0;
    int bits = 16;
    std::uint16_t smallest = 0;
    std::uint16_t largest = 0;
};
