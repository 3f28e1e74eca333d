#include "Platform/Drawing/Picture.h"

#include "Platform/Texts/Resources.h"

#include <QImage>
#include <QPainter>

#include <gtest/gtest.h>

namespace {

using platform::Picture;

// How much of the picture is covered, from 0 to 1.
double Coverage(const QPixmap& pixmap) {
    const auto image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    double sum = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            sum += qAlpha(image.pixel(x, y)) / 255.0;
    return image.isNull() ? 0 : sum / (image.width() * image.height());
}

struct Range {
    unsigned first, last;
};

void ExpectPictures(std::initializer_list<Range> ranges) {
    for (const auto& [first, last] : ranges)
        for (unsigned number = first; number <= last; ++number)
            EXPECT_FALSE(Picture(number).GetIcon().isNull()) << number;
}

TEST(Picture, EveryListedDrawingExistsAndShowsSomething) {
    int found = 0;
    for (unsigned number = 0; number <= 0xffff; ++number)
        for (int index = 0; index < Picture::CountImages(number); ++index)
            if (const Picture picture(number, index); !picture.IsNull()) {
                ++found;
                EXPECT_GT(Coverage(picture.GetPixmap({16, 16})), 0.02) << number << ", " << index;
                EXPECT_FALSE(picture.GetSize().isEmpty()) << number << ", " << index;
            }
    EXPECT_GT(found, 200);
}

TEST(Picture, EveryCommandOnAToolBarHasOne) {
    int buttons = 0;
    for (unsigned bar = 0; bar <= 0xffff; ++bar)
        for (const unsigned command : platform::LoadToolBarButtons(bar).commands)
            if (command != 0) {
                ++buttons;
                EXPECT_FALSE(Picture(command).GetIcon().isNull()) << command << " on " << bar;
            }
    EXPECT_GT(buttons, 80);
}

TEST(Picture, DialogsAndListsFindTheirs) {
    ExpectPictures({{5000, 5003},
                    {5006, 5009},
                    {5076, 5080},
                    {5085, 5089},
                    {5093, 5100},
                    {5104, 5104},
                    {5735, 5735},
                    {6000, 6000},
                    {6128, 6129},
                    {6200, 6201},
                    {20007, 20007}});
    for (int overlay = 1; overlay <= 7; ++overlay)
        EXPECT_FALSE(Picture(5004, overlay).IsNull()) << overlay;
    for (int state = 1; state <= 5; ++state)
        EXPECT_FALSE(Picture(5005, state).IsNull()) << state;
    for (const unsigned strip : {5006, 5007})
        for (const int item : {0, 1, 3})
            EXPECT_FALSE(Picture(strip, item).IsNull()) << strip << ", " << item;
}

TEST(Picture, UnknownNumbersAndPlacesGiveNothing) {
    for (const Picture& none : {Picture(0), Picture(4999), Picture(~0U), Picture(5004, 0), Picture(5004, 8),
                                Picture(5004, -1), Picture(36002, 1)}) {
        EXPECT_TRUE(none.IsNull());
        EXPECT_TRUE(none.GetPixmap({16, 16}).isNull());
        EXPECT_TRUE(none.GetIcon().isNull());
        EXPECT_TRUE(none.GetSize().isEmpty());
        EXPECT_EQ(none.GetCursor().shape(), Qt::ArrowCursor);
    }
}

TEST(Picture, IsDrawnInThePixelsOfTheScreen) {
    const auto pixmap = Picture(36002).GetPixmap({24, 24}, 2);
    EXPECT_EQ(pixmap.size(), QSize(48, 48));
    EXPECT_EQ(pixmap.deviceIndependentSize(), QSizeF(24, 24));
    EXPECT_EQ(Picture(36002).GetIcon().pixmap({24, 24}, 1.5).size(), QSize(36, 36));
}

// The breast drawing is marked in percent of its width and height, so it must reach the edges of a frame of any shape.
TEST(Picture, KeepsItsProportionsOrFillsTheFrame) {
    for (const auto& [mode, filled] : {std::pair{Qt::KeepAspectRatio, false}, {Qt::IgnoreAspectRatio, true}}) {
        QImage frame(100, 100, QImage::Format_ARGB32);
        frame.fill(Qt::transparent);
        QPainter painter(&frame);
        Picture(5008).Paint(painter, frame.rect(), mode);
        EXPECT_EQ(qAlpha(frame.pixel(50, 2)) > 0, filled);
        EXPECT_EQ(qAlpha(frame.pixel(50, 97)) > 0, filled);
        EXPECT_GT(qAlpha(frame.pixel(2, 50)), 0);
    }
}

TEST(Picture, IsFaintButVisibleWhenDisabled) {
    const auto icon = Picture(38311).GetIcon();
    const double enabled = Coverage(icon.pixmap({24, 24}, 1.0));
    const double disabled = Coverage(icon.pixmap({24, 24}, 1.0, QIcon::Disabled));
    EXPECT_LT(disabled, enabled * 0.5);
    EXPECT_GT(disabled, enabled * 0.2);
}

} // namespace
