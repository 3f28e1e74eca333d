#include "ImageViewer/Views/DMScoutFrameView.h"

#include "ImageViewer/Commands/ScoutLines.h"

DMScoutFrameView::DMScoutFrameView(const platform::CreateContext& context, QWidget* parent)
    : DMCrossSectionalFrameView(context, parent) {
    AddCommandsInFront(std::make_unique<ScoutLines>(*this));
}
