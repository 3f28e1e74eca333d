#include "PixelPipeline/OverlaysAndShutters/DMOverlayPlane.h"

#include <algorithm>
#include <bit>

void DMOverlayPlane::FindMarks(int row, const std::function<void(int column)>& found) const {
    constexpr std::size_t bitsPerWord = 16;
    if (row < top || row - top >= rows)
        return;
    const std::size_t start = firstBit + std::size_t{1} * (row - top) * columns;
    const std::size_t end = std::min(start + columns, words.size() * bitsPerWord);
    for (std::size_t bit = start; bit < end; ++bit) {
        const unsigned restOfWord = static_cast<unsigned>(words[bit / bitsPerWord]) >> (bit % bitsPerWord);
        if (restOfWord == 0) {
            bit |= bitsPerWord - 1; // nothing before the next word
            continue;
        }
        bit += std::countr_zero(restOfWord);
        if (bit < end)
            found(left + static_cast<int>(bit - start));
    }
}
