#pragma once

#include "ImageViewer/VideoOutputs/DMGdiVideoOutput.h"

// The output of good quality: pictures are scaled smoothly.
class DMGdiplusVideoOutput : public DMGdiVideoOutput {
protected:
    Scaling ChooseScaling(int, int) const override { return options.resample ? Scaling::Smooth : options.scaling; }
};
