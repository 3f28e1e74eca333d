#pragma once

#include "PixelPipeline/OverlaysAndShutters/DMShutter.h"
#include "Platform/Drawing/Geometry.h"

class DMRectangularShutter : public DMShutter {
public:
    DMRectangularShutter() : DMShutter("RECTANGULAR", LogLevel::Error) {}

    bool IsInside(int column, int row) const override;

private:
    void Read(const DMDataset& dataset) override;

    RECT edges; // which are hidden themselves
};
