#pragma once

#include "ImageViewer/Commands/AnnotationCommand.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

// The user drags an annotation, turns it or reshapes it, and can undo that as long as annotation and image are there.
// It is made before the annotation moves, and recorded when it has moved.
class AnnotationMove : public AnnotationCommand {
public:
    AnnotationMove(DMFrameView& view, DMAnnotation& annotation);

    static void Record(std::unique_ptr<AnnotationMove> move);

    void Execute() override { Apply(after); }
    void Unexecute() override { Apply(before); }

private:
    void Apply(const std::function<void()>& restoreShape);

    const platform::WeakPointer<DMAnnotation> annotation;
    const std::function<void()> before;
    std::function<void()> after;
};
