#pragma once

#include "ImageViewer/Views/DMCrossSectionalFrameView.h"

// A localizer with the lines of the slices that another viewport shows. When the study has none for it, it gets slices,
// too.
class DMScoutFrameView : public DMCrossSectionalFrameView {
public:
    DMScoutFrameView(const platform::CreateContext& context, QWidget* parent);
};
