#include "ImageViewer/ViewingStation.h"
#include "Support/Desktop.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

samples::Images CtSlices(int count) {
    return samples::CtThorax({.matrix = 64, .images = count});
}

} // namespace

TEST(DMFrameViewBase, ShowsTheFirstImageOfItsSeries) {
    ViewingStation station;
    const auto images = station.Show(CtSlices(3));
    EXPECT_EQ(station.GetView().GetCurrentImage(), images.front());
    test::SavePicture(*station.window, "viewer");
}
