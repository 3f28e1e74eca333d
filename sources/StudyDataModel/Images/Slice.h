#pragma once

#include "StudyDataModel/Images/DMVector3d.h"

#include <optional>

class DMImage;

// A series of magnetic resonance may show each place of the patient several times, and each time something else.
struct Weighting {
    std::optional<double> bValue;   // of diffusion, in seconds per square millimetre
    std::optional<double> echoTime; // in milliseconds
};

// What tells a frame from the others of its series
struct Slice {
    std::optional<DMVector3d> position; // of its first pixel
    DMVector3d normal;                  // 0 when the image does not tell
    Weighting weighting;
};

Slice ReadSlice(const DMImage& image, int frame); // DMImage::GetSlice remembers it
