#pragma once

#include <cstdint>

// A picture in memory: rows from the top down, 8 bits for each sample. A pixel has one sample, its gray value, or
// three: blue, green and red.
class DMPixmap {
public:
    virtual ~DMPixmap() = default;

    virtual void Create(int height, int width, int samplesPerPixel) = 0; // all black
    virtual bool IsValid() const = 0;

    virtual std::uint8_t* GetBits() = 0;
    virtual const std::uint8_t* GetBits() const = 0;
    virtual int GetStride() const = 0; // bytes from one row to the next
    virtual int GetHeight() const = 0;
    virtual int GetWidth() const = 0;
    virtual int GetSamplesPerPixel() const = 0;
};
