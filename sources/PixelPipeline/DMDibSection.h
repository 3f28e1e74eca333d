#pragma once

#include "PixelPipeline/DMPixmap.h"
#include "Platform/Drawing/ColorsAndFonts.h"

#include <optional>
#include <vector>

// A picture whose rows begin at multiples of 4 bytes, as painting wants it.
class DMDibSection : public DMPixmap {
public:
    void Create(int height, int width, int samplesPerPixel) override; // a failure leaves it invalid
    bool IsValid() const override { return !pixels.empty(); }

    std::uint8_t* GetBits() override { return pixels.data(); }
    const std::uint8_t* GetBits() const override { return pixels.data(); }
    int GetStride() const override { return stride; }
    int GetHeight() const override { return height; }
    int GetWidth() const override { return width; }
    int GetSamplesPerPixel() const override { return samplesPerPixel; }

    // None outside the picture. The gray value of a colour is the mean of its samples; a gray pixel has no colour.
    std::optional<int> GetGrayValue(int row, int column) const;
    std::optional<COLORREF> GetRGB(int row, int column) const;

private:
    const std::uint8_t* FindPixel(int row, int column) const;

    std::vector<std::uint8_t> pixels;
    int stride = 0;
    int height = 0;
    int width = 0;
    int samplesPerPixel = 1;
};
