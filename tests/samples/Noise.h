#pragma once

#include <cmath>
#include <cstdint>

// Randomness that depends on the place alone, so that images can be made in any order and always come out the same.
namespace samples {

constexpr std::uint32_t Hash(std::int32_t x, std::int32_t y, std::int32_t z) {
    std::uint32_t hash = static_cast<std::uint32_t>(x) * 0x9e3779b1u ^ static_cast<std::uint32_t>(y) * 0x85ebca77u ^
                         static_cast<std::uint32_t>(z) * 0xc2b2ae3du;
    hash = (hash ^ hash >> 15) * 0x2c1b3c6du;
    hash = (hash ^ hash >> 12) * 0x297a2d39u;
    return hash ^ hash >> 15;
}

// 0 to 1
constexpr float Uniform(std::int32_t x, std::int32_t y = 0, std::int32_t z = 0) {
    return static_cast<float>(Hash(x, y, z) >> 8) / static_cast<float>(1 << 24);
}

// Normally distributed, with a deviation of 1
inline float Grain(std::int32_t x, std::int32_t y, std::int32_t z = 0) {
    const std::uint32_t hash = Hash(x, y, z);
    const auto sum = (hash & 255) + (hash >> 8 & 255) + (hash >> 16 & 255) + (hash >> 24);
    return (static_cast<float>(sum) - 510.0f) / 147.8f;
}

// Smooth hills and valleys about one unit wide, -1 to 1
float Noise(float x, float y, float z = 0);

// The same with ever smaller detail on top, each octave half as wide and `gain` as high
float Fractal(float x, float y, float z, int octaves, float gain = 0.5f);

// 0 below `from`, 1 above `to`, smooth in between
inline float Step(float from, float to, float value) {
    const float t = std::fmin(1.0f, std::fmax(0.0f, (value - from) / (to - from)));
    return t * t * (3 - 2 * t);
}

inline float Mix(float a, float b, float share) {
    return a + (b - a) * share;
}

} // namespace samples
