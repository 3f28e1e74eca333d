#pragma once

#include <string>

class DMImage;
class DMLumedraDoc;

// Stores how large the pixels of an image are, which the user has just told, in the background. When another reader has
// calibrated it since it was opened, his calibration stays, and the measurements here follow it.
void SaveCalibration(DMImage& image, const std::string& former, DMLumedraDoc& document);
