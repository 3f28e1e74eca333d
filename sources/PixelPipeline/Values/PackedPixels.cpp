#include "PixelPipeline/Values/PackedPixels.h"

#include <algorithm>

std::vector<std::uint8_t> UnpackBits(std::span<const std::uint8_t> bytes, std::size_t first, std::size_t count) {
    const std::size_t end = std::min(first + count, 8 * bytes.size());
    std::vector<std::uint8_t> samples;
    samples.reserve(end - std::min(first, end));
    for (std::size_t bit = first; bit < end; ++bit)
        samples.push_back(bytes[bit / 8] >> (bit % 8) & 1);
    return samples;
}

std::vector<std::uint8_t> UnpackSharedColours(std::span<const std::uint8_t> bytes) {
    std::vector<std::uint8_t> samples;
    samples.reserve(bytes.size() / 4 * 6);
    for (std::size_t pair = 0; pair + 4 <= bytes.size(); pair += 4)
        for (const std::uint8_t luminance : {bytes[pair], bytes[pair + 1]})
            samples.insert(samples.end(), {luminance, bytes[pair + 2], bytes[pair + 3]});
    return samples;
}
