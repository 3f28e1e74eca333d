#include "PixelPipeline/Scaling/DMQorStretch.h"

#include "PixelPipeline/SmallImage.h"

#include <gmock/gmock.h>
#include <random>

using testing::Each;
using testing::ElementsAre;

namespace {

DMGdiplusBitmap MakeBitmap(int width, int height, int samplesPerPixel, const std::function<int(int, int)>& getSample) {
    DMGdiplusBitmap bitmap;
    bitmap.Create(height, width, samplesPerPixel);
    for (int row = 0; row < height; ++row)
        for (int i = 0; i < width * samplesPerPixel; ++i)
            bitmap.GetBits()[row * bitmap.GetStride() + i] = static_cast<std::uint8_t>(getSample(i, row));
    return bitmap;
}

DMGdiplusBitmap Stretch(const DMGdiplusBitmap& source, int width, int height) {
    DMGdiplusBitmap destination;
    destination.Create(height, width, source.GetSamplesPerPixel());
    StretchBitmap(source, {width, height}, [&](int row, const std::uint8_t* samples) {
        std::copy_n(samples, width * source.GetSamplesPerPixel(),
                    destination.GetBits() + row * destination.GetStride());
    });
    return destination;
}

int Noise(int, int) {
    static std::minstd_rand random;
    return static_cast<int>(random() >> 8) & 0xFF;
}

// The mean of the area that a pixel of the destination covers
double GetMean(const DMGdiplusBitmap& source, SIZE size, int column, int row, int sample) {
    const double width = double(source.GetWidth()) / size.cx, height = double(source.GetHeight()) / size.cy;
    const auto getOverlap = [](int pixel, double start, double extent) {
        return std::max(std::min(pixel + 1.0, start + extent) - std::max<double>(pixel, start), 0.0);
    };
    double sum = 0;
    for (int y = static_cast<int>(row * height); y < std::min<double>((row + 1) * height, source.GetHeight()); ++y)
        for (int x = static_cast<int>(column * width); x < std::min<double>((column + 1) * width, source.GetWidth());
             ++x)
            sum += source.GetBits()[y * source.GetStride() + x * source.GetSamplesPerPixel() + sample] *
                   getOverlap(x, column * width, width) * getOverlap(y, row * height, height);
    return sum / (width * height);
}

// Between the pixels around it, where the corners of both pictures lie upon each other
double Interpolate(const DMGdiplusBitmap& source, SIZE size, int column, int row, int sample) {
    const double x = column * (source.GetWidth() - 1.0) / (size.cx - 1),
                 y = row * (source.GetHeight() - 1.0) / (size.cy - 1);
    const int left = std::min(static_cast<int>(x), source.GetWidth() - 2),
              top = std::min(static_cast<int>(y), source.GetHeight() - 2);
    const auto get = [&](int dx, int dy) {
        return source.GetBits()[(top + dy) * source.GetStride() + (left + dx) * source.GetSamplesPerPixel() + sample];
    };
    const double right = x - left, below = y - top;
    return (get(0, 0) * (1 - right) + get(1, 0) * right) * (1 - below) +
           (get(0, 1) * (1 - right) + get(1, 1) * right) * below;
}

using Expectation = double (*)(const DMGdiplusBitmap&, SIZE, int, int, int);

// How far the samples lie below and above what is expected
std::pair<double, double> Compare(const DMGdiplusBitmap& source, const DMGdiplusBitmap& scaled,
                                  Expectation expectation) {
    double lowest = 0, highest = 0;
    const int samplesPerPixel = scaled.GetSamplesPerPixel();
    for (int row = 0; row < scaled.GetHeight(); ++row)
        for (int i = 0; i < scaled.GetWidth() * samplesPerPixel; ++i) {
            const double expected = expectation(source, {scaled.GetWidth(), scaled.GetHeight()}, i / samplesPerPixel,
                                                row, i % samplesPerPixel);
            const double difference = scaled.GetBits()[row * scaled.GetStride() + i] - expected;
            lowest = std::min(lowest, difference);
            highest = std::max(highest, difference);
        }
    return {lowest, highest};
}

} // namespace

