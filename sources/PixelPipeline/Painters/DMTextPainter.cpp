#include "PixelPipeline/Painters/DMTextPainter.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <cmath>

namespace {

// In a narrow window the values have fractions.
std::string FormatWindowValue(double value, const DMWindowLevel& window) {
    constexpr double narrow = 10, mostDecimals = 6;
    if (window.GetWidth() >= narrow)
        return std::to_string(std::lround(value));
    return FormatNumber(value, static_cast<int>(std::clamp(2 - std::log10(window.GetWidth()), 1.0, mostDecimals)));
}

} // namespace

void DMTextPainter::DrawText(const DMTextAnnotation& annotation) {
    if (const auto* fixedText = dynamic_cast<const DMFixedTextAnnotation*>(&annotation))
        DrawFixedText(*fixedText);
    else
        DrawTextAnnotation(annotation);
}

std::string DMTextPainter::GetFixedText(const DMFixedTextAnnotation& annotation) const {
    const DMWindowLevel& window = settings.state.GetWindowLevel();
    switch (annotation.GetTag()) {
    case tag::WindowCenter:
        return "WC: " + FormatWindowValue(window.GetCenter(), window);
    case tag::WindowWidth:
        return "WW: " + FormatWindowValue(window.GetWidth(), window);
    default:
        return annotation.GetText();
    }
}
