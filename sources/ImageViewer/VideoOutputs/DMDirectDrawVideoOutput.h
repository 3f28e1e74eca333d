#pragma once

#include "ImageViewer/VideoOutputs/DMBackBufferVideoOutput.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "Platform/Drawing/DirectDraw.h"

class QWidget;

// Leaves the work to the graphics card: the back buffer and the frame lie in its memory, and it stretches and shows
// them. An output that is not valid, or throws, is to be replaced by another kind.
class DMDirectDrawVideoOutput : public DMBackBufferVideoOutput {
public:
    DMDirectDrawVideoOutput(QWidget& window, bool onPrimaryMonitor);

    bool IsValid() const override { return primarySurface != nullptr; }
    void ReleaseScaledBitmap() override { scaledBitmap = {}; }

    void CreateBackBuffer(const RECT& rectangle) override;
    bool IsBackBufferValid() const override { return backSurface != nullptr; }
    bool HasSize(const RECT& rectangle) const override;
    void Clear() override;
    void DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) override;
    void Present(QPainter& painter, const RECT& rectangle) override;

protected:
    void PaintBackBuffer(const std::function<void(QPainter& device, const RECT& window)>& paint) override;

private:
    using Surface = std::unique_ptr<platform::DirectDrawSurface>;

    void Initialise();
    Surface CreateOffscreenSurface(SIZE size, platform::SurfaceMemory memory); // null when there is no room
    const DMGdiplusBitmap& GetScaledBitmap(const DMGdiplusBitmap& bitmap, SIZE size);
    bool UpdateImageSurface(const DMGdiplusBitmap& bitmap); // false when the card has no room for it
    void BltSurface(platform::DirectDrawSurface& source, const RECT& part, platform::DirectDrawSurface& destination,
                    const RECT& place);
    RECT ClientToSurface(const RECT& rectangle) const;

    QWidget& window;
    bool onPrimaryMonitor;
    RECT monitorRect;
    std::unique_ptr<platform::DirectDraw> directDraw;
    Surface primarySurface;
    Surface imageSurface; // holds the frame that was drawn last
    Surface backSurface;
    DMGdiplusBitmap scaledBitmap; // of the frame at hand, where the card cannot scale it
};
