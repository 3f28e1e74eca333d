#include "Platform/WindowSurface.h"

#include "Platform/Drawing.h"

#include <QPaintEvent>
#include <QPainter>
#include <QWidget>

#include <cmath>

namespace platform {

QImage& WindowSurface::GetImage() {
    const RECT rect = GetClientRect();
    if (image.width() != rect.right || image.height() != rect.bottom) {
        image = QImage(rect.right, rect.bottom, QImage::Format_RGB32);
        image.fill(Qt::black);
    }
    return image;
}

RECT WindowSurface::GetClientRect() const {
    const double scale = window.devicePixelRatioF();
    return {0, 0, static_cast<LONG>(std::lround(window.width() * scale)),
            static_cast<LONG>(std::lround(window.height() * scale))};
}

POINT WindowSurface::ToPixel(const QPointF& position) const {
    const double scale = window.devicePixelRatioF();
    return {static_cast<LONG>(std::floor(position.x() * scale)), static_cast<LONG>(std::floor(position.y() * scale))};
}

void WindowSurface::Show(const RECT& changed) {
    const double scale = window.devicePixelRatioF();
    const QRectF rect = ToQRect(changed);
    window.update(QRectF(rect.topLeft() / scale, rect.size() / scale).toAlignedRect());
}

void WindowSurface::Paint(const QPaintEvent& event) {
    const QImage& pixels = GetImage();
    // Another view of the same pixels: setting the ratio on the image itself would copy them.
    QImage scaled(pixels.constBits(), pixels.width(), pixels.height(), pixels.bytesPerLine(), pixels.format());
    scaled.setDevicePixelRatio(window.devicePixelRatioF());
    QPainter painter(&window);
    painter.setClipRegion(event.region());
    painter.drawImage(0, 0, scaled);
}

} // namespace platform
