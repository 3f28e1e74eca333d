#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"
#include "Platform/Drawing/ColorsAndFonts.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QImage>

#include <optional>
#include <vector>

// An output without a picture of the whole view: it keeps the scaled frame, remembers what else is to be drawn, and
// paints all of it on the window each time.
class DMFastVideoOutput : public DMVideoOutput {
public:
    void CreateBackBuffer(const RECT& newWindow) override;
    bool IsBackBufferValid() const override { return !window.IsEmpty(); }
    bool HasSize(const RECT& newWindow) const override { return newWindow == window; }
    void Clear() override;

    void DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& newImageRect) override;
    void FillOutsideImage(const RECT&, const RECT&) override {} // it is done each time
    void DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& shownImageRect, const RECT& viewportRect,
                        bool monochrome) override;
    void DrawViewportBorder(COLORREF color, int width) override { border = {color, width}; }
    void DrawLineToBackBuffer(POINT from, POINT to) override { lines.emplace_back(from, to); }

    void Present(QPainter& device, const RECT& rectangle) override; // the whole view

private:
    struct OverlaySet {
        DMViewPortPresentationState state;
        RECT imageRect;
        POINT offset;
        bool monochrome;
    };
    struct Border {
        COLORREF color = 0;
        int width = 0;
    };

    RECT window;
    QImage scaledBitmap;
    RECT imageRect; // empty while no frame is shown
    std::optional<OverlaySet> overlays;
    std::vector<std::pair<POINT, POINT>> lines;
    Border border;
};
