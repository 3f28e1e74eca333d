#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// Writes out a colour of a palette that a data set gives in segments: values as they stand, lines to a value, and
// repetitions of earlier segments. With entries of up to 8 bits there are two numbers in a word, else one. Stops at
// what makes no sense, and after so many entries.
std::vector<std::uint16_t> ExpandPaletteSegments(std::span<const std::uint16_t> words, int bitsOfEntry,
                                                 std::size_t entryCount);
