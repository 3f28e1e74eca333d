#pragma once

#include <string_view>

class DMImage;

// What machines write about how the images were made: the radiation dose, the contrast agent, each step, the protocol
// of the scan. Nearly every CT has one, which nobody reads the images for.
bool IsExaminationRecord(std::string_view storageClass); // as far as archives tell
bool IsExaminationRecord(const DMImage& report);         // it must have its data set
