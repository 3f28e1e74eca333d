#pragma once

#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"
#include "Platform/Drawing/Drawing.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QImage>
#include <QPainter>

// A picture to paint on, as a view of this size shows it.
class Canvas {
public:
    explicit Canvas(int width = 200, int height = 200) : image(width, height, QImage::Format_RGB32) {}

    // Anew, on grey ground. What the annotation lacks of the user's settings is green, and selected it is white.
    void Paint(const DMAnnotation& annotation) {
        image.fill(ground);
        QPainter device(&image);
        DMGdiOverlayPainter(device, settings).PaintAnnotation(annotation);
    }
    void Paint(const DMOverlay& overlay) { Paint({&overlay}); }
    void Paint(const std::vector<const DMOverlay*>& overlays) {
        image.fill(ground);
        QPainter device(&image);
        DMGdiOverlayPainter(device, settings).PaintOverlays(overlays);
    }

    COLORREF GetColor(int x, int y) const { return platform::ToColorRef(image.pixelColor(x, y)); }

    // The smallest rectangle around all that was painted
    RECT GetPainted() const {
        QRect painted;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (image.pixelColor(x, y) != ground)
                    painted |= QRect(x, y, 1, 1);
        return platform::ToRect(painted);
    }

    static constexpr QColor ground{90, 90, 90};
    DMViewPortPresentationState state;
    QImage image;
    PaintSettings settings{state, {0, 0, image.width(), image.height()}, {}, false, OutlineMode::None};
};

inline void PrintTo(const RECT& rect, std::ostream* stream) {
    *stream << rect.left << ' ' << rect.top << ' ' << rect.right << ' ' << rect.bottom;
}
