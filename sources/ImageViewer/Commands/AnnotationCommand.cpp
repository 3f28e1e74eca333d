#include "ImageViewer/Commands/AnnotationCommand.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"

AnnotationCommand::AnnotationCommand(std::string description, const DMFrameView& view)
    : CCommand(std::move(description)),
      document(view.GetLumedraDocument()),
      image(view.GetState().GetFrame().GetImage()),
      frameNumber(view.GetState().GetFrame().GetFrameNumber()) {}

DMImage* AnnotationCommand::GetImage() const {
    return dynamic_cast<DMImage*>(image.Get());
}

// An enlarged viewport may hide it, and on other monitors the work list.
bool AnnotationCommand::IsSeen() const {
    return std::ranges::any_of(document.GetViews(), [this](const platform::View* each) {
        const auto* const view = dynamic_cast<const DMFrameView*>(each);
        return view && view->isActiveWindow() && !view->visibleRegion().isEmpty() &&
               view->GetState().GetFrame() == DMFrame(GetImage(), frameNumber);
    });
}
