#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

#include <memory>
#include <vector>

class DMDicomTreeElement;
class DMFrameView;
class DMImage;
class DMLumedraDoc;

// The user deletes annotations of the shown image, and can have them back as long as the image is there.
class AnnotationRemoval : public CCommand {
public:
    // It is called in the menu as the command is.
    AnnotationRemoval(DMFrameView& view, unsigned command, const std::vector<DMAnnotation*>& annotations);

    void Remove(); // without telling anybody
    void Execute() override;
    void Unexecute() override;

private:
    DMImage* GetImage() const; // null when it has gone
    void TellOthers() const;

    DMLumedraDoc& document; // as long as it has the image
    const platform::WeakPointer<DMDicomTreeElement> image;
    const std::vector<platform::WeakPointer<DMAnnotation>> annotations;
    std::vector<std::unique_ptr<DMAnnotation>> removed;
};

// The user draws an annotation, and can take it away again.
class AnnotationAddition : public CCommand {
public:
    AnnotationAddition(DMFrameView& view, const std::string& description, DMAnnotation& added);

    void Execute() override { removal.Unexecute(); }
    void Unexecute() override { removal.Execute(); }

private:
    AnnotationRemoval removal;
};
