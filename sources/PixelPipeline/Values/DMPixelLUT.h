#pragma once

#include <array>
#include <cstdint>

class DMWindowLevel;
class FramePixels;
struct GrayStages;

// All stages of a gray image in one table: the shade of every sample that a pixel may have.
class DMPixelLUT {
public:
    DMPixelLUT(const FramePixels& pixels, const GrayStages& stages, const DMWindowLevel& window, bool inverted);

    const std::uint8_t* GetShades() const { return shades.data(); } // 65536 of them
    std::uint8_t operator[](std::uint16_t sample) const { return shades[sample]; }

private:
    std::array<std::uint8_t, 65536> shades;
};
