#include "Platform/WindowSurface.h"

#include "Platform/Drawing.h"

#include <QPainter>
#include <QWidget>

#include <gtest/gtest.h>

using namespace platform;

namespace {

class Window : public QWidget {
public:
    WindowSurface surface{*this};

private:
    void paintEvent(QPaintEvent* event) override { surface.Paint(*event); }
};

} // namespace

TEST(WindowSurface, ShowsWhatWasDrawnOutsideOfPainting) {
    Window window;
    window.resize(100, 50);
    const double scale = window.devicePixelRatioF();
    EXPECT_EQ(window.surface.GetClientRect(),
              (RECT{0, 0, static_cast<LONG>(100 * scale), static_cast<LONG>(50 * scale)}));

    QPainter painter(&window.surface.GetImage());
    FillRect(painter, {10, 10, 20, 20}, RGB(80, 190, 80));
    painter.end();
    const QImage shown = window.grab().toImage();
    EXPECT_EQ(shown.pixelColor(19, 19), QColor(80, 190, 80));
    EXPECT_EQ(shown.pixelColor(20, 20), QColor(0, 0, 0));

    window.resize(120, 50);
    EXPECT_EQ(window.surface.GetImage().pixelColor(15, 15), QColor(0, 0, 0)) << "Another size starts anew.";
    EXPECT_EQ(window.surface.ToPixel({1.5, 2}), (POINT{static_cast<LONG>(1.5 * scale), static_cast<LONG>(2 * scale)}));
}
