#pragma once

#include "LumedraInfrastructure/Undo/CCommand.h"
#include "Platform/Windows/WeakPointer.h"

class DMDicomTreeElement;
class DMFrameView;
class DMImage;
class DMLumedraDoc;

// Changes annotations of the image that the view shows when it is made.
class AnnotationCommand : public CCommand {
public:
    AnnotationCommand(std::string description, const DMFrameView& view);

    bool IsSeen() const override; // in the window that the user works in

protected:
    DMImage* GetImage() const; // null when it has gone

    DMLumedraDoc& document; // as long as it has the image

private:
    const platform::WeakPointer<DMDicomTreeElement> image;
    const int frameNumber;
};
