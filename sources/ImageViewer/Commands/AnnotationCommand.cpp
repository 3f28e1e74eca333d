#include "ImageViewer/Commands/AnnotationCommand.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraDataModel/DMLumedraDoc.h"

#include <QApplication>

namespace {

// By an enlarged viewport, or by the window that the user has turned to, such as the work list
bool IsCovered(const QWidget& view) {
    const QWidget* const inUse = QApplication::activeWindow();
    const QPoint middle = view.mapToGlobal(view.rect().center());
    return view.visibleRegion().isEmpty() ||
           (inUse && inUse != view.window() && inUse->frameGeometry().contains(middle));
}

} // namespace

AnnotationCommand::AnnotationCommand(std::string description, const DMFrameView& view)
    : CCommand(std::move(description)),
      document(view.GetLumedraDocument()),
      image(view.GetState().GetFrame().GetImage()),
      frameNumber(view.GetState().GetFrame().GetFrameNumber()) {}

DMImage* AnnotationCommand::GetImage() const {
    return dynamic_cast<DMImage*>(image.Get());
}

bool AnnotationCommand::IsSeen() const {
    return std::ranges::any_of(document.GetViews(), [this](const platform::View* each) {
        const auto* const view = dynamic_cast<const DMFrameView*>(each);
        return view && !IsCovered(*view) && view->GetState().GetFrame() == DMFrame(GetImage(), frameNumber);
    });
}
