#pragma once

#include <openjpeg.h>

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

using Jpeg2000StreamPointer = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;

// A code-stream in memory, as the JPEG 2000 library reads it.
class Jpeg2000Input {
public:
    explicit Jpeg2000Input(std::span<const std::uint8_t> bytes) : bytes(bytes) {}
    Jpeg2000StreamPointer Open(); // must not outlive this object

private:
    std::span<const std::uint8_t> bytes;
    std::size_t position = 0;
};

// A code-stream in memory, as the library writes it.
class Jpeg2000Output {
public:
    Jpeg2000StreamPointer Open(); // must not outlive this object
    const std::vector<std::uint8_t>& GetBytes() const { return bytes; }

private:
    std::vector<std::uint8_t> bytes;
    std::size_t position = 0;
};
