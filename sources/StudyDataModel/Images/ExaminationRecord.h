#pragma once

#include <string_view>

class DMImage;

// What machines write about how the images were made: the radiation dose, the contrast agent, each step, the protocol
// of the scan. Nearly every CT has one, as a report or a picture of a page, which nobody reads the images for.
bool IsExaminationRecord(std::string_view storageClass, std::string_view seriesDescription); // as far as archives tell
bool IsExaminationRecord(const DMImage& image); // some are known only when their data set has come

bool IsScreenCapture(std::string_view storageClass);
