#pragma once

#include <QPainter>

class QWidget;

namespace platform {

// Paints on a window, during its paint event, in the pixels of its screen, whatever the desktop's scale.
class PixelPainter : public QPainter {
public:
    explicit PixelPainter(QWidget& window);
};

} // namespace platform
