#include "PixelPipeline/DMDibSection.h"

#include "LumedraInfrastructure/Errors/SystemErrors.h"

#include <cerrno>
#include <iostream>
#include <limits>
#include <new>

namespace {

void ReportFailure(int error) {
    errno = error;
    std::string text;
    GetLastErrorText(text);
    std::cerr << "DMDibSection::Create: CreateDIBSection: Win32 error " << error << " (" << text << ")\n";
}

} // namespace

void DMDibSection::Create(int newHeight, int newWidth, int newSamplesPerPixel) {
    *this = DMDibSection();
    const std::int64_t newStride = (std::int64_t{newWidth} * newSamplesPerPixel + 3) / 4 * 4;
    if (newHeight <= 0 || newWidth <= 0 || newStride > std::numeric_limits<int>::max())
        return ReportFailure(EINVAL);
    try {
        pixels.resize(newStride * newHeight);
    } catch (const std::bad_alloc&) {
        return ReportFailure(ENOMEM);
    }
    stride = static_cast<int>(newStride);
    height = newHeight;
    width = newWidth;
    samplesPerPixel = newSamplesPerPixel;
}

const std::uint8_t* DMDibSection::FindPixel(int row, int column) const {
    if (row < 0 || row >= height || column < 0 || column >= width)
        return nullptr;
    return pixels.data() + std::size_t{1} * row * stride + column * samplesPerPixel;
}

std::optional<int> DMDibSection::GetGrayValue(int row, int column) const {
    const auto* pixel = FindPixel(row, column);
    if (!pixel)
        return std::nullopt;
    return samplesPerPixel == 1 ? pixel[0] : (pixel[0] + pixel[1] + pixel[2]) / 3;
}

std::optional<COLORREF> DMDibSection::GetRGB(int row, int column) const {
    const auto* pixel = FindPixel(row, column);
    if (!pixel || samplesPerPixel == 1)
        return std::nullopt;
    return RGB(pixel[2], pixel[1], pixel[0]);
}
