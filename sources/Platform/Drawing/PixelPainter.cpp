#include "Platform/Drawing/PixelPainter.h"

#include <QWidget>

namespace platform {

PixelPainter::PixelPainter(QWidget& window) : QPainter(&window) {
    scale(1 / window.devicePixelRatioF(), 1 / window.devicePixelRatioF());
}

} // namespace platform
