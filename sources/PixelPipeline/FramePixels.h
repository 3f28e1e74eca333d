#pragma once

#include "DicomDataModel/DMPixelModule.h"

#include <cstddef>
#include <cstdint>
#include <span>

class DMDataset;

// The stored pixels of one frame, read where the data set holds them. A damaged data set may have fewer than it says.
class FramePixels {
public:
    FramePixels(const DMDataset& dataset, int frameNumber); // throws when the data set does not tell their layout

    int GetColumns() const { return module.columns; }
    int GetRows() const { return module.rows; }
    int GetBitsStored() const { return module.bitsStored; }
    int GetHighBit() const { return module.highBit; }
    bool IsSigned() const { return module.pixelRepresentation != 0; }
    bool IsColor() const { return module.samplesPerPixel >= 3; }

    bool HasWords() const { return bytesPerSample > 1; } // samples are of 16 bits, else of 8
    std::ptrdiff_t GetPixelStep() const { return pixelStep; }
    std::ptrdiff_t GetSampleOffset(int sample) const { return sample * sampleStep; } // from the pixel's first one

    // How many pixels the data set has of a row, counted from the left.
    int CountPixels(int row) const;
    int CountWholeRows() const;
    const std::uint8_t* GetRow(int row) const { return bytes.data() + FindPixel(row, 0); }
    bool HasPixel(int row, int column) const;
    std::uint16_t GetSample(int row, int column, int sample = 0) const; // 0 where there is no pixel

    // The bits of a sample up to the High Bit, which are its value. Overlays may lie above them.
    std::uint16_t GetValueMask() const;
    int ToValue(std::uint16_t sample) const;

private:
    std::size_t FindPixel(int row, int column) const {
        return (std::size_t{module.columns} * row + column) * pixelStep;
    }

    DMPixelModule module;
    std::ptrdiff_t bytesPerSample = 1;
    std::ptrdiff_t pixelStep = 1;
    std::ptrdiff_t sampleStep = 0;
    std::span<const std::uint8_t> bytes;
    std::ptrdiff_t pixelCount = 0; // that are there with all their samples
};
