#pragma once

#include "DicomDataModel/DMPixelModule.h"

#include <cstdint>
#include <span>

// Fills the frame, which has the size that the pixel module tells, with the samples of each pixel together. Works with
// all cores that other frames leave free. What cannot be decoded throws DMJpeg2000Message::Jpeg2000Exception.
void DecodeJpeg2000(std::span<const std::uint8_t> data, const DMPixelModule& pixels, std::span<std::uint8_t> frame);
