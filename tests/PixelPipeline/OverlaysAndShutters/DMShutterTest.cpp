#include "PixelPipeline/OverlaysAndShutters/DMCircularShutter.h"
#include "PixelPipeline/OverlaysAndShutters/DMRectangularShutter.h"
#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

const Values circle = {{tag::RadiusOfCircularShutter, "103"}, {tag::CenterOfCircularShutter, "256\\200"}};
const Values rectangle = {{tag::ShutterLeftVerticalEdge, "1"},
                          {tag::ShutterRightVerticalEdge, "5"},
                          {tag::ShutterUpperHorizontalEdge, "0"},
                          {tag::ShutterLowerHorizontalEdge, "3"}};

std::unique_ptr<DMDataset> MakeDataset(const Values& values) {
    auto dataset = std::make_unique<DMDataset>();
    for (const auto& [tag, value] : values)
        dataset->SetValue(tag, value);
    return dataset;
}

} // namespace

TEST(DMShutter, CircleHasACentreRowAndColumn) {
    DMCircularShutter shutter;
    EXPECT_FALSE(shutter.Initialize("RECTANGULAR", *MakeDataset(circle)));
    ASSERT_TRUE(shutter.Initialize("RECTANGULAR\\CIRCULAR", *MakeDataset(circle)));
    EXPECT_TRUE(shutter.IsInside(200, 256));
    EXPECT_TRUE(shutter.IsInside(299, 256));
    EXPECT_FALSE(shutter.IsInside(300, 256)) << "100 pixels away";
    EXPECT_FALSE(shutter.IsInside(200, 156));
    EXPECT_FALSE(shutter.IsInside(271, 327));
}

TEST(DMShutter, TinyCircleHidesNothing) {
    for (const char* radius : {"0", "2", "3"}) {
        DMCircularShutter shutter;
        EXPECT_TRUE(shutter.Initialize("CIRCULAR", *MakeDataset({{tag::RadiusOfCircularShutter, radius},
                                                                 {tag::CenterOfCircularShutter, "1\\1"}})));
        EXPECT_TRUE(shutter.IsInside(500, 500));
    }
}

TEST(DMShutter, IsNotUsedWhenSomethingIsMissing) {
    const std::string log = LoggedBy([] {
        SetLogThreshold(LogLevel::Warn);
        DMCircularShutter circular;
        EXPECT_FALSE(circular.Initialize(
            "CIRCULAR", *MakeDataset({{tag::RadiusOfCircularShutter, "103"}, {tag::CenterOfCircularShutter, "256"}})));
        DMRectangularShutter rectangular;
        EXPECT_FALSE(rectangular.Initialize("RECTANGULAR", *MakeDataset({rectangle.begin(), rectangle.end() - 1})));
        Values insideOut = rectangle;
        insideOut[0].second = "6";
        EXPECT_FALSE(rectangular.Initialize("RECTANGULAR", *MakeDataset(insideOut)));
    });
    SetLogThreshold(LogLevel::Error);
    EXPECT_THAT(log, HasSubstr("DMCircularShutter::Initialize (00181610) "));
}

TEST(DMShutter, HidesWhatLiesOutsideAllShapes) {
    auto values = rectangle;
    values.insert(values.end(),
                  {{tag::ShutterShape, "RECTANGULAR"}, {tag::ShutterPresentationValue, "4660"}}); // 0x1234
    const std::string image = "1111111/1111111/1111111/1111111";
    LoadedFrame frame(DigitImage(image, values));
    EXPECT_EQ(RenderDigits(frame), "5555555/5511155/5511155/5555555");
    EXPECT_EQ(RenderDigits(frame, {.showShutters = false}), image);

    // A corner of the rectangle lies outside the circle. Overlays do not show on hidden pixels.
    values.insert(values.end(), {{tag::ShutterShape, "RECTANGULAR\\CIRCULAR"},
                                 {tag::RadiusOfCircularShutter, "5"},
                                 {tag::CenterOfCircularShutter, "1\\3"}});
    auto dataset = DigitImage(image, values);
    dataset->SetUint16(0x60000102, 0);
    PutWords(*dataset, 0x60003000, {0xFFFF, 0xFFFF});
    EXPECT_EQ(RenderDigits(LoadedFrame(std::move(dataset))), "5555555/55###55/55###55/5555555");

    values.push_back({tag::ShutterShape, "RECTANGULAR\\BITMAP"});
    EXPECT_EQ(RenderDigits(LoadedFrame(DigitImage(image, values))), image);
}
