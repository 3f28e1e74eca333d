#include "ImageViewer/Commands/AnnotationRemoval.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

AnnotationRemoval::AnnotationRemoval(DMFrameView& view, unsigned command, const std::vector<DMAnnotation*>& annotations)
    : AnnotationCommand(GetCommandName(command), view), annotations(annotations.begin(), annotations.end()) {}

void AnnotationRemoval::Remove() {
    const auto overlay = GetImage()->GetAnnotationsOverlay();
    for (const auto& annotation : annotations)
        if (auto taken = overlay->RemoveAnnotation(annotation.Get())) {
            annotation.Get()->SetSelected(false); // when it comes back
            removed.push_back(std::move(taken));
        }
}

void AnnotationRemoval::Execute() {
    if (!GetImage())
        return;
    Remove();
    TellOthers();
}

void AnnotationRemoval::Unexecute() {
    if (!GetImage())
        return;
    for (auto& annotation : std::exchange(removed, {}))
        GetImage()->GetAnnotationsOverlay()->AddAnnotation(std::move(annotation));
    GetImage()->CalibrateMeasurements(); // which may have changed meanwhile
    TellOthers();
}

void AnnotationRemoval::TellOthers() const {
    SaveAnnotations(*GetImage(), document);
    DMOverlayHint hint(*GetImage()->GetAnnotationsOverlay());
    document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
}

AnnotationAddition::AnnotationAddition(DMFrameView& view, const std::string& description, DMAnnotation& added)
    : CCommand(description), removal(view, command::DeleteAnnotation, {&added}) {}
