#include "PixelPipeline/DMPipelineMediator.h"

#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

DMViewPortPresentationState ShowWhole(const LoadedFrame& frame) {
    return DMViewPortPresentationState(*frame.GetFrame().GetImagePresentationState());
}

std::vector<int> Render(const LoadedFrame& frame, const DMViewPortPresentationState& state) {
    DMGdiplusBitmap bitmap;
    EXPECT_TRUE(DMPipelineMediator(frame.GetFrame()).Render(state, bitmap));
    return GetSamples(bitmap);
}

} // namespace

TEST(DMPipelineMediator, HasNoAnswersWithoutAnImage) {
    DMPipelineMediator mediator{DMFrame()};
    DMGdiplusBitmap bitmap;
    EXPECT_FALSE(mediator.IsValid());
    EXPECT_FALSE(mediator.Render(DMViewPortPresentationState(), bitmap));
    EXPECT_EQ(mediator.GetPixelValue({0, 0}), 0);
    EXPECT_FALSE(mediator.ComputeRoiStatistics({0, 0, 2, 2}, false));
    EXPECT_FALSE(mediator.ComputeDefaultWindow(DMFrame()));
    EXPECT_EQ(mediator.FindBreastSide(), BreastSide::Unknown);
}

TEST(DMPipelineMediator, RendersWhatThePresentationStateSays) {
    auto dataset = DigitImage("123/456", {{tag::ShutterShape, "RECTANGULAR"},
                                          {tag::ShutterLeftVerticalEdge, "0"},
                                          {tag::ShutterRightVerticalEdge, "9"},
                                          {tag::ShutterUpperHorizontalEdge, "0"},
                                          {tag::ShutterLowerHorizontalEdge, "9"}});
    dataset->SetUint16(0x60000102, 0);
    PutWords(*dataset, 0x60003000, {1 << 5});
    const LoadedFrame frame(std::move(dataset));
    auto state = ShowWhole(frame);
    EXPECT_THAT(Render(frame, state), ElementsAre(0, 0, 0, 0, 50, 255));
    state.ShowOverlay(OverlayType::Shutters, false);
    EXPECT_THAT(Render(frame, state), ElementsAre(10, 20, 30, 40, 50, 255));
    state.ShowOverlay(OverlayType::Modality, false);
    state.SetAngle(270);
    state.GetTransformation().SetMirrorFlag(true);
    EXPECT_THAT(Render(frame, state), ElementsAre(60, 30, 50, 20, 40, 10));
    state.SetDisplayedImageArea({1, 1, 3, 2});
    state.SetInverted(true);
    EXPECT_THAT(Render(frame, state), ElementsAre(195, 205));
}

TEST(DMPipelineMediator, ShowsTheDefaultWindowWhereTheStateHasNone) {
    const LoadedFrame frame(DigitImage("19"));
    for (const double width : {DMWindowLevel::NoWindow, DMWindowLevel::NoStoredWindow, 0.0}) {
        auto state = ShowWhole(frame);
        state.SetWindowLevel(width, width);
        EXPECT_THAT(Render(frame, state), ElementsAre(10, 90));
    }
    const LoadedFrame other(GrayImage(1, 1, {0}));
    const DMPipelineMediator mediator(frame.GetFrame());
    EXPECT_TRUE(*mediator.ComputeDefaultWindow(frame.GetFrame()) == DMWindowLevel(128, 256));
    EXPECT_TRUE(*mediator.ComputeDefaultWindow(other.GetFrame()) == DMWindowLevel(2047.5, 4095));
}

