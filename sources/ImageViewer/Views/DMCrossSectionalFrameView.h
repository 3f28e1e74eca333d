#pragma once

#include "ImageViewer/Views/DMFrameView.h"

class CrossSection;

// Slices that localizers mark with lines.
class DMCrossSectionalFrameView : public DMFrameView {
public:
    DMCrossSectionalFrameView(const platform::CreateContext& context, QWidget* parent);

    void StepBy(int count) override;

private:
    void OnActivateView(bool activate, platform::View* activated, platform::View* deactivated) override;
    void focusInEvent(QFocusEvent* event) override; // also when its window comes to the front

    CrossSection& crossSection;
};
