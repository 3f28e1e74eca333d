#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/System/Types.h"

// The user's defaults for image views and for what is drawn in them. They begin as on a fresh installation.
struct DMFrameViewSetting {
    static DMFrameViewSetting Read(); // stores defaults in place of missing values
    bool Write() const;
    // As they were read first or written last, for what is made by the thousand. User-interface thread only.
    static const DMFrameViewSetting& GetCurrent();

    LOGFONT font{.lfHeight = 16, .lfWeight = 400, .lfQuality = 2, .lfPitchAndFamily = 0x20, .lfFaceName = "Verdana"};
    float lineThickness = 1; // of annotations, as are the colours
    COLORREF annotationColor = RGB(0, 0xff, 0);
    COLORREF selectedColor = RGB(0xff, 0xff, 0xff);
    bool overlayOutlining = true;
    DWORD movieFrameDelay = 500; // in milliseconds
    float fontFactor = 1;        // by which annotations scale their font
};
