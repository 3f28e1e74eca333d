#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "PixelPipeline/DMPixelPipeline.h"
#include "PixelPipeline/OverlaysAndShutters/DMCircularShutter.h"
#include "PixelPipeline/OverlaysAndShutters/DMOverlaySet.h"
#include "PixelPipeline/OverlaysAndShutters/DMRectangularShutter.h"
#include "PixelPipeline/Values/DMPixelLUT.h"
#include "PixelPipeline/Values/FramePixels.h"
#include "PixelPipeline/Values/GrayStages.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <memory>
#include <string>
#include <vector>

class DMGdiplusBitmap;
class DMImage;

// Reads from the data set, once, what the pipeline of a frame needs, and makes pictures of it.
class DMPixelPipelineImplementation {
public:
    DMPixelPipelineImplementation(DMImage& image, int frameNumber); // which has its data set

    void Process(const DMPixelPipeline::View& view, DMGdiplusBitmap& bitmap);

    double GetModalityValue(int row, int column) const;
    int CountDecimals() const { return stages.CountDecimals(); }
    DMWindowLevel ComputeDefaultWindow() const;
    bool IsHologicProcessingImage() const { return isHologicProcessingImage; }

private:
    void ReadColours(const std::string& interpretation);
    void ReadGrayStages(const std::string& interpretation);
    void ReadShutters();
    DMWindowLevel FindWindowOfStack() const;
    DMWindowLevel SpanValues(const std::vector<char>& samples) const;
    const DMPixelLUT& GetTable(const DMWindowLevel& window, bool invert);
    std::vector<const DMShutter*> GetShownShutters(bool areShown) const;
    void ReportMissingPixels() const;

    DMImage& image;
    const DMDataset dataset; // as the frame has it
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

    // The table of the last picture. It serves as long as neither window nor inversion change.
    std::unique_ptr<DMPixelLUT> table;
    DMWindowLevel windowOfTable{0, DMWindowLevel::NoWindow};
    bool invertOfTable = false;
};
