#include "ImageViewer/Commands/AnnotationEdit.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"

AnnotationEdit::AnnotationEdit(const DMFrameView& view, std::string description,
                               const std::vector<DMAnnotation*>& annotations)
    : DMReversableCommand(std::move(description)),
      document(view.GetLumedraDocument()),
      image(view.GetCurrentImage()),
      frameNumber(view.GetState().GetFrame().GetFrameNumber()),
      annotations(annotations.begin(), annotations.end()) {}

AnnotationEdit::AnnotationEdit(const DMFrameView& view, DMAnnotation& annotation)
    : AnnotationEdit(view, platform::LoadString(6118), {&annotation}) {
    otherShape = annotation.KeepShape();
}

void AnnotationEdit::Unexecute() {
    auto* const changed = dynamic_cast<DMImage*>(image.Get());
    if (!changed)
        return;
    DMAnnotationsOverlay& overlay = *changed->GetAnnotationsOverlay();
    Toggle(overlay);
    changed->CalibrateMeasurements(); // it may lie in a part of the image with another scale again
    SaveAnnotations(*changed, document);
    DMOverlayHint hint(overlay);
    document.UpdateAllViews(nullptr, hint::AnnotationsChanged, &hint);
}

// Another reader may have deleted them meanwhile.
void AnnotationEdit::Toggle(DMAnnotationsOverlay& overlay) {
    if (!taken.empty()) {
        for (auto& annotation : std::exchange(taken, {}))
            overlay.AddAnnotation(std::move(annotation));
        return;
    }
    for (const auto& annotation : annotations)
        if (annotation.Get() && otherShape) {
            std::exchange(otherShape, annotation.Get()->KeepShape())();
        } else if (auto removed = overlay.RemoveAnnotation(annotation.Get())) {
            annotation.Get()->SetSelected(false); // when it comes back
            taken.push_back(std::move(removed));
        }
}

bool AnnotationEdit::IsSeen() const {
    const QWidget* const front = platform::GetWindowInUse();
    return std::ranges::any_of(document.GetViews(), [&](const platform::View* each) {
        const auto* const view = dynamic_cast<const DMFrameView*>(each);
        return view && !view->visibleRegion().isEmpty() &&
               (!front || view->isActiveWindow() || !front->geometry().intersects(view->window()->geometry())) &&
               view->GetState().GetFrame() == DMFrame(dynamic_cast<DMImage*>(image.Get()), frameNumber);
    });
}
