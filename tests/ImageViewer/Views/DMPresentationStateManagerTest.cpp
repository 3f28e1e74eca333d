#include "ImageViewer/Views/DMPresentationStateManager.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/SmallImage.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/LoggedText.h"

#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

LoadedFrame MakeFrame(SIZE size, Values values = {}) {
    values.insert(values.end(), {{tag::WindowCenter, "40"}, {tag::WindowWidth, "400"}});
    return LoadedFrame(GrayImage(size.cx, size.cy, Words(static_cast<std::size_t>(size.cx * size.cy)), values));
}

// A frame in a viewport that shows it as the state says.
DMPresentationStateManager Show(const LoadedFrame& frame, SIZE viewPort,
                                const DMViewPortPresentationState& state = {}) {
    DMPresentationStateManager manager;
    manager.SetViewPortSize(viewPort);
    manager.Assign(state);
    manager.SetFrame(frame.GetFrame());
    return manager;
}

RECT GetShownRect(const DMPresentationStateManager& manager) {
    const SIZE size = manager.GetFrame().GetImageSize();
    return manager.GetTransformation().ImageToDisplayIntRect({0, 0, size.cx, size.cy});
}

const Values ctSlice = {{tag::Modality, "CT"}};

} // namespace

TEST(DMPresentationStateManager, FitsTheImageIntoTheViewport) {
    const struct {
        const char* what;
        SIZE image;
        Values values;
        ImageAlignment alignment;
        RECT shown; // in a viewport of 1000 x 800 pixels
    } cases[] = {
        {"higher", {512, 512}, {}, ImageAlignment::Centered, {100, 0, 900, 800}},
        {"wider", {500, 100}, {}, ImageAlignment::Centered, {0, 300, 1000, 500}},
        {"at the right", {512, 512}, {}, ImageAlignment::Right, {200, 0, 1000, 800}},
        {"at the top", {500, 100}, {}, ImageAlignment::Top, {0, 0, 1000, 200}},
        {"of high pixels", {400, 200}, {{tag::PixelAspectRatio, "2\\1"}}, ImageAlignment::Left, {0, 0, 800, 800}},
        {"stored as lying on its side",
         {200, 100},
         {{tag::Transforms, "1"}},
         ImageAlignment::Centered,
         {300, 0, 700, 800}},
        {"tiny", {10, 10}, {}, ImageAlignment::Centered, {340, 240, 660, 560}}, // 32 times as large, no more
    };
    for (const auto& [what, size, values, alignment, shown] : cases) {
        const auto frame = MakeFrame(size, values);
        DMViewPortPresentationState state;
        state.SetImageAlignment(alignment);
        auto manager = Show(frame, {1000, 800}, state);
        EXPECT_EQ(GetShownRect(manager), shown) << what;
        manager.UpdateDisplayedImageArea();
        EXPECT_EQ(manager.GetDisplayedImageArea(), (RECT{0, 0, size.cx, size.cy})) << what;
    }
}

TEST(DMPresentationStateManager, ShowsThePartThatLiesInTheViewport) {
    const auto frame = MakeFrame({1000, 1000});
    auto manager = Show(frame, {400, 300});
    manager.SetZoom(2);
    const auto getArea = [&](PointF translation) {
        manager.GetTransformation().SetTranslation(translation);
        manager.UpdateDisplayedImageArea();
        return manager.GetDisplayedImageArea();
    };
    EXPECT_EQ(getArea({-100, -50}), (RECT{50, 25, 250, 175}));
    EXPECT_EQ(getArea({-101, 299}), (RECT{50, 0, 251, 1})) << "with pixels that are seen in part";
    EXPECT_EQ(getArea({500, 0}), RECT()) << "panned out of sight";
    EXPECT_THAT([] { DMPresentationStateManager().UpdateDisplayedImageArea(); },
                testing::ThrowsMessage<DMException>(HasSubstr("The frame has no image loaded.\n")));
}

