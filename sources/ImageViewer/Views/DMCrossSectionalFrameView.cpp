#include "ImageViewer/Views/DMCrossSectionalFrameView.h"

#include "ImageViewer/Commands/CrossSection.h"

DMCrossSectionalFrameView::DMCrossSectionalFrameView(const platform::CreateContext& context, QWidget* parent)
    : DMFrameView(context, parent), crossSection(AddCommandsInFront(std::make_unique<CrossSection>(*this))) {}

void DMCrossSectionalFrameView::OnActivateView(bool activate, View* activated, View* deactivated) {
    DMFrameView::OnActivateView(activate, activated, deactivated);
    if (activate)
        crossSection.OnActivate();
}
