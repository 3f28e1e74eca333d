#include "samples/Noise.h"

namespace samples {

namespace {

// The slope in one of the twelve directions from a cube's centre to its edges
float Slope(std::uint32_t hash, float x, float y, float z) {
    const std::uint32_t direction = hash & 15;
    const float u = direction < 8 ? x : y;
    const float v = direction < 4 ? y : direction == 12 || direction == 14 ? x : z;
    return ((direction & 1) ? -u : u) + ((direction & 2) ? -v : v);
}

float Fade(float t) {
    return t * t * t * (t * (t * 6 - 15) + 10);
}

} // namespace

float Noise(float x, float y, float z) {
    const float columnStart = std::floor(x), rowStart = std::floor(y), sliceStart = std::floor(z);
    const int column = static_cast<int>(columnStart), row = static_cast<int>(rowStart);
    const int slice = static_cast<int>(sliceStart);
    x -= columnStart;
    y -= rowStart;
    z -= sliceStart;
    const float u = Fade(x), v = Fade(y), w = Fade(z);
    const auto corner = [&](int dx, int dy, int dz) {
        return Slope(Hash(column + dx, row + dy, slice + dz), x - static_cast<float>(dx), y - static_cast<float>(dy),
                     z - static_cast<float>(dz));
    };
    const auto side = [&](int dz) {
        return Mix(Mix(corner(0, 0, dz), corner(1, 0, dz), u), Mix(corner(0, 1, dz), corner(1, 1, dz), u), v);
    };
    return z == 0 ? side(0) : Mix(side(0), side(1), w);
}

float Fractal(float x, float y, float z, int octaves, float gain) {
    float sum = 0, height = 1;
    for (int octave = 0; octave < octaves; ++octave) {
        sum += height * Noise(x, y, z);
        // Turned and moved a little, so that the octaves' grids never lie on each other
        const float turned = x * 1.6f + y * 1.2f + 17.3f;
        y = y * 1.6f - x * 1.2f + 5.7f;
        x = turned;
        z *= 2;
        height *= gain;
    }
    return sum;
}

} // namespace samples
