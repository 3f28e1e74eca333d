#pragma once

#include "ImageViewer/VideoOutputs/DMGdiVideoOutput.h"

// The output of good quality: pictures are scaled smoothly.
class DMGdiplusVideoOutput : public DMGdiVideoOutput {
protected:
    Scaling ChooseScaling(SIZE, SIZE) const override { return Scaling::Smooth; }
};
