#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/DMMeasurementAnnotation.h"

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

void DMAnnotationsOverlay::ApplyCalibration(const DMCalibrationInfo& calibration) {
    for (const auto& annotation : annotations)
        if (auto* measurement = dynamic_cast<DMMeasurementAnnotation*>(annotation.get())) {
            measurement->SetCalibration(calibration);
            measurement->ApplyCalibration();
        }
}

bool DMAnnotationsOverlay::DeleteAllPureAnnotations(AnnotationKind kind) {
    return std::erase_if(annotations, [&](const auto& annotation) { return annotation->IsOfKind(kind); }) > 0;
}
