#include "PixelPipeline/Values/DMDicomLUT.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "PixelPipeline/Values/FramePixels.h"
#include "PixelPipeline/Values/PaletteSegments.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// Tables with entries of 8 bits may hold two of them in a word, the first in its low half.
std::vector<std::uint16_t> ReadEntries(std::span<const std::uint16_t> words, std::size_t count) {
    std::vector<std::uint16_t> entries;
    if (words.size() >= count || words.size() * 2 < count) {
        entries.assign(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(words.size(), count)));
    } else {
        for (const std::uint16_t word : words)
            entries.insert(entries.end(),
                           {static_cast<std::uint16_t>(word & 0xFF), static_cast<std::uint16_t>(word >> 8)});
    }
    return entries;
}

// Of blocks side by side in the middle of the picture, each of 21 x 41 pixels that lie ten apart. 0 when none fits.
float FindDarkestMean(const FramePixels& pixels) {
    constexpr int distance = 10, halfWidth = 100, halfHeight = 200, margin = 200, blockDistance = 50;
    constexpr float pixelShare = 1.0f / 861;
    const int middle = pixels.GetRows() / 2;
    if (middle < halfHeight || middle + halfHeight >= pixels.GetRows() || pixels.GetColumns() <= 2 * margin)
        return 0;
    float darkest = 16384;
    for (int column = margin; column < pixels.GetColumns() - margin; column += blockDistance) {
        unsigned sum = 0;
        for (int y = middle - halfHeight; y <= middle + halfHeight; y += distance)
            for (int x = column - halfWidth; x <= column + halfWidth; x += distance)
                sum += pixels.GetSample(y, x);
        darkest = std::min(darkest, static_cast<float>(sum) * pixelShare);
    }
    return darkest;
}

} // namespace

void DMDicomLUT::Read(const DMDataset& dataset) {
    DMDataset item;
    const bool isInItem =
        sequenceTag != 0 && dataset.GetSequenceItem(sequenceTag, 0, item) == DMBasicErrorCode::SUCCESS;
    const DMDataset& source = isInItem ? item : dataset;

    std::span<const std::uint16_t> descriptor, words;
    if (source.FindWordArray(descriptorTag, descriptor) != DMBasicErrorCode::SUCCESS)
        return;
    constexpr std::uint32_t segments = 0x20; // from the data of a colour to its segments, which may stand there instead
    const bool isPlain = source.FindWordArray(dataTag, words) == DMBasicErrorCode::SUCCESS;
    const bool isSegmented =
        !isPlain && sequenceTag == 0 && source.FindWordArray(dataTag + segments, words) == DMBasicErrorCode::SUCCESS;
    if (descriptor.size() < 3 || (!isPlain && !isSegmented))
        return LogTrace(LogLevel::Warn, "A look-up table without a whole descriptor or without data is not used.");

    constexpr std::size_t countOfZero = 65536; // is too large for its word
    const std::size_t count = descriptor[0] == 0 ? countOfZero : descriptor[0];
    firstMapped = static_cast<std::int16_t>(descriptor[1]);
    bits = descriptor[2] >= 1 && descriptor[2] <= 16 ? descriptor[2] : 16;
    entries = isPlain ? ReadEntries(words, count) : ExpandPaletteSegments(words, bits, count);
    if (entries.size() < count)
        LogTrace(LogLevel::Warn, "A look-up table is shorter than its descriptor says.");
    entries.resize(count);

    if (sequenceTag == tag::VOILUTSequence)
        TrimPlateaus();
    Measure();
    if (sequenceTag == 0 && largest < 256) // the colours of a palette count in 16 bits
        for (std::uint16_t& entry : entries)
            entry = static_cast<std::uint16_t>(entry << 8);
}

// Window tables often begin and end in a long run of the same value, which would make the default window far too wide.
// One entry of each run stays and stands for the others. Nothing is left of a table that makes all values equal.
void DMDicomLUT::TrimPlateaus() {
    const auto first = std::ranges::adjacent_find(entries, std::not_equal_to());
    const auto last = std::adjacent_find(entries.rbegin(), entries.rend(), std::not_equal_to());
    firstMapped += static_cast<int>(first - entries.begin());
    entries = first == entries.end() ? std::vector<std::uint16_t>() : std::vector(first, last.base());
}

void DMDicomLUT::Measure() {
    if (entries.empty())
        return;
    const auto [lowest, highest] = std::ranges::minmax(entries);
    smallest = lowest;
    largest = highest;
}

std::uint16_t DMDicomLUT::FindEntry(int index) const {
    if (index < 0)
        return 0;
    return index < GetCount() ? entries[index] : 0xFFFF;
}

void DMDicomLUT::BuildHologicDisplayLUT(const FramePixels& pixels, double level, double contrast) {
    constexpr int count = 16384;
    constexpr double highestEntry = 4095, highestDensity = 4.5;
    *this = DMDicomLUT(descriptorTag, dataTag, sequenceTag);
    const float darkest = FindDarkestMean(pixels);
    if (darkest <= 0)
        return;

    // A falling S-curve over the logarithm of the value
    entries.resize(count);
    const double start = 1 - std::log10(darkest);
    for (int value = 1; value < count; ++value) {
        const double exposure = std::max(std::log10(value) + start, 0.0);
        const double curve = std::exp(9.5 - level * std::log(1 + exposure));
        const double density = highestDensity - (4.2 / (contrast * curve + 1) + 0.2);
        entries[value] = static_cast<std::uint16_t>(std::clamp(density * 4096 / highestDensity, 0.0, highestEntry));
    }
    entries[0] = entries[1];
    Measure();
}
