#include "Platform/Drawing/PixelPainter.h"

#include "Platform/Drawing/Drawing.h"

#include <QImage>
#include <QWidget>

#include <gtest/gtest.h>

namespace {

class Window : public QWidget {
    void paintEvent(QPaintEvent*) override {
        platform::PixelPainter painter(*this);
        platform::FillRect(painter, platform::GetVisibleRect(painter), 0);
        painter.setPen(Qt::white);
        platform::DrawLine(painter, {10, 20}, {20, 20});
        platform::DrawLine(painter, {30, 20}, {36, 26});
    }
};

} // namespace

TEST(PixelPainter, LeavesPixelsAsTheyAre) {
    Window window;
    window.resize(40, 30);
    const QImage shown = window.grab().toImage();
    EXPECT_EQ(shown.pixelColor(shown.width() - 1, shown.height() - 1), Qt::black);
    int whiteCount = 0;
    for (int y = 0; y < shown.height(); ++y)
        for (int x = 0; x < shown.width(); ++x)
            whiteCount += shown.pixelColor(x, y) == Qt::white;
    EXPECT_EQ(whiteCount, 16);
    EXPECT_EQ(shown.pixelColor(19, 20), Qt::white);
    EXPECT_EQ(shown.pixelColor(35, 25), Qt::white);
}
