#pragma once

#include "ImageViewer/VideoOutputs/ScaleBitmap.h"
#include "Platform/Drawing/ColorsAndFonts.h"
#include "StudyDataModel/Annotations/TextPlaces.h"

class DMViewPortPresentationState;
class QPainter;

// Brings the picture of one view to its window. The view draws a frame, its overlays and its border; whenever the
// window paints, it has them shown. Places are pixels of the window.
class DMVideoOutput {
public:
    struct DrawOptions {
        bool gray = false;      // all in shades of gray
        bool resample = false;  // the frame is scaled smoothly also where the output has a faster way
        double screenScale = 1; // pixels of the screen for one of 96 dpi: how thick lines are
    };

    DMVideoOutput() = default;
    virtual ~DMVideoOutput() = default;
    DMVideoOutput(const DMVideoOutput&) = delete;
    DMVideoOutput& operator=(const DMVideoOutput&) = delete;

    virtual bool IsValid() const { return true; } // false when this system lacks what the output needs
    void SetDrawOptions(const DrawOptions& value) { options = value; }

    // Of the frame as it is shown. A frame at zoom 1 is never scaled.
    void SetScale(float newZoomFactor, double newPixelAspectRatio);
    bool NeedsScaling() const { return zoomFactor != 1 || pixelAspectRatio != 1; }
    virtual void ReleaseScaledBitmap() {} // the frame has been rendered anew or gets another size

    virtual void CreateBackBuffer(const RECT& window) = 0; // black
    virtual bool IsBackBufferValid() const = 0;
    virtual bool HasSize(const RECT& window) const = 0;
    virtual void Clear() = 0;

    virtual void DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) = 0;
    virtual void FillOutsideImage(const RECT& imageRect, const RECT& viewportRect) = 0; // black
    virtual void DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& imageRect,
                                const RECT& viewportRect, bool monochrome) = 0;
    virtual void DrawViewportBorder(COLORREF color, int width) = 0;
    virtual void DrawLineToBackBuffer(POINT from, POINT to) = 0; // shows the way to an image outside the view

    // On the window while it paints, in pixels of the screen: see platform::PixelPainter.
    virtual void Present(QPainter& window, const RECT& rectangle) = 0;

    // For hit tests: of the overlays as they were painted last
    const TextPlaces& GetTextPlaces() const { return textPlaces; }

protected:
    void DrawLine(QPainter& device, POINT from, POINT to) const;
    void PaintOverlays(QPainter& device, const DMViewPortPresentationState& state, const RECT& imageRect,
                       POINT viewport, bool monochrome);

    DrawOptions options;

private:
    float zoomFactor = 0;
    double pixelAspectRatio = 1;
    TextPlaces textPlaces;
};
