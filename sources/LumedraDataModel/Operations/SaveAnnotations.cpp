#include "LumedraDataModel/Operations/SaveAnnotations.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Images/DMImage.h"

void SaveAnnotations(DMImage& image, DMLumedraDoc& document) {
    const auto overlay = image.GetAnnotationsOverlay();
    const std::string known = overlay->GetKnownText(), text = overlay->GetText();
    if (HaveSameAnnotations(text, known))
        return;
    const auto onEnd = [=, &document, calibration = image.GetAttributeValue(tag::PixPm),
                        pointer = platform::WeakPointer<DMDicomTreeElement>(&image)](const DMException* failure) {
        auto* const stored = dynamic_cast<DMImage*>(pointer.Get());
        if (!stored || document.GetOperations().GetAttributeWriter().IsStoring(*stored, tag::GraphAttribute))
            return;
        std::string present;
        stored->GetInstanceProperty(tag::GraphAttribute, present, "");
        if (failure)
            return overlay->SetKnownText(present); // the next change brings this one, too
        const bool isCalibratedAnew = stored->GetAttributeValue(tag::PixPm) != calibration;
        if (!isCalibratedAnew && HaveSameAnnotations(present, text))
            return; // nothing of others has come, and the user may be turning a template
        stored->ReadNewAnnotations();
        ShowAnnotationsAnew(*stored, document);
        if (isCalibratedAnew)
            SaveAnnotations(*stored, document); // templates of another size are stored with another corner
    };
    overlay->SetKnownText(text);
    document.GetOperations().GetAttributeWriter().Store(
        image, tag::GraphAttribute, text, *document.GetPACSProfileManager().GetSelectedProfile(), onEnd, known);
}

void ShowAnnotationsAnew(DMImage& image, DMLumedraDoc& document) {
    DMOverlayHint hint(*image.GetAnnotationsOverlay());
    document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
}
