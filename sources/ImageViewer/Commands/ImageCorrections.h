#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Quality control of the image that the viewport shows, what it belongs to, and the marked images.
class ImageCorrections : public ViewportCommands {
public:
    explicit ImageCorrections(DMFrameView& view);
};