TEST(DMPresentationStateManager, ZoomsAndPansAboutWhatIsSeen) {
    const auto frame = MakeFrame({100, 100});
    auto manager = Show(frame, {200, 100});
    manager.ZoomAbout(4, {50, 0}); // the image's upper left corner
    EXPECT_EQ(GetShownRect(manager), (RECT{50, 0, 450, 400}));
    manager.SetZoom(2);
    EXPECT_EQ(GetShownRect(manager), (RECT{75, 25, 275, 225})) << "about the middle";
    manager.PanBy(-75, 5);
    EXPECT_EQ(GetShownRect(manager), (RECT{0, 30, 200, 230}));
    manager.SetViewPortSize({300, 200});
    EXPECT_EQ(GetShownRect(manager), (RECT{50, 80, 250, 280})) << "the middle stays in a larger viewport";
    for (const auto& [factor, zoom] : {std::pair{1000.0F, 32.0F}, {0.0F, 0.01F}}) {
        manager.ZoomAbout(factor, {0, 0});
        EXPECT_EQ(manager.GetZoomFactor(), zoom);
    }
    manager.Fit();
    manager.SetViewPortSize({50, 80});
    EXPECT_EQ(GetShownRect(manager), (RECT{0, 15, 50, 65})) << "fitted ones are fitted again";
}

TEST(DMPresentationStateManager, AnImageAtItsEdgeStaysThereWhenItIsZoomed) {
    const auto frame = MakeFrame({100, 100});
    DMViewPortPresentationState right;
    right.SetImageAlignment(ImageAlignment::Right);
    auto manager = Show(frame, {100, 50}, right);
    manager.SetZoom(2);
    EXPECT_EQ(GetShownRect(manager), (RECT{-100, -75, 100, 125}));
    manager.PanBy(20, 20);
    manager.SetZoom(1);
    EXPECT_EQ(GetShownRect(manager), (RECT{-15, -15, 85, 85})) << "about the middle after it was moved away";
}

TEST(DMPresentationStateManager, TurnsAndMirrorsWhatIsSeen) {
    const auto frame = MakeFrame({100, 60});
    DMViewPortPresentationState left;
    left.SetImageAlignment(ImageAlignment::Left);
    auto manager = Show(frame, {200, 60}, left);
    manager.Turn(90, manager.GetMiddleOfPicture());
    EXPECT_EQ(GetShownRect(manager), (RECT{0, 0, 36, 60})) << "fitted again, still at the left edge";

    manager = Show(frame, {200, 60}, left);
    manager.SetZoom(1);
    manager.Mirror(manager.GetMiddleOfPicture());
    EXPECT_TRUE(manager.IsAligned());
    EXPECT_EQ(GetShownRect(manager), (RECT{0, 0, 100, 60}));

    // What lies in the middle of the viewport stays there, though most of the image is outside.
    manager = Show(frame, {20, 20});
    manager.SetZoom(4);
    manager.PanBy(-130, -50);
    const POINT middle = manager.ToImagePoint({10, 10});
    manager.Turn(270, manager.GetMiddleOfPicture());
    manager.Mirror(manager.GetMiddleOfPicture());
    EXPECT_EQ(manager.ToImagePoint({10, 10}), middle);
}

TEST(DMPresentationStateManager, ScrollingThroughAStackKeepsTheLook) {
    const auto first = MakeFrame({100, 100}, ctSlice), second = MakeFrame({100, 100}, ctSlice);
    const auto radiograph = MakeFrame({100, 100}, {{tag::Modality, "CR"}});
    auto manager = Show(first, {100, 100});
    manager.SetWindowLevel(300, 1500);
    manager.SetZoom(3);
    manager.Turn(90, manager.GetMiddleOfPicture());
    const Look look = manager.GetLook();
    manager.SetFrame(second.GetFrame());
    EXPECT_TRUE(manager.GetLook() == look);

    manager.SetFrame(radiograph.GetFrame());
    EXPECT_EQ(manager.GetWindowLevel(), DMWindowLevel(40, 400));
    EXPECT_EQ(GetShownRect(manager), (RECT{0, 0, 100, 100}));
    EXPECT_EQ(manager.GetTransformation().GetAngle(), 0);

    manager.SetFrame(second.GetFrame());
    manager.SetZoom(3);
    manager.Assign({}); // for another series
    manager.SetFrame(first.GetFrame());
    EXPECT_EQ(manager.GetZoomFactor(), 1);
}

