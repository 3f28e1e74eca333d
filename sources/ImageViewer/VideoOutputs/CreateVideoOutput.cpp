#include "ImageViewer/VideoOutputs/CreateVideoOutput.h"

#include "ImageViewer/VideoOutputs/DMDirectDrawVideoOutput.h"
#include "ImageViewer/VideoOutputs/DMFastVideoOutput.h"
#include "ImageViewer/VideoOutputs/DMGdiplusVideoOutput.h"

std::unique_ptr<DMVideoOutput> CreateVideoOutput(VideoOutputType type, QWidget& window, bool onPrimaryMonitor) {
    switch (type) {
    case VideoOutputType::Gdi:
        break;
    case VideoOutputType::Gdiplus:
        return std::make_unique<DMGdiplusVideoOutput>();
    case VideoOutputType::DirectDraw:
        return std::make_unique<DMDirectDrawVideoOutput>(window, onPrimaryMonitor);
    case VideoOutputType::Fast:
        return std::make_unique<DMFastVideoOutput>();
    }
    return std::make_unique<DMGdiVideoOutput>();
}
