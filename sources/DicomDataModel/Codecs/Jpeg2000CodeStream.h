#pragma once

#include "DicomDataModel/Codecs/DMPixelModule.h"

#include <cstdint>
#include <span>

// Code-streams come from outside and the decoder takes memory for whatever they claim to hold. These look at the
// claims first; they throw JPEG2000_DECOMPRESSION.

// The code-stream itself, without the file format that some writers leave around it.
std::span<const std::uint8_t> FindJpeg2000CodeStream(std::span<const std::uint8_t> data);

// Returns when the code-stream is whole, holds a frame of this size, and can hold as much as it says. The answer is the
// number of pixels in a tile: tiles are decoded one after the other.
std::uint64_t CheckJpeg2000CodeStream(std::span<const std::uint8_t> codeStream, const DMPixelModule& pixels);