TEST(DMPresentationStateManager, ScrollingThroughATomosynthesisKeepsTheLook) {
    const LoadedFrame breast(GrayImage(1, 2, {5, 6}, {{tag::Modality, "MG"}, {tag::NumberOfFrames, "2"}}));
    DMImage& image = *breast.GetFrame().GetImage();
    auto manager = Show(breast, {100, 100});
    manager.SetWindowLevel(300, 1500);
    manager.SetZoom(3);
    const Look look = manager.GetLook();
    manager.SetFrame({&image, 2});
    EXPECT_TRUE(manager.GetLook() == look);
}

TEST(DMPresentationStateManager, SlicesHaveTheirOwnWindowUntilTheUserChoosesOne) {
    const auto makeWindow = [](const char* width) {
        return Values{{tag::WindowCenter, "40"}, {tag::WindowWidth, width}};
    };
    const auto makeSlice = [&](const char* width) {
        auto slice = GrayImage(1, 1, {5}, makeWindow(width));
        slice->SetValue(tag::Modality, "MR");
        return LoadedFrame(std::move(slice));
    };
    const LoadedFrame slices[] = {makeSlice("400"), makeSlice("500"), makeSlice("600")};
    auto dataset = GrayImage(1, 1, {5, 5, 5}, {{tag::Modality, "MR"}, {tag::NumberOfFrames, "3"}});
    for (const char* width : {"400", "500", "600"}) {
        DMDataset groups, window;
        for (const auto& [tag, value] : makeWindow(width))
            window.SetValue(tag, value);
        groups.AddSequenceItem(tag::FrameVOILUTSequence, window);
        dataset->AddSequenceItem(tag::PerFrameFunctionalGroupsSequence, groups);
    }
    const LoadedFrame enhanced(std::move(dataset));
    DMImage* const image = enhanced.GetFrame().GetImage();

    const std::vector<DMFrame> stacks[] = {{slices[0].GetFrame(), slices[1].GetFrame(), slices[2].GetFrame()},
                                           {{image, 1}, {image, 2}, {image, 3}}};
    for (const auto& stack : stacks) {
        const auto getWidths = [&](const DMWindowLevel& ofViewPort, const std::optional<DMWindowLevel>& chosen) {
            DMViewPortPresentationState state;
            state.SetWindowLevel(ofViewPort);
            DMPresentationStateManager manager;
            manager.SetViewPortSize({10, 10});
            manager.Assign(state);
            std::vector<double> widths;
            for (const auto& frame : stack) {
                manager.SetFrame(frame);
                if (chosen && widths.empty())
                    manager.SetWindowLevel(*chosen);
                widths.push_back(manager.GetWindowLevel().GetWidth());
            }
            return widths;
        };
        const DMWindowLevel ofImage(0, DMWindowLevel::NoWindow);
        EXPECT_THAT(getWidths(ofImage, std::nullopt), ElementsAre(400, 500, 600));
        EXPECT_THAT(getWidths(ofImage, DMWindowLevel(40, 1500)), Each(1500));
        EXPECT_THAT(getWidths({40, 400}, std::nullopt), Each(400));
    }
}

TEST(DMPresentationStateManager, GivesAStackItsLookBack) {
    const auto slice = MakeFrame({100, 100}, ctSlice), radiograph = MakeFrame({100, 100}, {{tag::Modality, "CR"}});
    auto manager = Show(slice, {100, 100});
    manager.SetWindowLevel(300, 1500);
    manager.SetZoom(3);
    const DMViewPortPresentationState left(manager);
    manager.Assign({});
    manager.SetFrame(slice.GetFrame());
    EXPECT_EQ(manager.GetWindowLevel(), DMWindowLevel(40, 400));
    manager.Restore(left);
    manager.SetFrame(slice.GetFrame());
    EXPECT_TRUE(manager.GetLook() == left.GetLook());
    manager.Restore(left);
    manager.SetFrame(radiograph.GetFrame());
    EXPECT_EQ(manager.GetWindowLevel(), DMWindowLevel(40, 400)) << "not that of another radiograph";
    EXPECT_EQ(manager.GetZoomFactor(), 1);
}

