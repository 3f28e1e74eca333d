// The text in which an image keeps its annotations, painted at several zooms.
#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QImage>
#include <QPainter>

// Qt keeps its fonts to the end.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libQt6Gui";
}
extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    DMViewPortPresentationState state;
    DMAnnotationsOverlay overlay(state.GetTransformation());
    DMAnnotationsOverlayParser(overlay).Parse({reinterpret_cast<const char*>(data), size});
    overlay.ApplyCalibration([](const auto&) { return DMCalibrationInfo(0.5, 0.5); });

    static QImage picture(200, 200, QImage::Format_RGB32);
    QPainter device(&picture);
    for (const float zoom : {1.F, 0.1F, 30.F}) {
        state.SetZoomFactor(zoom);
        DMGdiOverlayPainter(device, {state, {0, 0, picture.width(), picture.height()}, {}}).PaintOverlays({&overlay});
    }
    return 0;
}
