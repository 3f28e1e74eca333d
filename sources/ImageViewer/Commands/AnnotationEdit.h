#pragma once

#include "LumedraInfrastructure/Undo/DMReversableCommand.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

#include <memory>
#include <vector>

class DMAnnotationsOverlay;
class DMDicomTreeElement;
class DMFrameView;
class DMLumedraDoc;

// What the user has done to annotations of the image that the view shows. What was drawn or deleted is put in or taken
// out again, what was reshaped gets its other shape; all that others have drawn there stays.
class AnnotationEdit : public DMReversableCommand {
public:
    // They have just been drawn, or are deleted when this is carried out.
    AnnotationEdit(const DMFrameView& view, std::string description, const std::vector<DMAnnotation*>& annotations);
    // It is about to be dragged, turned or reshaped.
    AnnotationEdit(const DMFrameView& view, DMAnnotation& annotation);

    void Unexecute() override;
    bool IsSeen() const override; // not behind the work list, for example

private:
    void Toggle(DMAnnotationsOverlay& overlay);

    DMLumedraDoc& document; // which has the image
    const platform::WeakPointer<DMDicomTreeElement> image;
    const int frameNumber;
    const std::vector<platform::WeakPointer<DMAnnotation>> annotations;
    std::vector<std::unique_ptr<DMAnnotation>> taken; // those of them that are not in the image
    std::function<void()> otherShape;                 // null: they are put in or taken out
};
