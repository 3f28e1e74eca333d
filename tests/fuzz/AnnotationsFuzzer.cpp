// The text in which an image keeps its annotations. What has been written once must be read and written again without a
// change; some kinds exchange their points each time.
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

#include <cstdlib>

namespace {

std::string Rewrite(std::string_view text, const DMTransformation& transformation) {
    DMAnnotationsOverlay overlay(transformation);
    DMAnnotationsOverlayParser(overlay).Parse(text);
    overlay.ApplyCalibration([](const auto&) { return DMCalibrationInfo(0.5, 0.5); });
    overlay.AnnotationAt({10, 10}, 3, true, {});
    std::string written;
    overlay.WriteAnnotations(written);
    DMAnnotationsOverlay::CarryOverForeignRecords(text, written);
    return written;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    DMTransformation transformation;
    transformation.SetAspectRatio(1.5);
    const std::string written = Rewrite({reinterpret_cast<const char*>(data), size}, transformation);
    if (Rewrite(Rewrite(written, transformation), transformation) != written)
        std::abort();
    return 0;
}
