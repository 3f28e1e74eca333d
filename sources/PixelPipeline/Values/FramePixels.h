#pragma once

#include "DicomDataModel/Codecs/DMPixelModule.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class DMDataset;

// The stored pixels of one frame, read where the data set holds them unless they are packed there. A damaged data set
// may have fewer than it says.
class FramePixels {
public:
    FramePixels(const DMDataset& dataset, int frameNumber); // throws when the data set does not tell their layout
    FramePixels(const FramePixels&) = delete;
    FramePixels& operator=(const FramePixels&) = delete;

    int GetColumns() const { return module.columns; }
    int GetRows() const { return module.rows; }
    int GetBitsStored() const { return module.bitsStored; }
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

    std::vector<char> FindSamples() const; // for each that a pixel may have, whether one has it

    // The value of a sample ends at the High Bit. Other bits do not belong to it: they may be overlays.
    std::uint16_t GetValueMask() const { return valueMask; }
    int GetValueShift() const { return valueShift; } // how many bits there are below the value
    int ToValue(std::uint16_t sample) const {
        const int highest = valueMask >> valueShift, value = (sample & valueMask) >> valueShift;
        return IsSigned() && value > highest / 2 ? value - highest - 1 : value;
    }

private:
    void ReadModule(const DMDataset& dataset);
    std::uint16_t ReadSample(const std::uint8_t* first) const;
    bool HasSharedColours(const DMDataset& dataset, std::size_t byteCount) const;
    std::size_t FindPixel(int row, int column) const {
        return (std::size_t{module.columns} * row + column) * pixelStep;
    }

    DMPixelModule module;
    std::ptrdiff_t bytesPerSample = 1;
    std::ptrdiff_t pixelStep = 1;
    std::ptrdiff_t sampleStep = 0;
    std::vector<std::uint8_t> unpacked;
    std::span<const std::uint8_t> bytes;
    std::ptrdiff_t pixelCount = 0; // that are there with all their samples
    std::uint16_t valueMask = 0xFFFF;
    int valueShift = 0;
};
