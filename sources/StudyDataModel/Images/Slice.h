#pragma once

#include "StudyDataModel/Images/DMVector3d.h"

#include <optional>
#include <string>

class DMFrame;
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

// Positions in two images can be compared when this is the same. Images that do not tell it have at least the patient's
// position in common when they are of one study.
std::string GetFrameOfReference(const DMFrame& frame);

// False also for those that do not tell how they lie. Where nearly parallel ones cut each other says nothing.
bool AreCrossing(const Slice& slice, const Slice& other);

Slice ReadSlice(const DMImage& image, int frame); // DMImage::GetSlice remembers it
