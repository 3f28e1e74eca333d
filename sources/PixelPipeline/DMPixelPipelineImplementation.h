#pragma once

#include "PixelPipeline/DMCircularShutter.h"
#include "PixelPipeline/DMOverlaySet.h"
#include "PixelPipeline/DMPixelLUT.h"
#include "PixelPipeline/DMRectangularShutter.h"
#include "PixelPipeline/FramePixels.h"
#include "PixelPipeline/GrayStages.h"
#include "PixelPipeline/TurnedBitmap.h"
#include "Platform/Types.h"
#include "StudyDataModel/DMWindowLevel.h"

#include <memory>
#include <string>
#include <vector>

class DMDataset;
class DMGdiplusBitmap;

// Reads from the data set, once, what the pipeline of a frame needs, and makes pictures of it.
class DMPixelPipelineImplementation {
public:
    // How a view wants to see the frame
    struct View {
        DMWindowLevel window{0, DMWindowLevel::NoWindow}; // one without a width stands for the default window
        bool invert = false;
        Orientation orientation;
        RECT displayedArea; // in image pixels; the last column and row are included
        int reduction = 0;  // 2 to this power is the distance of the columns and rows that are shown
        bool showOverlays = true;
        bool showShutters = true;
    };

    DMPixelPipelineImplementation(const DMDataset& dataset, int frameNumber);

    View& GetView() { return view; }

    void Process(DMGdiplusBitmap& bitmap, bool keepTable);

    int GetModalityValue(int row, int column) const;
    DMWindowLevel ComputeDefaultWindow() const;
    bool IsInherentlyInverted() const { return isInherentlyInverted; }
    bool IsHologicProcessingImage() const { return isHologicProcessingImage; }

private:
    void ReadColours(const std::string& interpretation);
    void ReadGrayStages(const std::string& interpretation);
    void ReadShutters();
    void BuildTable();
    std::vector<const DMShutter*> GetShownShutters() const;
    RECT GetRenderedArea() const;
    void ReportMissingPixels() const;

    const DMDataset& dataset;
    FramePixels pixels;
    std::string sopInstanceUid;
    bool isInherentlyInverted = false;
    bool isHologicProcessingImage = false;
    GrayStages stages;
    std::vector<DMDicomLUT> palette; // red, green and blue; empty unless the pixels are numbers of colours
    bool hasLuminance = false;       // the colours are YCbCr
    DMOverlaySet overlays;
    DMCircularShutter circularShutter;
    DMRectangularShutter rectangularShutter;
    std::uint8_t shutterShade = 0;
    View view;
    std::unique_ptr<DMPixelLUT> table;
};
