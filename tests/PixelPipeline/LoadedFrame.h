#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPixelPipeline.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Images/DMImage.h"

#include <dcmtk/dcmdata/dctk.h>

#include <functional>
#include <memory>

// A frame of an image that has this data set.
class LoadedFrame {
public:
    explicit LoadedFrame(std::unique_ptr<DMDataset> dataset, int number = 1) {
        image.SetDataset(std::move(dataset));
        image.ValidateDataset();
        frame = DMFrame(&image, number);
    }
    explicit LoadedFrame(std::unique_ptr<DcmDataset> dataset)
        : LoadedFrame(std::make_unique<DMDataset>(std::move(dataset))) {}

    DMImage& GetImage() { return image; }
    const DMFrame& GetFrame() const { return frame; }

private:
    DMImage image;
    DMFrame frame;
};
