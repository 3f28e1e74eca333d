#include "Platform/PixelPainter.h"

#include <QWidget>

#include <cmath>

namespace platform {

PixelPainter::PixelPainter(QWidget& window) : QPainter(&window) {
    scale(1 / window.devicePixelRatioF(), 1 / window.devicePixelRatioF());
}

POINT ToPixel(const QWidget& window, const QPointF& position) {
    const double ratio = window.devicePixelRatioF();
    return {static_cast<LONG>(std::floor(position.x() * ratio)), static_cast<LONG>(std::floor(position.y() * ratio))};
}

} // namespace platform
