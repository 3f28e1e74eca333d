#include "LumedraDataModel/SaveAnnotations.h"

#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/AttributeWriter.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/DMImage.h"

void SaveAnnotations(DMImage& image, DMLumedraDoc& document) {
    const auto overlay = image.GetAnnotationsOverlay();
    const std::string stored = image.GetAttributeValue(tag::GraphAttribute).value_or("");
    const std::string nothing = "N";
    std::string text = nothing;
    overlay->WriteAnnotations(text);
    DMAnnotationsOverlay::CarryOverForeignRecords(stored, text);
    if (text == nothing)
        text.clear();
    if (text == stored)
        return;
    overlay->AddKnownRecords(text);
    const auto merge = [text, known = overlay->GetKnownRecords()](const std::string& present) {
        return DMAnnotationsOverlay::MergeRecords(present, text, known);
    };
    const auto showNewOnes = [&document, pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const auto*) {
        auto* const image = dynamic_cast<DMImage*>(pointer.Get());
        if (!image || !image->ReadNewAnnotations())
            return;
        DMOverlayHint hint(*image->GetAnnotationsOverlay());
        document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
    };
    document.GetAttributeWriter().Store(image, tag::GraphAttribute, text,
                                        *document.GetPACSProfileManager().GetSelectedProfile(), showNewOnes, merge);
}
