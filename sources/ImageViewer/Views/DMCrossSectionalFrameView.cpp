#include "ImageViewer/Views/DMCrossSectionalFrameView.h"

#include "ImageViewer/Commands/CrossSection.h"

DMCrossSectionalFrameView::DMCrossSectionalFrameView(const platform::CreateContext& context, QWidget* parent)
    : DMFrameView(context, parent), crossSection(AddCommandsInFront(std::make_unique<CrossSection>(*this))) {}

void DMCrossSectionalFrameView::OnActivateView(bool activate, View* activated, View* deactivated) {
    DMFrameView::OnActivateView(activate, activated, deactivated);
    if (activate)
        crossSection.Lead();
}

void DMCrossSectionalFrameView::focusInEvent(QFocusEvent* event) {
    DMFrameView::focusInEvent(event);
    crossSection.Lead();
}

// Linked viewports on other monitors have gone along, and this one may be at its end.
void DMCrossSectionalFrameView::StepBy(int count) {
    DMFrameView::StepBy(count);
    crossSection.Lead();
}
