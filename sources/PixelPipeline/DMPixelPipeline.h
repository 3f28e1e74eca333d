#pragma once

#include "StudyDataModel/DMWindowLevel.h"

#include <memory>

class DMFrame;
class DMGdiplusBitmap;
class DMPixelPipelineImplementation;

// Turns the stored pixels of one frame into a picture. It reads them where the frame's data set holds them, so the
// image must keep its data set. What is set takes effect with the next picture.
class DMPixelPipeline {
public:
    explicit DMPixelPipeline(
        const DMFrame& frame); // throws when the data set does not tell how its pixels are laid out
    ~DMPixelPipeline();

    void SetWindowWidth(double width);
    void SetWindowCenter(double centre);
    void SetInvert(bool requested);     // relative to how the image wants to be seen
    void SetMirror(bool mirror);        // left to right, after the rotation
    void SetRotation(int quarterTurns); // clockwise, 0 to 3
    void SetOverlayMask(int mask);      // 0 hides the overlay planes
    void SetShuttersShown(bool shown);
    void SetReduction(int reduction); // 0: all pixels, 1: every second row and column, 2: every fourth
    void SetDisplayedArea(int left, int top, int right, int bottom); // in image pixels; the last ones are included

    // Creates the bitmap anew. The table from stored to shown values may be kept as long as neither window nor
    // inversion have changed.
    void Process(DMGdiplusBitmap& bitmap, bool keepTable);

    int GetModalityValue(int row, int column) const; // 0 outside the image
    DMWindowLevel ComputeDefaultWindow() const;
    bool IsInherentlyInverted() const;
    bool IsHologicProcessingImage() const;

private:
    std::unique_ptr<DMPixelPipelineImplementation> implementation;
};
