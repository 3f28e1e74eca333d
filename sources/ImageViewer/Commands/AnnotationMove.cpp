#include "ImageViewer/Commands/AnnotationMove.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/SaveAnnotations.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Texts/StringTable.h"

namespace {

constexpr unsigned moveOfAnnotation = 6118;

} // namespace

AnnotationMove::AnnotationMove(DMFrameView& view, DMAnnotation& annotation)
    : AnnotationCommand(platform::LoadString(moveOfAnnotation), view),
      annotation(&annotation),
      before(annotation.KeepShape()) {}

void AnnotationMove::Record(std::unique_ptr<AnnotationMove> move) {
    DMAnnotation* const moved = move->annotation.Get();
    if (!moved)
        return;
    move->after = moved->KeepShape();
    CCommandHistory::Instance().AddCommand(std::move(move));
}

void AnnotationMove::Apply(const std::function<void()>& restoreShape) {
    DMImage* const image = GetImage();
    if (!image || !annotation.Get())
        return;
    restoreShape();
    image->CalibrateMeasurements(); // it may lie in a part of the image with another scale again
    SaveAnnotations(*image, document);
}
