#include "PixelPipeline/DMGdiplusBitmap.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Drawing/Geometry.h"

#include <QPainter>

#include <gmock/gmock.h>
#include <limits>

using testing::HasSubstr;

TEST(DMGdiplusBitmap, HasRowsOfWholeWordsThatBeginBlack) {
    DMGdiplusBitmap bitmap;
    EXPECT_FALSE(bitmap.IsValid());
    bitmap.Create(513, 513, 1);
    EXPECT_TRUE(bitmap.IsValid());
    EXPECT_EQ(bitmap.GetStride(), 516);
    EXPECT_EQ(bitmap.GetHeight(), 513);
    EXPECT_EQ(bitmap.GetGrayValue(512, 512), 0);

    bitmap.GetBits()[0] = 7;
    bitmap.Create(100, 101, 3);
    EXPECT_EQ(bitmap.GetStride(), 304);
    EXPECT_EQ(bitmap.GetSamplesPerPixel(), 3);
    EXPECT_EQ(bitmap.GetRGB(0, 0), RGB(0, 0, 0));
}

TEST(DMGdiplusBitmap, GivesThePixelsThatWerePainted) {
    DMGdiplusBitmap colour, gray;
    colour.Create(3, 5, 3);
    gray.Create(3, 5, 1);
    for (DMGdiplusBitmap* bitmap : {&colour, &gray}) {
        QImage picture = bitmap->GetGdiplusBitmap();
        QPainter(&picture).fillRect(4, 2, 1, 1, QColor(30, 20, 10));
        EXPECT_EQ(std::as_const(*bitmap).GetGdiplusBitmap(), picture);
    }
    EXPECT_EQ(colour.GetBits()[2 * 16 + 4 * 3], 10) << "blue comes first";
    EXPECT_EQ(colour.GetRGB(2, 4), RGB(30, 20, 10));
    EXPECT_EQ(colour.GetGrayValue(2, 4), 20);
    EXPECT_EQ(colour.GetRGB(2, 3), RGB(0, 0, 0));
    EXPECT_EQ(colour.GetRGB(3, 0), std::nullopt);
    EXPECT_EQ(colour.GetGrayValue(0, -1), std::nullopt);
    EXPECT_EQ(gray.GetRGB(2, 4), std::nullopt);
    EXPECT_GT(gray.GetGrayValue(2, 4), 15);
}

TEST(DMGdiplusBitmap, CannotBeOfAnySize) {
    for (const SIZE size :
         {SIZE{0, 5}, SIZE{5, -1}, SIZE{std::numeric_limits<int>::max(), std::numeric_limits<int>::max()}}) {
        DMDibSection section;
        testing::internal::CaptureStderr();
        section.Create(size.cy, size.cx, 3);
        EXPECT_THAT(testing::internal::GetCapturedStderr(),
                    HasSubstr("DMDibSection::Create: CreateDIBSection: Win32 error "));
        EXPECT_FALSE(section.IsValid());

        DMGdiplusBitmap bitmap;
        testing::internal::CaptureStderr();
        EXPECT_THROW(bitmap.Create(size.cy, size.cx, 1), DMException);
        testing::internal::GetCapturedStderr();
    }
}
