#include "PixelPipeline/Scaling/RowBands.h"

#include <QtConcurrentMap>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <vector>

void ForEachBand(int rows, int pixelsPerRow, const std::function<void(int firstRow, int endRow)>& work) {
    constexpr int bandHeight = 64;
    constexpr std::int64_t enoughPixels = 1 << 18;
    std::vector<int> firstRows;
    for (int row = 0; row < rows; row += bandHeight)
        firstRows.push_back(row);
    // Qt hands out the bands and waits for them, which the thread sanitizer cannot see: the counter tells it.
    std::atomic<int> finishedBands;
    finishedBands.store(0, std::memory_order_release);
    const auto workOn = [&](int firstRow) {
        static_cast<void>(finishedBands.load(std::memory_order_acquire));
        work(firstRow, std::min(firstRow + bandHeight, rows));
        finishedBands.fetch_add(1, std::memory_order_release);
    };
    if (std::int64_t{rows} * pixelsPerRow > enoughPixels)
        QtConcurrent::blockingMap(firstRows, workOn);
    else
        std::ranges::for_each(firstRows, workOn);
    static_cast<void>(finishedBands.load(std::memory_order_acquire));
}
