#include "samples/Picture.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace samples {

namespace {

// The shares of four neighbours at `t` between the second and the third
std::array<float, 4> Spline(float t) {
    const float u = 1 - t;
    return {u * u * u / 6, (4 - 3 * t * t * (2 - t)) / 6, (4 - 3 * u * u * (2 - u)) / 6, t * t * t / 6};
}

void BlurLine(const float* source, float* target, int count, int step, int radius) {
    const auto at = [&](int index) { return source[std::clamp(index, 0, count - 1) * step]; };
    double sum = 0;
    for (int index = -radius; index <= radius; ++index)
        sum += at(index);
    for (int index = 0; index < count; ++index) {
        target[index * step] = static_cast<float>(sum / (2 * radius + 1));
        sum += at(index + radius + 1) - at(index - radius);
    }
}

} // namespace

float Picture::Sample(float column, float row) const {
    const int left = static_cast<int>(std::floor(column));
    const int top = static_cast<int>(std::floor(row));
    const auto across = Spline(column - static_cast<float>(left));
    const auto down = Spline(row - static_cast<float>(top));
    float sum = 0;
    for (int y = 0; y < 4; ++y) {
        const int line = std::clamp(top + y - 1, 0, rows - 1);
        float lineSum = 0;
        for (int x = 0; x < 4; ++x)
            lineSum += across[static_cast<std::size_t>(x)] * At(std::clamp(left + x - 1, 0, columns - 1), line);
        sum += down[static_cast<std::size_t>(y)] * lineSum;
    }
    return sum;
}

void Picture::AddDisc(float column, float row, float width, float height, float value) {
    const int left = std::max(0, static_cast<int>(column - width - 1));
    const int right = std::min(columns - 1, static_cast<int>(column + width + 2));
    const int top = std::max(0, static_cast<int>(row - height - 1));
    const int bottom = std::min(rows - 1, static_cast<int>(row + height + 2));
    const float edge = std::min(width, height);
    for (int y = top; y <= bottom; ++y) {
        const float dy = (static_cast<float>(y) - row) / height;
        for (int x = left; x <= right; ++x) {
            const float dx = (static_cast<float>(x) - column) / width;
            const float inside = (1 - std::sqrt(dx * dx + dy * dy)) * edge + 0.5f;
            if (inside > 0)
                At(x, y) += value * std::min(1.0f, inside);
        }
    }
}

Picture Picture::Blurred(float radius) const {
    const int reach = std::max(1, static_cast<int>(std::lround(radius / 2)));
    Picture result = *this;
    Picture between(columns, rows);
    for (int pass = 0; pass < 3; ++pass) {
        for (int row = 0; row < rows; ++row)
            BlurLine(&result.At(0, row), &between.At(0, row), columns, 1, reach);
        for (int column = 0; column < columns; ++column)
            BlurLine(&between.At(column, 0), &result.At(column, 0), rows, columns, reach);
    }
    return result;
}

} // namespace samples