TEST(DMQorStretch, SmallerPicturesAreMeans) {
    for (const int samplesPerPixel : {1, 3})
        for (const SIZE size : {SIZE{100, 71}, SIZE{41, 30}, SIZE{101, 30}, SIZE{41, 73}, SIZE{7, 5}, SIZE{1, 1}}) {
            const auto source = MakeBitmap(101, 73, samplesPerPixel, Noise);
            const auto [lowest, highest] = Compare(source, Stretch(source, size.cx, size.cy), GetMean);
            EXPECT_GT(lowest, -1.1) << size.cx << " x " << size.cy;
            EXPECT_LE(highest, 1e-9) << size.cx << " x " << size.cy;
        }
}

TEST(DMQorStretch, MeansOfLargePicturesAreRounded) {
    const auto source = MakeBitmap(4000, 3000, 1, Noise);
    const auto scaled = Stretch(source, 1000, 750);
    const auto [lowest, highest] = Compare(source, scaled, GetMean);
    EXPECT_GT(lowest, -0.5);
    EXPECT_EQ(highest, 0.5);
    EXPECT_THAT(GetSamples(Stretch(MakeBitmap(4000, 3000, 1, [](int, int) { return 100; }), 999, 751)), Each(100));
}

TEST(DMQorStretch, LargerPicturesAreInterpolated) {
    for (const int samplesPerPixel : {1, 3})
        for (const SIZE size : {SIZE{13, 11}, SIZE{20, 12}, SIZE{75, 62}, SIZE{250, 40}, SIZE{12, 10}}) {
            const auto source = MakeBitmap(12, 10, samplesPerPixel, Noise);
            const auto [lowest, highest] = Compare(source, Stretch(source, size.cx, size.cy), Interpolate);
            // A row next to one of the source may be taken for that one.
            EXPECT_GT(lowest, -1.1 - 255.0 / 64) << size.cx << " x " << size.cy;
            EXPECT_LT(highest, 255.0 / 64) << size.cx << " x " << size.cy;
        }
    EXPECT_THAT(GetSamples(Stretch(MakeBitmap(2, 2, 1, [](int x, int y) { return 80 * x + 40 * y; }), 5, 5)),
                ElementsAre(0, 20, 40, 60, 80, 10, 30, 50, 70, 90, 20, 40, 60, 80, 100, 30, 50, 70, 90, 110, 40, 60, 80,
                            100, 120));
    EXPECT_THAT(GetSamples(Stretch(MakeBitmap(7, 7, 1, [](int, int) { return 100; }), 7, 7)), Each(99));
}

TEST(DMQorStretch, EachAxisIsScaledByItself) {
    for (const int samplesPerPixel : {1, 3}) {
        const auto source = MakeBitmap(101, 73, samplesPerPixel, Noise);
        for (const SIZE size : {SIZE{41, 100}, SIZE{250, 30}, SIZE{101, 100}, SIZE{250, 73}}) {
            const auto smaller = Stretch(source, std::min(size.cx, 101), std::min(size.cy, 73));
            const auto [lowest, highest] = Compare(smaller, Stretch(source, size.cx, size.cy), Interpolate);
            EXPECT_GT(lowest, -1.1 - 255.0 / 64) << size.cx << " x " << size.cy;
            EXPECT_LT(highest, 255.0 / 64) << size.cx << " x " << size.cy;
        }
    }
    const auto row = MakeBitmap(2, 1, 1, [](int x, int) { return 100 * x; });
    EXPECT_THAT(GetSamples(Stretch(row, 4, 2)), ElementsAre(0, 0, 100, 100, 0, 0, 100, 100));
    EXPECT_THAT(GetSamples(Stretch(row, 1, 2)), ElementsAre(50, 50));
}
