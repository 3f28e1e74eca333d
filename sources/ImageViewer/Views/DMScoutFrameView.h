#pragma once

#include "ImageViewer/Views/DMFrameView.h"

// A localizer with the lines of the slices that another viewport shows.
class DMScoutFrameView : public DMFrameView {
public:
    DMScoutFrameView(const platform::CreateContext& context, QWidget* parent);
};
