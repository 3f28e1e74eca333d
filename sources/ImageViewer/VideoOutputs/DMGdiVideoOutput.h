#pragma once

#include "ImageViewer/VideoOutputs/DMBackBufferVideoOutput.h"

#include <QImage>

// The plain output. It scales fast: up to double size it repeats pixels of the frame, unless asked to resample.
class DMGdiVideoOutput : public DMBackBufferVideoOutput {
public:
    void CreateBackBuffer(const RECT& window) override;
    bool IsBackBufferValid() const override { return !backBuffer.isNull(); }
    bool HasSize(const RECT& window) const override;
    void Clear() override { backBuffer.fill(Qt::black); }
    void DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) override;
    void Present(QPainter& window, const RECT& rectangle) override;

protected:
    void PaintBackBuffer(const std::function<void(QPainter& device, const RECT& window)>& paint) override;
    virtual Scaling ChooseScaling(SIZE size, SIZE newSize) const;

private:
    QImage backBuffer;
};
