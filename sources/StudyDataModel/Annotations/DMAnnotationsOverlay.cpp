#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

void DMAnnotationsOverlay::WriteAnnotations(std::string& text) const {
    for (const auto& annotation : annotations)
        annotation->WriteRecord(text, transformation);
}

bool DMAnnotationsOverlay::CarryOverForeignRecords(std::string_view storedText, std::string& text) {
    const std::size_t lengthBefore = text.size();
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitRecords(storedText))
        if (DMAnnotationsOverlayParser::IsForeignRecord(record))
            text.append("\r\n").append(record);
    return text.size() > lengthBefore;
}

bool DMAnnotationsOverlay::DeleteAllPureAnnotations(AnnotationKind kind) {
    return std::erase_if(annotations, [&](const auto& annotation) { return annotation->IsOfKind(kind); }) > 0;
}