TEST(DMPresentationStateManager, GivesAFrameItsOwnLookBack) {
    const auto radiograph = MakeFrame({100, 100}, {{tag::Modality, "CR"}});
    auto manager = Show(radiograph, {100, 100});
    manager.SetInverted(true);
    manager.SetWindowLevel(300, 1500);
    manager.SetZoom(3);
    manager.PanBy(20, -7);
    DMFrame shown = radiograph.GetFrame();
    shown.SetPresentationState(manager);
    const RECT place = GetShownRect(manager);

    manager = Show(radiograph, {100, 100});
    manager.ShowOverlay(OverlayType::Annotations, false);
    manager.SetFrame(shown);
    EXPECT_TRUE(manager.IsInverted());
    EXPECT_EQ(manager.GetWindowLevel(), DMWindowLevel(300, 1500));
    EXPECT_EQ(GetShownRect(manager), place);
    EXPECT_FALSE(manager.IsOverlayShown(OverlayType::Annotations)) << "that is the viewport's matter";
}

TEST(DMPresentationStateManager, TakesTheWindowOfViewportImageOrPixels) {
    const auto getWindow = [](const LoadedFrame& frame, const DMWindowLevel& ofViewPort, std::string& log) {
        DMViewPortPresentationState state;
        state.SetWindowLevel(ofViewPort);
        DMWindowLevel window(0, 0);
        log = LoggedBy([&] { window = Show(frame, {10, 10}, state).GetWindowLevel(); });
        EXPECT_EQ(window.GetWidth() == 1500 ? DMWindowLevel(40, 400) : window,
                  frame.GetFrame().GetImagePresentationState()->GetWindowLevel());
        return window;
    };
    const DMWindowLevel none(0, DMWindowLevel::NoWindow);
    std::string log;
    EXPECT_EQ(getWindow(MakeFrame({1, 1}), DMWindowLevel(-500, 1500), log), DMWindowLevel(-500, 1500));
    EXPECT_EQ(getWindow(MakeFrame({1, 1}), none, log), DMWindowLevel(40, 400));
    const LoadedFrame without(GrayImage(2, 1, {100, 300}));
    const DMWindowLevel found = getWindow(without, none, log);
    EXPECT_TRUE(found.IsValid() && found.GetWidth() > 0);
    EXPECT_THAT(log, IsEmpty());
    const LoadedFrame impossible(GrayImage(2, 1, {100, 300}, {{tag::WindowCenter, "40"}, {tag::WindowWidth, "0"}}));
    EXPECT_EQ(getWindow(impossible, none, log), found);
    EXPECT_THAT(log, HasSubstr("SOP Instance UID: 1.2.3"));
    EXPECT_THAT(log, HasSubstr("Window Level Center = 40.000000, Window Level Width = 0.000000.\n"));
}

TEST(DMPresentationStateManager, FindsPlacesInImageAndOverlay) {
    const auto frame = MakeFrame({256, 256}, {{tag::PixelAspectRatio, "2\\1"}});
    auto manager = Show(frame, {512, 512});
    EXPECT_EQ(manager.GetZoomFactor(), 1);
    const RECT shown = GetShownRect(manager);
    EXPECT_EQ(shown, (RECT{128, 0, 384, 512}));
    EXPECT_EQ(manager.ToOverlayPoint({shown.left + 10, 20}), (POINT{10, 20}));
    EXPECT_EQ(manager.ToImagePoint({shown.left + 10, 20}), (POINT{10, 10}));
    EXPECT_EQ(manager.ToImagePoint({shown.left + 10, 21}), (POINT{10, 10}));
    EXPECT_EQ(manager.ToImagePoint({shown.left - 1, 0}), (POINT{-1, 0}));
    manager.Mirror(manager.GetMiddleOfPicture());
    EXPECT_EQ(manager.ToImagePoint({shown.left, 0}), (POINT{255, 0}));
}

