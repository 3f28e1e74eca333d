#pragma once

#include "ImageViewer/VideoOutputs/CreateVideoOutput.h"
#include "ImageViewer/Views/ImageReduction.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPixelPipeline.h"

#include <QTimer>

#include <memory>
#include <span>
#include <string>

class DMAnnotation;
class DMPresentationStateManager;

// Brings the frame of a view to its window: renders the pixels, scales them, lays overlays and border over them. Of
// these steps it takes only those that a change asks for. Places are pixels of the screen, from the corner of the
// window.
class DMPixelManager {
public:
    // Both must outlive the manager.
    DMPixelManager(DMPresentationStateManager& state, QWidget& window);
    virtual ~DMPixelManager();
    DMPixelManager(const DMPixelManager&) = delete;
    DMPixelManager& operator=(const DMPixelManager&) = delete;

    // To be called after any change of what is seen. However many come between two paints, they cost one drawing.
    void Redraw();
    // Within the window's paint event, with a platform::PixelPainter. What cannot be drawn is logged once and leaves a
    // text in its place.
    void Present(QPainter& painter);
    void DrawAnnotations(QPainter& painter, std::span<const DMAnnotation* const> annotations) const; // beside overlays

    void SetViewportBorder(bool active);
    void MarkSelected(bool selected);                 // with a frame inside the border
    void MarkNoImage(const std::string& reason = {}); // none will come: the view no longer says that it waits
    // To be called at each move of the picture. All pixels are drawn again with None or when it stands still.
    void UpdateReductionLevel(ReductionContext context);
    void ApplyDisplaySettings(); // of the window's monitor, after they have changed
    virtual void SetVideoOutputType(VideoOutputType type);

    RECT GetViewportRect() const; // the window without its border
    virtual SIZE GetViewportSize() const;
    const RECT& GetImageRect() const { return imageRect; } // of the part that was drawn last; empty when it is outside
    const TextPlaces& GetTextPlaces() const;               // of the overlays as they were drawn last

protected:
    virtual void Draw();
    virtual void DrawOverlays();

    DMPresentationStateManager& state;
    QWidget& window;
    int borderWidth = 2;

private:
    // What the rendered picture depends on
    struct Source {
        int mediatorNumber = 0;
        DMPixelPipeline::View view;

        bool operator==(const Source&) const = default;
    };

    RECT GetClientRect() const;
    bool CanDraw() const; // there is room for more than the border
    void ShowPicture(QPainter& painter);
    void TryToShowPicture(QPainter& painter);
    void PrepareImage();
    void DrawPicture();
    void SetDrawOptions();
    std::string FindMessage() const; // what the view shows in place of an image; empty when there is one

    VideoOutputType outputType = VideoOutputType::Gdi;
    std::unique_ptr<DMVideoOutput> output; // made when the window is seen, since its monitor decides
    bool drawsInGray = false;
    bool isActive = false;
    bool isSelected = false;
    bool isOutdated = true;
    std::string textWithoutFrame;
    int failedMediator = -1; // its frame cannot be drawn
    ReductionContext reduction = ReductionContext::None;
    QTimer restTimer; // runs while the picture moves

    DMGdiplusBitmap bitmap;
    Source source; // of the bitmap
    RECT imageRect;
};
