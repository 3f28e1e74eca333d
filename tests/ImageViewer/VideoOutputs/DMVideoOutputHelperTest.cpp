#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"

#include "Platform/Drawing/Picture.h"

#include <QPainter>

#include <gtest/gtest.h>

namespace {

// Where a drawing left its mark: a character for each pixel
std::string Draw(SIZE size, const std::function<void(QPainter&)>& draw) {
    QImage image(size.cx, size.cy, QImage::Format_RGB32);
    image.fill(Qt::magenta);
    QPainter painter(&image);
    draw(painter);
    painter.end();
    std::string picture;
    for (int y = 0; y < size.cy; ++y) {
        for (int x = 0; x < size.cx; ++x)
            picture += image.pixelColor(x, y) == Qt::magenta ? '.' : image.pixelColor(x, y) == Qt::black ? '#' : 'o';
        picture += '\n';
    }
    return picture;
}

constexpr COLORREF black = 0, white = 0xFFFFFF;

} // namespace

TEST(DMVideoOutputHelper, FillsWhatTheImageLeavesFree) {
    const auto fill = [](const RECT& image) {
        return Draw({6, 4}, [&](QPainter& painter) { FillAroundImage(painter, image, {1, 0, 6, 4}); });
    };
    EXPECT_EQ(fill({2, 1, 4, 3}), ".#####\n"
                                  ".#..##\n"
                                  ".#..##\n"
                                  ".#####\n");
    EXPECT_EQ(fill({-5, -5, 4, 9}), "....##\n"
                                    "....##\n"
                                    "....##\n"
                                    "....##\n");
    EXPECT_EQ(fill({}), ".#####\n"
                        ".#####\n"
                        ".#####\n"
                        ".#####\n");
}

TEST(DMVideoOutputHelper, BordersLieInsideTheirRectangle) {
    EXPECT_EQ(Draw({5, 5},
                   [&](QPainter& painter) {
                       DrawBorder(painter, {0, 0, 4, 5}, black, 1);
                   }),
              "####.\n"
              "#..#.\n"
              "#..#.\n"
              "#..#.\n"
              "####.\n");
    EXPECT_EQ(Draw({6, 6},
                   [](QPainter& painter) {
                       DrawFrameRectangle(painter, {0, 0, 6, 6}, black, white, 1);
                   }),
              "######\n"
              "#oooo#\n"
              "#o..o#\n"
              "#o..o#\n"
              "#oooo#\n"
              "######\n");
    EXPECT_EQ(Draw({5, 4},
                   [](QPainter& painter) {
                       DrawRectangleOutline(painter, black, {1, 0, 5, 4});
                   }),
              ".####\n"
              ".#..#\n"
              ".#..#\n"
              ".####\n");
}

TEST(DMVideoOutputHelper, IconsPointAtTheirPlaces) {
    const platform::Picture icon(5086);
    const QSize size = icon.GetSize();
    const auto getPainted = [&](POINT place) {
        QImage image(100, 100, QImage::Format_RGB32);
        image.fill(Qt::magenta);
        QPainter painter(&image);
        DrawIconAtPoints(painter, icon, std::array{place});
        painter.end();
        QRect painted;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x)
                if (image.pixelColor(x, y) != Qt::magenta)
                    painted |= QRect(x, y, 1, 1);
        return painted;
    };
    const QRect painted = getPainted({50, 60});
    EXPECT_TRUE(QRect(QPoint(50 - size.width() / 2, 60 - size.height() / 2), size).contains(painted));
    EXPECT_GT(painted.width(), size.width() / 2);
}

TEST(DMVideoOutputHelper, MessagesFitIntoTheirWindow) {
    const auto getPainted = [](SIZE size, bool inGray) {
        QImage image(size.cx, size.cy, QImage::Format_RGB32);
        image.fill(Qt::magenta);
        QPainter painter(&image);
        DrawWindowText(painter, {0, 0, size.cx, size.cy}, "No Image Available", inGray);
        painter.end();
        QRect painted;
        for (int y = 0; y < size.cy; ++y)
            for (int x = 0; x < size.cx; ++x) {
                const QColor color = image.pixelColor(x, y);
                EXPECT_NE(color, Qt::magenta);
                EXPECT_TRUE(!inGray || color.red() == color.green());
                if (color != Qt::black)
                    painted |= QRect(x, y, 1, 1);
            }
        return painted;
    };
    const QRect text = getPainted({400, 400}, false);
    EXPECT_NEAR(text.center().y(), 200, 4);
    EXPECT_GT(text.width(), 100);
    EXPECT_NEAR(getPainted({800, 800}, true).width(), text.width() * 2, text.width() / 6);
    EXPECT_GE(getPainted({400, 40}, true).height(), 9) << "or nobody could read it";
}
