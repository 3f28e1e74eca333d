#include "Platform/Drawing/Drawing.h"

#include "Platform/Drawing/Fonts.h"

#include <QPainter>

#include <gtest/gtest.h>

using namespace platform;

namespace {

// The picture as text: # where the drawing left its mark.
std::string Draw(SIZE size, const std::function<void(QPainter&)>& draw) {
    QImage image(size.cx, size.cy, QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    painter.setPen(MakePen(RGB(255, 255, 255)));
    draw(painter);
    painter.end();

    std::string picture;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            picture += image.pixelColor(x, y).value() > 127 ? '#' : '.';
        picture += '\n';
    }
    return picture;
}

QRect FindInk(const QImage& image) {
    QRect ink;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (image.pixelColor(x, y).value() > 64)
                ink |= QRect(x, y, 1, 1);
        }
    }
    return ink;
}

} // namespace

TEST(Drawing, LinesEndBeforeTheirLastPixelInEveryDirection) {
    EXPECT_EQ(Draw({5, 5},
                   [](QPainter& painter) {
                       DrawLine(painter, {0, 0}, {4, 0});
                       DrawLine(painter, {4, 2}, {0, 2});
                       DrawLine(painter, {4, 4}, {4, 4});
                   }),
              "####.\n"
              ".....\n"
              ".####\n"
              ".....\n"
              ".....\n");
    EXPECT_EQ(Draw({5, 3},
                   [](QPainter& painter) {
                       DrawLine(painter, {4, 2}, {0, 0});
                   }),
              ".#...\n"
              "..##.\n"
              "....#\n");
}

TEST(Drawing, LongLinesKeepTheirPlaceInTheVisiblePart) {
    constexpr int far = 1'000'000'000;
    const auto draw = [](POINT from, POINT to) {
        return Draw({5, 4}, [&](QPainter& painter) {
            painter.translate(1, 0);
            DrawLine(painter, from, to);
        });
    };
    EXPECT_EQ(draw({-far, 1}, {far, 1}), ".....\n"
                                         "#####\n"
                                         ".....\n"
                                         ".....\n");
    const std::string diagonal = ".#...\n"
                                 "..#..\n"
                                 "...#.\n"
                                 "....#\n";
    EXPECT_EQ(draw({-far, -far}, {far, far}), diagonal);
    EXPECT_EQ(draw({far, far}, {-far, -far}), diagonal);
    EXPECT_EQ(draw({3, far}, {3, 2}), ".....\n"
                                      ".....\n"
                                      ".....\n"
                                      "....#\n");
}

TEST(Drawing, HugeEllipsesTakeNoLongerThanTheirVisiblePart) {
    constexpr int far = 1'000'000;
    const auto draw = [](const RECT& rect) {
        return Draw({5, 4}, [&](QPainter& painter) {
            for (int times = 0; times < 5000; ++times)
                DrawEllipse(painter, rect);
        });
    };
    EXPECT_EQ(draw({-far, 1, far, 2 * far}), ".....\n"
                                             "#####\n"
                                             ".....\n"
                                             ".....\n");
    EXPECT_EQ(draw({2 - 2 * far, -far, 2, far}), ".#...\n"
                                                 ".#...\n"
                                                 ".#...\n"
                                                 ".#...\n");
    EXPECT_EQ(draw({-far, -far, far, far}), ".....\n.....\n.....\n.....\n");
}

TEST(Drawing, PolylinesAreOpenAndWithoutGapsAtTheirPoints) {
    EXPECT_EQ(Draw({5, 4},
                   [](QPainter& painter) {
                       const POINT points[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
                       DrawPolyline(painter, points);
                   }),
              "#####\n"
              "....#\n"
              "....#\n"
              ".####\n");
}

TEST(Drawing, RectanglesAndEllipsesStayInsideTheirRightAndBottomEdge) {
    EXPECT_EQ(Draw({6, 5},
                   [](QPainter& painter) {
                       DrawRectangle(painter, {1, 1, 5, 4});
                   }),
              "......\n"
              ".####.\n"
              ".#..#.\n"
              ".####.\n"
              "......\n");
    EXPECT_EQ(Draw({6, 6},
                   [](QPainter& painter) {
                       FillRect(painter, {1, 1, 5, 4}, RGB(255, 255, 255));
                   }),
              "......\n"
              ".####.\n"
              ".####.\n"
              ".####.\n"
              "......\n"
              "......\n");

    QImage image(40, 40, QImage::Format_RGB32);
    image.fill(Qt::black);
    QPainter painter(&image);
    painter.setPen(MakePen(RGB(255, 255, 255)));
    DrawEllipse(painter, {5, 10, 35, 30});
    EXPECT_EQ(FindInk(image), QRect(5, 10, 30, 20));
}

TEST(Drawing, ArcsLeadCounterClockwiseFromStartToEnd) {
    const auto drawArc = [](POINT start, POINT end) {
        QImage image(41, 41, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        painter.setPen(MakePen(RGB(255, 255, 255)));
        DrawArc(painter, {0, 0, 41, 41}, start, end);
        return FindInk(image);
    };
    const POINT right{100, 20}, top{20, -100}, left{-100, 20};
    EXPECT_EQ(drawArc(right, left).top(), 0);
    EXPECT_NEAR(drawArc(right, left).bottom(), 20, 1);
    EXPECT_NEAR(drawArc(left, right).top(), 20, 1);
    EXPECT_EQ(drawArc(left, right).bottom(), 40);
    EXPECT_EQ(drawArc(top, top), QRect(0, 0, 41, 41));
}

TEST(Drawing, TextsShowAmpersandsAndKeepToTheirPlace) {
    const QFont font = ToQFont({.lfHeight = -16, .lfFaceName = "Verdana"});
    const auto drawText = [&](const std::string& text, const TextFormat& format) {
        QImage image(200, 60, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        painter.setFont(font);
        painter.setPen(Qt::white);
        DrawText(painter, text, {20, 10, 180, 50}, format);
        return FindInk(image);
    };
    EXPECT_GT(drawText("A&B", {}).width(), drawText("AB", {}).width() + 5);
    EXPECT_LT(drawText("x", {}).right(), 35);
    EXPECT_GT(drawText("x", {.alignment = Qt::AlignRight}).left(), 165);
    const QRect centred = drawText("x", {.alignment = Qt::AlignCenter});
    EXPECT_NEAR(centred.center().x(), 100, 2);
    EXPECT_NEAR(centred.center().y(), 32, 4);

    const std::string wide(100, 'm');
    EXPECT_LE(drawText(wide, {}).right(), 179);
    EXPECT_LT(drawText(wide, {.ellipsis = true}).right(), 179) << "The dots have room behind them.";
    EXPECT_GT(drawText("mmm mmm mmm mmm mmm mmm", {.wordBreak = true}).height(), 20);
}

TEST(Drawing, ColoursKeepRedInTheLowestByte) {
    EXPECT_EQ(ToQColor(0x00112233), QColor(0x33, 0x22, 0x11));
    EXPECT_EQ(ToColorRef(QColor(0x33, 0x22, 0x11)), 0x00112233u);
    EXPECT_EQ(ToGray(RGB(255, 0, 0)), RGB(76, 76, 76));
}
