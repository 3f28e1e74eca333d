#pragma once

#include "ImageViewer/Views/DMFrameView.h"

class CrossSection;

// Slices that localizers mark with lines.
class DMCrossSectionalFrameView : public DMFrameView {
public:
    DMCrossSectionalFrameView(const platform::CreateContext& context, QWidget* parent);

private:
    void OnActivateView(bool activate, platform::View* activated, platform::View* deactivated) override;

    CrossSection& crossSection;
};
