#include "ImageViewer/VideoOutputs/ScaleBitmap.h"

#include "ImageViewer/VideoOutputs/SmallFrame.h"

#include <gtest/gtest.h>

// Thumbnails, printouts and windows have pictures of different kinds.
TEST(ScaleBitmap, FillsItsPlaceInAnyKindOfPicture) {
    const auto gray = MakeFrame(4, 4, 1, [](int, int) { return 90; });
    const auto color = MakeFrame(4, 4, 3, [](int i, int) { return 30 * (i % 3) + 10; }); // blue 10, green 40, red 70
    for (const auto format : {QImage::Format_Grayscale8, QImage::Format_BGR888, QImage::Format_RGB32})
        for (const Scaling scaling : {Scaling::None, Scaling::Nearest, Scaling::Smooth}) {
            QImage target(10, 10, format);
            target.fill(Qt::white);
            ScaleBitmap(gray, target, {1, 1, 3, 3}, scaling);
            ScaleBitmap(color, target, {8, 8, 20, 20}, scaling);
            const bool isGray = format == QImage::Format_Grayscale8;
            EXPECT_EQ(target.pixel(0, 0), qRgb(255, 255, 255));
            EXPECT_NEAR(qRed(target.pixel(1, 1)), 90, 1);
            EXPECT_EQ(target.pixel(3, 3), scaling == Scaling::None ? qRgb(90, 90, 90) : qRgb(255, 255, 255));
            EXPECT_NEAR(qRed(target.pixel(9, 9)), isGray ? 40 : 70, 1);
            EXPECT_NEAR(qBlue(target.pixel(9, 9)), isGray ? 40 : 10, 1);
        }
}
