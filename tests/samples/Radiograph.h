#pragma once

#include "samples/Header.h"
#include "samples/Picture.h"

namespace samples {

struct Detector {
    float spacing; // millimetres between pixels
    int columns;
    int rows;
};

// The same detector with fewer, larger pixels; 0: as it is
Detector Scaled(const Detector&, int matrix);

// What the reading station of a detector makes of the exposure: the log of what arrived, the wide range of a body
// narrowed so that all of it shows, edges a little sharper. Given the millimetres of water in the way of each ray; 0 is
// black then, 1 white.
Picture Develop(Picture water, float spacing, int seed);

void PutDigitalDetector(DcmDataset&, const Detector&); // what a DX image tells of it
void PutExposure(DcmDataset&, const Picture& developed, const char* photometric);

} // namespace samples
