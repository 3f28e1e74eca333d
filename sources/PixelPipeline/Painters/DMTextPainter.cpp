#include "PixelPipeline/Painters/DMTextPainter.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/DMViewPortPresentationState.h"

#include <cmath>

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
        return "WC: " + std::to_string(std::lround(window.GetCenter()));
    case tag::WindowWidth:
        return "WW: " + std::to_string(std::lround(window.GetWidth()));
    default:
        return annotation.GetText();
    }
}
