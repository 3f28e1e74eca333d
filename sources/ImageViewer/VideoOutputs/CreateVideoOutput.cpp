#include "ImageViewer/VideoOutputs/CreateVideoOutput.h"

#include "ImageViewer/VideoOutputs/DMFastVideoOutput.h"
#include "ImageViewer/VideoOutputs/DMGdiplusVideoOutput.h"

std::unique_ptr<DMVideoOutput> CreateVideoOutput(VideoOutputType type) {
    switch (type) {
    case VideoOutputType::Gdi:
        break;
    case VideoOutputType::Gdiplus:
        return std::make_unique<DMGdiplusVideoOutput>();
    case VideoOutputType::Fast:
        return std::make_unique<DMFastVideoOutput>();
    }
    return std::make_unique<DMGdiVideoOutput>();
}
