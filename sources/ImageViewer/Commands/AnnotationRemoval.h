#pragma once

#include "ImageViewer/Commands/AnnotationCommand.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

#include <memory>
#include <vector>

// The user deletes annotations of the shown image, and can have them back as long as the image is there.
class AnnotationRemoval : public AnnotationCommand {
public:
    // It is called in the menu as the command is.
    AnnotationRemoval(DMFrameView& view, unsigned command, const std::vector<DMAnnotation*>& annotations);

    void Remove(); // without telling anybody
    void Execute() override;
    void Unexecute() override;

private:
    void TellOthers() const;

    const std::vector<platform::WeakPointer<DMAnnotation>> annotations;
    std::vector<std::unique_ptr<DMAnnotation>> removed;
};

// The user draws an annotation, and can take it away again.
class AnnotationAddition : public CCommand {
public:
    AnnotationAddition(DMFrameView& view, const std::string& description, DMAnnotation& added);

    void Execute() override { removal.Unexecute(); }
    void Unexecute() override { removal.Execute(); }
    bool IsSeen() const override { return removal.IsSeen(); }

private:
    AnnotationRemoval removal;
};
