#pragma once

#include "PixelPipeline/Scaling/TurnedBitmap.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <memory>

class DMFrame;
class DMGdiplusBitmap;
class DMPixelPipelineImplementation;

// Turns the stored pixels of one frame into pictures. It reads them where the frame's data set holds them, so the image
// must keep its data set.
class DMPixelPipeline {
public:
    // How a view wants to see the frame
    struct View {
        DMWindowLevel window{0, DMWindowLevel::NoWindow}; // one without a width stands for the default window
        bool invert = false;                              // relative to how the image wants to be seen
        Orientation orientation;
        RECT displayedArea{0, 0, 0xFFFF, 0xFFFF}; // in image pixels; no image reaches beyond this
        int reduction = 0;                        // 0: all pixels, 1: every second row and column, 2: every fourth
        bool showOverlays = true;
        bool showShutters = true;

        bool operator==(const View&) const = default;
    };

    // Throws when the data set does not tell how its pixels are laid out.
    explicit DMPixelPipeline(const DMFrame& frame);
    ~DMPixelPipeline();

    // Makes the bitmap anew, in the size of the displayed area. It is not valid when nothing of the image lies there.
    void Process(const View& view, DMGdiplusBitmap& bitmap);

    double GetModalityValue(int row, int column) const; // 0 outside the image
    int CountDecimals() const;                          // that these values are to be shown with
    DMWindowLevel ComputeDefaultWindow() const;
    bool IsHologicProcessingImage() const;

private:
    std::unique_ptr<DMPixelPipelineImplementation> implementation;
};
