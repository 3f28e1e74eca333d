#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/DMTransformation.h"

// The user's annotations and measurements of an image.
class DMAnnotationsOverlay : public DMOverlay {
public:
    explicit DMAnnotationsOverlay(const DMTransformation& imageTransformation);

    const DMTransformation& GetTransformation() const { return transformation; }

    void WriteAnnotations(std::string& text) const;
    // Appends the records of the stored text that belong to other programs; true when there were any.
    static bool CarryOverForeignRecords(const std::string& storedText, std::string& text);

    bool RemoveAnnotation(DMAnnotation* annotation) override; // a component leaves its prosthesis
    bool DeleteAllPureAnnotations(AnnotationKind kind);       // true when there were any
    void DeleteAllPlainAnnotations() { DeleteAllPureAnnotations(AnnotationKind::Plain()); }
    void DeleteAllMeasurements() { DeleteAllPureAnnotations(AnnotationKind::Measurements()); }

private:
    DMTransformation transformation;
};