TEST(DMPipelineMediator, MeasuresRegions) {
    const LoadedFrame frame(GrayImage(3, 3, {1, 2, 3, 4, 5, 6, 7, 8, 90}, {{tag::RescaleIntercept, "-1"}}));
    const DMPipelineMediator mediator(frame.GetFrame());
    const struct {
        RECT region;
        bool elliptical;
        std::array<double, 3> expected; // lowest, highest, mean
    } cases[] = {
        {{0, 0, 2, 2}, false, {0, 89, 13}}, {{0, 0, 2, 2}, true, {1, 7, 4}}, // the middle and its four neighbours
        {{-5, -5, 0, 0}, false, {0, 0, 0}}, // what lies outside the image does not count
        {{1, 1, 9, 9}, false, {4, 89, 26}}, {{0, 0, 1, 2}, true, {0, 6, 3}}, // without breadth: its middle column
    };
    for (const auto& [region, elliptical, expected] : cases) {
        const auto found = mediator.ComputeRoiStatistics(region, elliptical);
        ASSERT_TRUE(found);
        EXPECT_THAT(expected, ElementsAre(found->minimum, found->maximum, found->mean));
    }
    for (const RECT& empty : {RECT{1, 0, 1, 2}, RECT{0, 1, 2, 1}, RECT{5, 5, 9, 9}, RECT{2, 2, 0, 0}})
        EXPECT_FALSE(mediator.ComputeRoiStatistics(empty, false));
    EXPECT_EQ(mediator.GetPixelValue({2, 1}), 5);
    EXPECT_EQ(mediator.GetPixelValue({3, 1}), 0);
    EXPECT_EQ(mediator.GetPixelValue({-1, 70000}), 0);
}

TEST(DMPipelineMediator, MeasuresFractions) {
    const Values values = {{tag::RescaleSlope, "0.0005"}};
    const LoadedFrame frame(GrayImage(2, 2, {1040, 1041, 1043, 1044}, values));
    const DMPipelineMediator mediator(frame.GetFrame());
    EXPECT_EQ(mediator.GetPixelValue({0, 0}), 0.52);
    EXPECT_EQ(mediator.CountDecimals(), 4);
    const auto found = mediator.ComputeRoiStatistics({0, 0, 1, 1}, false);
    EXPECT_EQ(found->minimum, 0.52);
    EXPECT_EQ(found->maximum, 0.522);
    EXPECT_DOUBLE_EQ(found->mean, 0.521);
    EXPECT_EQ(DMPipelineMediator(LoadedFrame(GrayImage(1, 1, {1})).GetFrame()).CountDecimals(), 0);
}

TEST(DMPipelineMediator, FindsTheSideOfTheBreast) {
    const Values breast = {{tag::Modality, "MG"}};
    const auto find = [](std::unique_ptr<DMDataset> dataset, int angle = 0) {
        const LoadedFrame frame(std::move(dataset));
        frame.GetFrame().GetImagePresentationState()->SetAngle(angle);
        return DMPipelineMediator(frame.GetFrame()).FindBreastSide();
    };
    EXPECT_EQ(find(DigitImage("1199/1199", breast)), BreastSide::Right);
    EXPECT_EQ(find(DigitImage("9911/9111", breast)), BreastSide::Left);
    EXPECT_EQ(find(DigitImage("1991", breast)), BreastSide::Unknown);
    EXPECT_EQ(find(DigitImage("9999/9999/1111/1111/1111/1111", breast), 90), BreastSide::Right) << "of the picture";
    EXPECT_EQ(find(DigitImage("1199/1199", {{tag::PhotometricInterpretation, "MONOCHROME1"},
                                            {tag::PresentationLUTShape, "INVERSE"}})),
              BreastSide::Right);
    EXPECT_EQ(find(DigitImage("1199", {{tag::PhotometricInterpretation, "PALETTE COLOR"}})), BreastSide::Unknown);
}

TEST(DMPipelineMediator, TellsWhereTheImageLiesInTheView) {
    DMViewPortPresentationState state;
    state.SetViewPortSize({100, 80});
    state.GetTransformation().SetZoomFactor(2);
    state.GetTransformation().SetTranslation({-10, 30});
    EXPECT_EQ(ComputeDisplayedImageRect(state, {20, 50}), (RECT{0, 30, 30, 80}));
    state.GetTransformation().SetTranslation({100, 30});
    EXPECT_EQ(ComputeDisplayedImageRect(state, {20, 50}), RECT());
    EXPECT_EQ(ClipRect({0, 0, 10, 10}, {-5, 2, 8, 20}), (RECT{0, 2, 8, 10}));
}