TEST(DMPresentationStateManager, KeepsItsFrameWhenTheNextOneCannotBeShown) {
    const auto frame = MakeFrame({10, 10});
    auto manager = Show(frame, {10, 10});
    EXPECT_THAT([&] { manager.SetFrame(DMFrame()); },
                testing::ThrowsMessage<DMException>(HasSubstr("Invalid frame.\n")));
    auto broken = GrayImage(10, 10, Words(100));
    broken->GetDcmDataset()->findAndDeleteElement(DCM_BitsAllocated);
    EXPECT_THROW(manager.SetFrame(LoadedFrame(std::move(broken)).GetFrame()), DMException);
    EXPECT_EQ(manager.GetFrame(), frame.GetFrame());
    EXPECT_TRUE(manager.GetMediator().IsValid());
}

TEST(DMPresentationStateManager, LetsGoOfAFrameWhoseImageIsGone) {
    auto frame = std::make_unique<LoadedFrame>(GrayImage(10, 10, Words(100), ctSlice));
    const auto next = MakeFrame({10, 10}, ctSlice);
    auto manager = Show(*frame, {10, 10});
    frame.reset();
    manager.ReleaseFrame();
    EXPECT_FALSE(manager.GetMediator().IsValid());
    manager.SetFrame(next.GetFrame());
    EXPECT_EQ(manager.GetFrame(), next.GetFrame());
}

TEST(DMPresentationStateManager, LettersStayAtTheEdgesOfWhatIsSeen) {
    const auto frame = MakeFrame({100, 100}, {{tag::PatientOrientation, "L\\F"}});
    auto manager = Show(frame, {100, 100});
    const auto getLeft = [&] {
        manager.UpdateDisplayedImageArea();
        const auto& letters = manager.GetOverlay(OverlayType::Position)->GetAnnotationList();
        return dynamic_cast<const DMTextAnnotation&>(*letters.front()).GetPosition();
    };
    EXPECT_EQ(getLeft(), (POINT{0, 50}));
    manager.SetZoom(2);
    EXPECT_EQ(getLeft(), (POINT{25, 50}));
}

TEST(DMPresentationStateManager, LettersAndTextsDoNotCoverEachOther) {
    const auto frame = MakeFrame({400, 400}, {{tag::PatientOrientation, "L\\F"}});
    auto manager = Show(frame, {400, 400});
    const auto getHeights = [&] {
        manager.UpdateDisplayedImageArea();
        std::vector<LONG> heights;
        for (const auto& letter : manager.GetOverlay(OverlayType::Position)->GetAnnotationList())
            heights.push_back(dynamic_cast<const DMTextAnnotation&>(*letter).GetPosition().y);
        return std::vector(heights.end() - 2, heights.end()); // at the top and at the bottom
    };
    EXPECT_THAT(getHeights(), ElementsAre(0, 380));
    auto texts = std::make_shared<DMOverlay>(OverlayType::Dicom);
    for (const float line : {0.0F, 0.5F, 0.95F})
        texts->AddAnnotation(
            std::make_unique<DMFixedTextAnnotation>("Model", TextAlignment::Centered, PointF{0.5F, line}, 0, true));
    for (const auto& text : texts->GetAnnotationList())
        dynamic_cast<DMTextAnnotation&>(*text).SetLogFont({.lfHeight = -8});
    manager.SetOverlay(OverlayType::Dicom, texts);
    EXPECT_THAT(getHeights(), ElementsAre(8, 362));
    manager.Turn(180, manager.GetMiddleOfPicture());
    EXPECT_THAT(getHeights(), ElementsAre(38, 392)) << "now the other way round";
    manager.ShowOverlay(OverlayType::Dicom, false);
    EXPECT_THAT(getHeights(), ElementsAre(20, 400));
}
