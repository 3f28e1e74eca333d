#pragma once

#include "Platform/Types.h"

#include <QImage>

class QPaintEvent;
class QPointF;
class QWidget;

namespace platform {

// The picture of a window in the pixels of its screen, whatever the desktop's scale. It may be drawn on at any time;
// the window copies it to the screen when it paints:
//
//     void paintEvent(QPaintEvent* event) override { surface.Paint(*event); }
class WindowSurface {
public:
    explicit WindowSurface(QWidget& window) : window(window) {}

    // As large as the window; black after the window has got another size.
    QImage& GetImage();
    RECT GetClientRect() const;
    POINT ToPixel(const QPointF& position) const; // of a mouse event

    void Show(const RECT& changed); // has the window paint this part soon
    void Paint(const QPaintEvent& event);

private:
    QWidget& window;
    QImage image;
};

} // namespace platform
