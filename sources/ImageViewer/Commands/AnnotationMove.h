#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

class DMDicomTreeElement;
class DMFrameView;
class DMLumedraDoc;

// The user drags an annotation, turns it or reshapes it, and can undo that as long as annotation and image are there.
// It is made before the annotation moves, and recorded when it has moved.
class AnnotationMove : public CCommand {
public:
    AnnotationMove(DMFrameView& view, DMAnnotation& annotation);

    static void Record(std::unique_ptr<AnnotationMove> move);

    void Execute() override { Apply(after); }
    void Unexecute() override { Apply(before); }

private:
    void Apply(const std::function<void()>& restoreShape);

    DMLumedraDoc& document; // as long as it has the image
    const platform::WeakPointer<DMDicomTreeElement> image;
    const platform::WeakPointer<DMAnnotation> annotation;
    const std::function<void()> before;
    std::function<void()> after;
};
