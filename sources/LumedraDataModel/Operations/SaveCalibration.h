#pragma once

class DMImage;
class DMLumedraDoc;

// Gives the measurements in an image the size of its pixels that the user has just told, in millimetres, and stores it
// in the background. False when he does not wait for what others have drawn there, or one of them has calibrated it
// since it was opened: then that calibration stays, the measurements here follow it, and the user is told.
bool Calibrate(DMImage& image, double pixelSize, DMLumedraDoc& document);
