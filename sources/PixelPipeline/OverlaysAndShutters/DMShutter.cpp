#include "PixelPipeline/OverlaysAndShutters/DMShutter.h"

bool DMShutter::Initialize(const std::string& shape, const DMDataset& dataset) {
    if (shape.find(kind) == std::string::npos)
        return false;
    try {
        Read(dataset);
        enabled = true;
    } catch (const DMException& exception) {
        LogException(failureLevel, exception);
    }
    return enabled;
}
