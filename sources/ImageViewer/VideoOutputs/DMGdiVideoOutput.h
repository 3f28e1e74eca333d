#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"

#include <QImage>

#include <functional>

// The plain output. It keeps a picture of the whole view, which it only has to copy to the window. It scales fast: it
// repeats pixels of the frame or leaves some out, unless asked to resample. Only strong magnification is smooth.
class DMGdiVideoOutput : public DMVideoOutput {
public:
    void CreateBackBuffer(const RECT& window) override;
    bool IsBackBufferValid() const override { return !backBuffer.isNull(); }
    bool HasSize(const RECT& window) const override;
    void Clear() override { backBuffer.fill(Qt::black); }
    void DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) override;
    void FillOutsideImage(const RECT& imageRect, const RECT& viewportRect) override;
    void DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& imageRect,
                        const RECT& viewportRect) override;
    void DrawViewportBorder(COLORREF color, int width) override;
    void DrawLineToBackBuffer(POINT from, POINT to) override;
    void Present(QPainter& window, const RECT& rectangle) override;

protected:
    virtual Scaling ChooseScaling(int width, int newWidth) const;

private:
    void PaintBackBuffer(const std::function<void(QPainter& device)>& paint); // does nothing without one

    QImage backBuffer;
};
