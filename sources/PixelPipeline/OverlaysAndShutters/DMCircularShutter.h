#pragma once

#include "PixelPipeline/OverlaysAndShutters/DMShutter.h"

class DMCircularShutter : public DMShutter {
public:
    DMCircularShutter() : DMShutter("CIRCULAR", LogLevel::Warn) {}

    bool IsInside(int column, int row) const override;

private:
    void Read(const DMDataset& dataset) override;

    int radius = 0; // 0 hides nothing
    int centreColumn = 0;
    int centreRow = 0;
};
