#pragma once

#include "PixelPipeline/DMPixelPipeline.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <memory>
#include <optional>

class DMGdiplusBitmap;
class DMPresentationState;
class DMViewPortPresentationState;

enum class BreastSide { Unknown = 0, Left = 1, Right = 2 }; // of the picture

// Stands between a view and the pixel pipeline of the frame that it shows. Without a loaded image it is not valid and
// has no answers.
class DMPipelineMediator {
public:
    struct RoiStatistics {
        double minimum;
        double maximum;
        double mean; // whole where all values are
    };

    explicit DMPipelineMediator(const DMFrame& frame); // throws what the pipeline throws
    ~DMPipelineMediator();

    bool IsValid() const { return pipeline && frame.IsValid(); }

    // Makes the bitmap show the displayed area of the state. False when there is nothing to show. See
    // DMPixelPipeline::View for the reduction.
    bool Render(const DMPresentationState& state, DMGdiplusBitmap& bitmap, int reduction = 0);

    double GetPixelValue(POINT point) const; // after the modality's look-up table; 0 outside the image
    int CountDecimals() const { return pipeline ? pipeline->CountDecimals() : 0; } // to show values and statistics with
    // Of the pixels from left and top to right and bottom, these included, that lie in the image.
    std::optional<RoiStatistics> ComputeRoiStatistics(const RECT& region, bool elliptical) const;
    std::optional<DMWindowLevel> ComputeDefaultWindow(const DMFrame& other) const;
    bool IsHologicProcessingImage() const { return pipeline && pipeline->IsHologicProcessingImage(); }
    BreastSide FindBreastSide(); // the half with less background; throws when there is no data set

private:
    DMFrame frame;
    std::unique_ptr<DMPixelPipeline> pipeline;
};

// What the state asks of the pixel pipeline
DMPixelPipeline::View GetView(const DMPresentationState& state, int reduction);
// Where the image lies in the view; empty when it lies outside.
RECT ComputeDisplayedImageRect(const DMViewPortPresentationState& state, SIZE imageSize);
RECT ClipRect(const RECT& limit, const RECT& target); // what they share; turned inside out when that is nothing
