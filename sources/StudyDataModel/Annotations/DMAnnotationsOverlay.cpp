#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/DMOrthoProsthesisAnnotation.h"

void DMAnnotationsOverlay::WriteAnnotations(std::string& text) const {
    for (const auto& annotation : annotations)
        annotation->WriteRecord(text, coordinates);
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

bool DMAnnotationsOverlay::RemoveAnnotation(DMAnnotation* annotation) {
    const auto* component = dynamic_cast<DMOrthoTemplateAnnotation*>(annotation);
    if (!component)
        return DMOverlay::RemoveAnnotation(annotation);
    DMOrthoProsthesisAnnotation& prosthesis = component->GetProsthesis();
    return prosthesis.RemoveComponent(component) &&
           (prosthesis.HasComponents() || DMOverlay::RemoveAnnotation(&prosthesis));
}

bool DMAnnotationsOverlay::DeleteAllPureAnnotations(AnnotationKind kind) {
    return std::erase_if(annotations, [&](const auto& annotation) { return annotation->IsOfKind(kind); }) > 0;
}
