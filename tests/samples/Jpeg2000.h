#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace samples {

// One frame as it stands in Pixel Data: colour by pixel, little endian, unsigned
struct Frame {
    int columns;
    int rows;
    int samples;
    int bitsStored;
    std::span<const std::uint8_t> bytes;
};

std::vector<std::uint8_t> EncodeJpeg2000(const Frame&, bool lossless);

} // namespace samples
