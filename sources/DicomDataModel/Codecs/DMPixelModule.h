#pragma once

#include <cstddef>
#include <cstdint>

// How the pixels of an image are laid out, in the words of its data set.
struct DMPixelModule {
    std::uint16_t columns = 0;
    std::uint16_t rows = 0;
    std::uint16_t samplesPerPixel = 0;
    std::uint16_t planarConfiguration = 0; // 0: the samples of a pixel stand together; 1: one plane for each sample
    std::uint16_t bitsAllocated = 0;
    std::uint16_t bitsStored = 0;
    std::uint16_t highBit = 0;
    std::uint16_t pixelRepresentation = 0; // 1: signed
    std::uint32_t numberOfFrames = 1;

    bool IsSigned() const { return pixelRepresentation == 1; }
    std::size_t BytesPerSample() const { return bitsAllocated > 8 ? 2 : 1; }
    std::uint64_t SamplesPerFrame() const { return std::uint64_t{columns} * rows * samplesPerPixel; }
    std::uint64_t FrameSize() const { return SamplesPerFrame() * BytesPerSample(); } // in bytes

    // Where a byte of native data stands, counted as if the samples of each pixel stood together.
    std::uint64_t StoredOffset(std::uint64_t offset) const {
        if (planarConfiguration == 0 || samplesPerPixel < 2)
            return offset;
        const std::uint64_t sample = offset % FrameSize() / BytesPerSample();
        const std::uint64_t plane = sample % samplesPerPixel, pixel = sample / samplesPerPixel;
        return offset - offset % FrameSize() + (plane * columns * rows + pixel) * BytesPerSample() +
               offset % BytesPerSample();
    }
};

// Blank pictures shrink to next to nothing, others never this far: a header that speaks of more samples lies.
constexpr std::uint64_t MostSamplesIn(std::uint64_t compressedBytes) {
    return (std::uint64_t{64} << 20) + 4096 * compressedBytes;
}
