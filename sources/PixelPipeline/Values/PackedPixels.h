#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// Data sets may hold samples more densely than one in a byte. Both functions give each a byte of its own and stop where
// the data ends.

// Samples of one bit, eight in a byte. They become 0 and 1.
std::vector<std::uint8_t> UnpackBits(std::span<const std::uint8_t> bytes, std::size_t first, std::size_t count);

// Pixels of which two neighbours share their colour: the luminance of both, then the blue and the red they have in
// common. Each becomes luminance, blue and red.
std::vector<std::uint8_t> UnpackSharedColours(std::span<const std::uint8_t> bytes);
