#include "Reporting/Exporters/WriteGif.h"

#include <QIODevice>
#include <QImage>

#include <algorithm>
#include <array>
#include <gif_lib.h>
#include <unordered_map>

namespace {

constexpr int paletteSize = 256, grayCount = 192, colourLevels = 4;

// Numbers the colours of a picture.
class Palette {
public:
    explicit Palette(const QImage& picture) {
        for (int y = 0; y < picture.height() && isExact; ++y) {
            const auto* const row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
            isExact = std::all_of(row, row + picture.width(), [this](QRgb colour) { return Add(colour); });
        }
        if (!isExact)
            SetCommonColours();
    }

    GifByteType Find(QRgb colour) const { return isExact ? numbers.at(colour) : FindNearest(colour); }
    const GifColorType* GetColours() const { return colours.data(); }

private:
    static GifColorType ToGifColour(int red, int green, int blue) {
        return {static_cast<GifByteType>(red), static_cast<GifByteType>(green), static_cast<GifByteType>(blue)};
    }

    bool Add(QRgb colour) {
        if (numbers.contains(colour))
            return true;
        const std::size_t number = numbers.size();
        if (number == paletteSize)
            return false;
        numbers.emplace(colour, static_cast<GifByteType>(number));
        colours[number] = ToGifColour(qRed(colour), qGreen(colour), qBlue(colour));
        return true;
    }

    void SetCommonColours() {
        for (int i = 0; i < grayCount; ++i) {
            const int gray = i * 255 / (grayCount - 1);
            colours[static_cast<std::size_t>(i)] = ToGifColour(gray, gray, gray);
        }
        constexpr int step = 255 / (colourLevels - 1);
        for (int i = 0; i < paletteSize - grayCount; ++i)
            colours[static_cast<std::size_t>(grayCount + i)] =
                ToGifColour(i / colourLevels / colourLevels * step, i / colourLevels % colourLevels * step,
                            i % colourLevels * step);
    }

    static GifByteType FindNearest(QRgb colour) {
        constexpr int hardlyColoured = 24;
        const auto [lowest, highest] = std::minmax({qRed(colour), qGreen(colour), qBlue(colour)});
        const auto getLevel = [](int value, int count) { return (value * (count - 1) + 127) / 255; };
        if (highest - lowest < hardlyColoured)
            return static_cast<GifByteType>(getLevel(qGray(colour), grayCount));
        const int red = getLevel(qRed(colour), colourLevels), green = getLevel(qGreen(colour), colourLevels),
                  blue = getLevel(qBlue(colour), colourLevels);
        return static_cast<GifByteType>(grayCount + (red * colourLevels + green) * colourLevels + blue);
    }

    bool isExact = true;
    std::unordered_map<QRgb, GifByteType> numbers;
    std::array<GifColorType, paletteSize> colours{};
};

bool WritePicture(GifFileType& gif, const QImage& picture) {
    const int width = picture.width(), height = picture.height();
    const Palette palette(picture);
    constexpr int bitsOfColour = 8;
    const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(
        GifMakeMapObject(paletteSize, palette.GetColours()), GifFreeMapObject);
    if (EGifPutScreenDesc(&gif, width, height, bitsOfColour, 0, map.get()) == GIF_ERROR ||
        EGifPutImageDesc(&gif, 0, 0, width, height, false, nullptr) == GIF_ERROR)
        return false;
    std::vector<GifPixelType> line(static_cast<std::size_t>(width));
    for (int y = 0; y < height; ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        std::transform(row, row + width, line.begin(), [&](QRgb colour) { return palette.Find(colour); });
        if (EGifPutLine(&gif, line.data(), width) == GIF_ERROR)
            return false;
    }
    return true;
}

} // namespace

bool WriteGif(const QImage& picture, QIODevice& file) {
    const auto write = [](GifFileType* gif, const GifByteType* bytes, int count) {
        return static_cast<int>(
            static_cast<QIODevice*>(gif->UserData)->write(reinterpret_cast<const char*>(bytes), count));
    };
    int error = 0;
    GifFileType* const gif = EGifOpen(&file, write, &error);
    if (!gif)
        return false;
    const bool isWritten = WritePicture(*gif, picture.convertToFormat(QImage::Format_RGB32));
    return EGifCloseFile(gif, &error) != GIF_ERROR && isWritten;
}
