#pragma once

class DMImage;
class DMLumedraDoc;

// Gives the measurements in an image the size of its pixels that the user has just told, in millimetres, and stores it
// in the background. When another reader has calibrated it since it was opened, that calibration stays, and the user is
// told.
void Calibrate(DMImage& image, double pixelSize, DMLumedraDoc& document);
