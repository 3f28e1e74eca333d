#pragma once

#include <cstddef>
#include <string_view>

class DMImage;

// What machines report about how the images were made: the radiation dose, the contrast agent, each step. Nearly every
// CT has one, for which nobody reads the images.
bool IsExaminationRecord(const DMImage& report);

// A picture of a screen. Series of no more than a few have such pages as those about the dose, which nobody misses.
bool IsScreenCapture(std::string_view storageClass);
constexpr std::size_t mostPages = 3;
