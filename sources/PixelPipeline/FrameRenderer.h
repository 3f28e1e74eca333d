#pragma once

#include "PixelPipeline/ShownLines.h"

#include <cstdint>
#include <span>
#include <vector>

class DMDicomLUT;
class DMOverlaySet;
class DMPixelLUT;
class DMShutter;
class FramePixels;
class TurnedBitmap;

// What a picture of a frame is made of. All of it must outlive the renderer.
struct PictureContent {
    const FramePixels& pixels;
    const DMPixelLUT& shades;            // of gray images
    std::span<const DMDicomLUT> palette; // red, green and blue; empty when the samples are no numbers of colours
    bool hasLuminance;                   // the samples are not red, green and blue, but YCbCr
    const DMOverlaySet* overlays;        // null: not shown
    std::vector<const DMShutter*> shutters;
    std::uint8_t shutterShade; // of what the shutters hide

    int GetSamplesPerPixel() const; // of the picture
};

// Draws a frame, row by row and on all cores.
class FrameRenderer {
public:
    FrameRenderer(const PictureContent& content, const ShownLines& columns) : content(content), columns(columns) {}

    // Into a black bitmap. Pixels that the data set lacks stay black.
    void Draw(const ShownLines& rows, const TurnedBitmap& bitmap) const;

private:
    void DrawRow(int row, std::uint8_t* target) const;
    void DrawPixels(int row, int count, std::uint8_t* target) const;
    void DrawOverlays(int row, int count, std::uint8_t* target) const;
    void DrawShutters(int row, int count, std::uint8_t* target) const;
    bool IsShuttered(int column, int row) const;

    // Makes a byte of the picture out of the same sample of each pixel.
    template <class Map>
    void MapSamples(int row, int sample, int count, std::uint8_t* target, Map map) const;

    const PictureContent& content;
    const ShownLines columns;
};
