#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace archive {

struct FrameFormat {
    unsigned rows = 0;
    unsigned columns = 0;
    unsigned samples = 1;        // for each pixel
    unsigned bytesPerSample = 1; // low byte first
    unsigned bitsStored = 8;
    bool isSigned = false;
    bool inPlanes = false; // all samples of one colour together, not those of one pixel

    std::size_t Size() const { return std::size_t(rows) * columns * samples * bytesPerSample; }
};

// Without loss; nothing when the codec fails.
std::vector<std::uint8_t> EncodeJpeg2000(std::span<const std::uint8_t> frame, const FrameFormat& format);

// Fills the frame, whose format the code stream must agree with.
bool DecodeJpeg2000(std::span<const std::uint8_t> stream, const FrameFormat& format, std::span<std::uint8_t> frame);

} // namespace archive
