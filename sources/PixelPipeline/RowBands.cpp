#include "PixelPipeline/RowBands.h"

#include <QtConcurrentMap>

#include <algorithm>
#include <cstdint>
#include <vector>

void ForEachBand(int rows, int pixelsPerRow, const std::function<void(int firstRow, int endRow)>& work) {
    constexpr int bandHeight = 64;
    constexpr std::int64_t enoughPixels = 1 << 18;
    std::vector<int> firstRows;
    for (int row = 0; row < rows; row += bandHeight)
        firstRows.push_back(row);
    const auto workOn = [&](int firstRow) { work(firstRow, std::min(firstRow + bandHeight, rows)); };
    if (std::int64_t{rows} * pixelsPerRow > enoughPixels)
        QtConcurrent::blockingMap(firstRows, workOn);
    else
        std::ranges::for_each(firstRows, workOn);
}
