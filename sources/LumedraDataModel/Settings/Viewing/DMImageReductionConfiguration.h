#pragma once

// When views may draw a large image with fewer pixels, so that it follows the mouse.
struct DMImageReductionConfiguration {
    bool applyReduction = true; // none of the others counts without it
    bool windowLevel = true;    // while the window is changed, and so on
    bool panning = true;
    bool thumbnails = true;
    bool navigation = false;
    bool reductionLevel1 = true;
    bool reductionLevel2 = false;
    // A level is used for areas that are larger than a square with this side, in pixels.
    int reductionLevel1WidthHeight = 1500;
    int reductionLevel2WidthHeight = 3000;

    bool operator==(const DMImageReductionConfiguration&) const = default;
};
