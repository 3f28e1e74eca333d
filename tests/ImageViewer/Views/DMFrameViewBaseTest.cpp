#include "ImageViewer/Views/DMFrameViewBase.h"

#include "ImageViewer/Tools/WindowLevelTool.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "PixelPipeline/SmallImage.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Hanging/CriteriumNames.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QApplication>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class DMFrameViewBaseTest : public Test {
protected:
    std::vector<DMImage*> GetShownImages() {
        std::vector<DMImage*> images;
        for (auto* view : station.window->findChildren<DMFrameView*>())
            images.push_back(view->GetState().GetFrame().GetImage());
        return images;
    }

    template <class Payload>
    void Tell(int hint, Payload payload, platform::View* sender = nullptr) {
        station.document.UpdateAllViews(sender, hint, &payload);
    }

    ViewingStation station;
};

} // namespace

// The list is always in order, whatever the order of arrival, and the first image stays on the screen until the user
// goes elsewhere.
TEST_F(DMFrameViewBaseTest, ImagesFindTheirPlaceAsTheyArrive) {
    const auto images = station.AddImages(CtSlices(8));
    station.Hang();
    DMFrameView& view = station.GetView();
    std::set<int> arrived;
    for (const int next : {4, 2, 6, 1, 3}) {
        station.Receive(*images.at(next));
        arrived.insert(next);
        EXPECT_EQ(view.GetCurrentImage(), images.at(*arrived.begin()));
    }
    view.StepBy(2);
    EXPECT_EQ(view.GetCurrentImage(), images.at(3));
    station.ReceiveAll();
    EXPECT_THAT(GetShownImages(), ElementsAre(images.at(3)));
    std::vector<DMImage*> inOrder;
    for (const auto& frame : view.GetFrameList())
        inOrder.push_back(frame->GetImage());
    EXPECT_EQ(inOrder, images);
}

TEST_F(DMFrameViewBaseTest, APlainGridTellsStudiesApart) {
    station.Show(Join(CtSlices(2, 1, "20240311"), CtSlices(2, 2, "20230105")));
    const auto getTexts = [&] {
        std::string texts;
        for (const auto& text : station.GetView().GetState().GetOverlay(OverlayType::Dicom)->GetAnnotationList())
            texts += dynamic_cast<const DMTextAnnotation&>(*text).GetText() + "\n";
        return texts;
    };
    EXPECT_THAT(getTexts(), HasSubstr("11-03-2024"));
    station.GetView().StepBySeries(1);
    EXPECT_THAT(getTexts(), HasSubstr("05-01-2023"));
}

TEST_F(DMFrameViewBaseTest, KeysAreForTheFirstViewportWithAnImage) {
    const DMHangingProtocolMonitorViewPort newest;
    auto missing = newest, earlier = newest;
    missing.mDisplayCriteria.AddCriterium(DMCriterium(tag::Modality, "MR"));
    earlier.mDisplayCriteria.GetCriteriumByTag(tag::StudyDate).SetValue(0, GetRecencyName(3));
    station.AddImages(Join(CtSlices(2), CtSlices(2, 2, "20230105")));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 3, true, {earlier, missing, newest})}, "MR beside anything"});
    station.ReceiveAll();
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    ASSERT_TRUE(station.GetView(0).GetCurrentImage());
    ASSERT_FALSE(station.GetView(1).GetCurrentImage());
    EXPECT_EQ(station.window->GetActiveView(), &station.GetView(2)) << "not the earlier study";
}

// They get their places only when no other images will come, the earlier one first.
TEST_F(DMFrameViewBaseTest, KeysAreForTheNewestRadiographAlsoWhenItHasNotTheWantedView) {
    DMHangingProtocolMonitorViewPort newest;
    newest.mDisplayCriteria.AddCriterium({tag::ViewPosition, CriteriumOperator::IsEqual, {"OBLIQUE"}});
    auto earlier = newest;
    earlier.mDisplayCriteria.GetCriteriumByTag(tag::StudyDate).SetValue(0, GetRecencyName(3));
    earlier.mDisplayCriteria.GetCriteriumByTag(tag::ViewPosition).SetValue(0, "PA");
    station.AddImages(Join(samples::CrThorax({.number = 1, .date = "20240311", .matrix = 32}),
                           samples::CrThorax({.number = 2, .date = "20230105", .matrix = 32})));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 2, true, {earlier, newest})}, "Earlier beside newest"});
    station.ReceiveAll();
    ASSERT_TRUE(station.GetView(0).GetCurrentImage());
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_EQ(station.window->GetActiveView(), &station.GetView(1));
}

TEST_F(DMFrameViewBaseTest, RadiographsOfOneSeriesShareOutTheViewports) {
    const auto images = station.AddImages(samples::CrThorax({.matrix = 64}));
    station.Hang(1, 3);
    station.Receive(*images.at(1));
    station.Receive(*images.at(0));
    station.ReceiveAll();
    EXPECT_THAT(GetShownImages(), UnorderedElementsAre(images.at(0), images.at(1), nullptr));
}

// Each mammogram that comes may change what the viewports are about to show.
TEST(DMFrameViewBase, MammogramsFindTheirPlaceInWhateverOrderTheyArrive) {
    for (std::size_t first = 0; first < 4; ++first) {
        ViewingStation station;
        const auto images = station.AddImages(samples::Mammography({.matrix = 32}));
        station.Hang(2, 2);
        for (std::size_t index = 0; index < images.size(); ++index)
            station.Receive(*images.at((first + index) % images.size()));
        station.ReceiveAll();
        std::vector<DMImage*> shown;
        for (int index = 0; index < 4; ++index)
            shown.push_back(station.GetView(index).GetCurrentImage());
        EXPECT_EQ(shown, images) << "the first one was " << first;
    }
}

// A small breast is taken with a small detector.
TEST(DMFrameViewBase, MammogramsHaveOneScaleWhateverTheSizeOfTheirDetector) {
    samples::Images mammograms = samples::Mammography({.matrix = 64});
    for (const std::size_t left : {1, 3})
        mammograms.at(left) = [make = mammograms.at(left)] {
            auto dataset = make();
            dataset->putAndInsertString(DCM_ImagerPixelSpacing, "3\\3");
            return dataset;
        };
    ViewingStation station;
    const auto images = station.Show(mammograms, 2, 2);
    const auto getScale = [&](int index) {
        const DMImage& image = *images.at(static_cast<std::size_t>(index));
        return station.GetView(index).GetState().GetZoomFactor() * image.GetRows() / *image.GetToldHeight();
    };
    const auto expectOneScale = [&] {
        for (const int index : {1, 2, 3})
            EXPECT_NEAR(getScale(index), getScale(0), 1e-4) << index;
    };
    expectOneScale();
    const DMFrameView &right = station.GetView(0), &left = station.GetView(1);
    EXPECT_FLOAT_EQ(right.GetState().GetZoomFactor(), right.GetState().FindFittingZoom()) << "the largest is whole";

    station.window->SetActiveView(&station.GetView(1));
    station.window->GetActions().Execute(command::EnlargeViewport);
    EXPECT_FLOAT_EQ(left.GetState().GetZoomFactor(), left.GetState().FindFittingZoom()) << "nothing is beside it";
    station.window->GetActions().Execute(command::EnlargeViewport);
    expectOneScale();

    station.window->GetActions().Execute(command::FitToWindow);
    EXPECT_FLOAT_EQ(left.GetState().GetZoomFactor(), left.GetState().FindFittingZoom()) << "the user wants it so";
}

TEST(DMFrameViewBase, ASpecimenBesideAMammogramFillsItsViewport) {
    samples::Images mammograms = samples::Mammography({.matrix = 64});
    mammograms.back() = [make = mammograms.back()] {
        auto dataset = make();
        dataset->putAndInsertString(DCM_ImagerPixelSpacing, "0.1\\0.1");
        return dataset;
    };
    ViewingStation station;
    station.Show(mammograms, 2, 2);
    for (const int index : {0, 3}) {
        const DMViewPortPresentationState& state = station.GetView(index).GetState();
        EXPECT_FLOAT_EQ(state.GetZoomFactor(), state.FindFittingZoom()) << index;
    }
}

TEST(DMFrameViewBase, BreastsTouchEachOtherInAGrid) {
    ViewingStation station;
    const auto images = station.Show(samples::Mammography({.matrix = 64}), 2, 2);
    for (const int index : {0, 1}) {
        DMFrameView& view = station.GetView(index);
        const bool isRight = index == 0;
        const float chestWall = isRight ? static_cast<float>(images.front()->GetColumns()) : 0;
        const int middle = isRight ? view.GetPixelManager().GetViewportSize().cx : 0;
        EXPECT_NEAR(view.GetState().GetTransformation().ImageToDisplay({chestWall, 0}).x, middle, 1);
    }
}

namespace {

using ToldValues = std::vector<std::pair<DcmTagKey, const char*>>;

void MirrorPixels(DcmDataset& dataset) {
    const Uint16* pixels = nullptr;
    unsigned long count = 0;
    Uint16 columns = 0;
    dataset.findAndGetUint16Array(DCM_PixelData, pixels, &count);
    dataset.findAndGetUint16(DCM_Columns, columns);
    std::vector<Uint16> mirrored(pixels, pixels + count);
    for (auto row = mirrored.begin(); row != mirrored.end(); row += columns)
        std::reverse(row, row + columns);
    dataset.putAndInsertUint16Array(DCM_PixelData, mirrored.data(), count);
}

samples::Images StoreOtherwise(samples::Images images, std::size_t index, const ToldValues& told, bool isMirrored) {
    images.at(index) = [make = images.at(index), told, isMirrored] {
        auto dataset = make();
        for (const auto& [tag, value] : told)
            dataset->putAndInsertString(tag, value);
        if (isMirrored)
            MirrorPixels(*dataset);
        return dataset;
    };
    return images;
}

} // namespace

// Or the same lesion would lie in the inner half of one and in the outer half of the other.
TEST(DMFrameViewBase, MammogramsLieAlikeHoweverTheyAreStored) {
    const auto orientation = DCM_PatientOrientation, cosines = DCM_ImageOrientationPatient;
    constexpr bool mirrored = true;
    const struct {
        std::size_t index; // right and left from above, right and left oblique
        ToldValues told;
        DMImageTransformation shown;
        bool isMirrored = false;
    } cases[] = {{0, {{orientation, "P\\L"}}, {}},
                 {0, {{orientation, "A\\L"}}, {0, true}, mirrored},
                 {0, {{orientation, "P\\R"}}, {180, true}},
                 {0, {{orientation, "A\\R"}}, {180, false}, mirrored},
                 {0, {{orientation, "A\\R"}}, {}}, // which is wrong: the chest wall lies at the right
                 {0, {{orientation, "P\\R"}, {DCM_ViewPosition, "XCCL"}}, {180, true}},
                 {0, {{orientation, ""}, {cosines, "0\\1\\0\\-1\\0\\0"}}, {180, true}},
                 {0, {{orientation, ""}}, {}},
                 {1, {{orientation, "A\\R"}}, {}},
                 {1, {{orientation, "A\\L"}}, {180, true}},
                 {2, {{orientation, "P\\FL"}}, {}},
                 {2, {{orientation, "P\\RF"}, {DCM_ViewPosition, "SIO"}}, {}},
                 {2, {{orientation, "A\\F"}}, {0, true}, mirrored},
                 {2, {{orientation, ""}, {cosines, "0\\-1\\0\\-0.707107\\0\\0.707107"}}, {180, false}, mirrored},
                 {3, {{orientation, "A\\HL"}}, {180, true}},
                 {3, {{orientation, "A"}}, {}}};
    for (const auto& [index, told, shown, isMirrored] : cases) {
        ViewingStation station;
        const samples::Images mammograms =
            StoreOtherwise(samples::Mammography({.matrix = 32}), index, told, isMirrored);
        const DMImage* const image = station.Show(mammograms, 2, 2).at(index);
        int place = 0;
        while (station.GetView(place).GetCurrentImage() != image)
            ++place;
        DMFrameView& view = station.GetView(place);
        const auto getOrientation = [&] { return DMImageTransformation(&view.GetState()); };
        EXPECT_EQ(getOrientation(), shown) << index << ' ' << told.front().second << told.back().second;
        EXPECT_TRUE(view.OnCmdMsg(command::Flip, 0, {}));
        EXPECT_FALSE(getOrientation() == shown) << "The user may turn it otherwise.";
        EXPECT_TRUE(view.OnCmdMsg(command::ResetView, 0, {}));
        EXPECT_EQ(getOrientation(), shown) << index << ' ' << told.front().second << told.back().second;
    }
}

TEST(DMFrameViewBase, AMammogramThatIsTurnedKeepsTheScaleOfTheOthers) {
    ViewingStation station;
    station.Show(samples::Mammography({.matrix = 64}), 1, 4);
    const auto getZoom = [&](int index) { return station.GetView(index).GetState().GetZoomFactor(); };
    const float upright = getZoom(0);
    for (const auto turn : {command::RotateRight, command::RotateLeft}) {
        EXPECT_TRUE(station.GetView(0).OnCmdMsg(turn, 0, {}));
        for (const int other : {1, 2, 3})
            EXPECT_FLOAT_EQ(getZoom(other), getZoom(0));
        EXPECT_EQ(getZoom(0) < upright, turn == command::RotateRight) << "it is higher than wide";
    }
}

// Right and left ones alternate, and those of today come first.
TEST(DMFrameViewBase, AMammogramThatHasComeEarlyLiesNeverInThePlaceOfTheOtherBreastOrStudy) {
    for (std::size_t first = 0; first < 8; ++first) {
        ViewingStation station;
        const auto images =
            station.AddImages(Join(samples::Mammography({.number = 1, .date = "20240311", .matrix = 32}),
                                   samples::Mammography({.number = 2, .date = "20220311", .matrix = 32})));
        station.Hang(2, 4);
        std::set<const DMImage*> arrived;
        for (std::size_t index = 0; index < images.size(); ++index) {
            const std::size_t next = (first + index) % images.size();
            station.Receive(*images.at(next));
            arrived.insert(images.at(next));
            std::set<const DMImage*> shownElsewhere;
            for (std::size_t place = 0; place < images.size(); ++place) {
                const DMImage* const shown = station.GetView(static_cast<int>(place)).GetCurrentImage();
                EXPECT_TRUE(!shown || shownElsewhere.insert(shown).second) << first << ": twice, also at " << place;
                const auto own = static_cast<std::size_t>(std::ranges::find(images, shown) - images.begin());
                if (place < 4) {
                    EXPECT_EQ(shown, arrived.contains(images.at(place)) ? images.at(place) : nullptr);
                } else if (shown) {
                    EXPECT_TRUE(own >= 4 && own % 2 == place % 2) << first << ": " << own << " at " << place;
                }
            }
        }
    }
}

// The user has chosen what to open next, but still looks at these images.
TEST_F(DMFrameViewBaseTest, ViewportsKeepTheirProtocolWhenAnotherIsSelected) {
    station.Show(samples::MrBrain({.matrix = 32, .images = 3}), 1, 3);
    auto& protocols = station.document.GetHangingProtocolManager();
    protocols.AddHangingProtocol({{DMHangingProtocolMonitor(true, 1, 1, true)}, "Next"});
    protocols.SelectHangingProtocol("Next");
    DMFrameView& last = station.GetView(2);
    const auto* const image = last.GetCurrentImage();
    EXPECT_NO_THROW(last.StepBy(1));
    EXPECT_NE(last.GetCurrentImage(), image);
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    EXPECT_THAT(GetShownImages(), Each(NotNull()));
}

TEST_F(DMFrameViewBaseTest, AStackInThePlaceOfALocalizerShowsItsMeasurements) {
    DMHangingProtocolMonitorViewPort scout;
    scout.mViewPortPresentationState.ShowOverlay(OverlayType::Annotations, false);
    scout.mViewPortPresentationState.ShowOverlay(OverlayType::ScoutLines, true);
    station.AddImages(samples::CtThorax({.matrix = 32, .images = 5}));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 2, true, {scout, scout})}, "Scouts"});
    station.ReceiveAll();
    EXPECT_TRUE(station.GetView(0).GetState().IsOverlayShown(OverlayType::Annotations));
    EXPECT_FALSE(station.GetView(1).GetState().IsOverlayShown(OverlayType::Annotations)) << "a real localizer";
}

TEST_F(DMFrameViewBaseTest, TellsWhyItsImagesCannotBeShown) {
    const auto withoutPixels = [make = CtSlices(1).front()] {
        auto dataset = make();
        dataset->findAndDeleteElement(DCM_PixelData);
        return dataset;
    };
    station.Show({withoutPixels});
    DMFrameView& view = station.GetView();
    const QImage shown = view.grab().toImage();
    view.GetPixelManager().MarkNoImage("The image has no pixels.\n");
    EXPECT_EQ(view.grab().toImage(), shown);
    view.GetPixelManager().MarkNoImage();
    EXPECT_NE(view.grab().toImage(), shown);
}

// Maps of perfusion or of the uptake of a tracer, say
TEST_F(DMFrameViewBaseTest, WindowsFractionsOfValues) {
    const auto map = [make = CtSlices(1).front()] {
        auto dataset = make();
        dataset->putAndInsertString(DCM_RescaleSlope, "0.0005");
        dataset->putAndInsertString(DCM_WindowCenter, "0.55");
        dataset->putAndInsertString(DCM_WindowWidth, "0.4");
        return dataset;
    };
    station.Show({map});
    DMFrameView& view = station.GetView();
    EXPECT_EQ(view.GetState().GetWindowLevel(), DMWindowLevel(0.55, 0.4));
    WindowLevelTool tool(view);
    tool.Press({0, 0}, {});
    tool.Drag({100, 0});
    EXPECT_EQ(view.GetState().GetWindowLevel(), DMWindowLevel(0.55, 0.5));
}

TEST_F(DMFrameViewBaseTest, ASeriesComesBackAsItWasLeft) {
    station.Show(Join(CtSlices(4), CtSlices(3, 2)), 1, 2);
    DMFrameView &view = station.GetView(0), &other = station.GetView(1);
    DMDisplaySet* const first = view.GetDisplaySet();
    view.StepBy(2);
    view.ChangeWindowLevel(-500, 1500);
    view.ZoomAbout(2, {10, 10});
    const Look look = view.GetState().GetLook();
    const DMImage* const image = view.GetCurrentImage();

    view.ShowDisplaySet(other.GetDisplaySet());
    EXPECT_FALSE(view.GetState().GetLook() == look);
    view.ShowDisplaySet(first);
    EXPECT_EQ(view.GetCurrentImage(), image);
    EXPECT_EQ(view.GetState().GetLook(), look);
}

TEST_F(DMFrameViewBaseTest, UserLearnsWhatIsMissingOnAnImageWithoutHavingToWaitForIt) {
    const auto images = station.AddImages(samples::CrThorax({.matrix = 64, .images = 1}));
    images[0]->SetAttributeValue(tag::GraphAttribute, "N\r\nY 0 0 0.0 'X200,c,l,a,x' 0 0 0.0 '' 0");
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    station.Hang();
    station.ReceiveAll();
    EXPECT_EQ(station.GetView().GetCurrentImage(), images[0]);
    EXPECT_THAT(boxes.Texts(), IsEmpty());
    QApplication::processEvents();
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("Template has not been installed.")));
}

TEST_F(DMFrameViewBaseTest, MergedDisplaySetsChangeNothingOnTheScreen) {
    DMCriteriumCollection axial, slices;
    axial.AddCriterium({tag::ImageType, CriteriumOperator::Contains, {"AXIAL"}});
    slices.AddCriterium({tag::ImageType, CriteriumOperator::Contains, {"ORIGINAL"}});
    slices.AddCriterium({tag::StudyDate, CriteriumOperator::IsEqual, {"MostRecent"}});
    const DMHangingProtocolMonitorViewPort viewPorts[] = {DMHangingProtocolMonitorViewPort(axial),
                                                          DMHangingProtocolMonitorViewPort(slices)};
    station.AddImages(CtSlices(4));
    station.Hang({{{true, 1, 2, true, {viewPorts[0], viewPorts[1]}}}, "Slices"});
    station.ReceiveAll();
    for (int index : {0, 1})
        station.GetView(index).StepBy(2);
    const auto shown = GetShownImages();
    ASSERT_THAT(shown, Each(NotNull()));

    ASSERT_TRUE(station.document.GetHanging().MergeDisplaySets());
    station.document.UpdateAllViews(nullptr, hint::DisplaySetsMerged);
    EXPECT_EQ(GetShownImages(), shown);
    EXPECT_EQ(station.GetView(0).GetDisplaySet(), station.GetView(1).GetDisplaySet());
    EXPECT_NE(station.GetView(0).GetDisplaySet(), nullptr);
}

TEST_F(DMFrameViewBaseTest, LetsGoOfImagesBeforeTheyAreDeleted) {
    const auto images = station.Show(Join(CtSlices(4), CtSlices(3, 2)), 1, 2);
    DMFrameView& view = station.GetView(0);
    DMDisplaySet* const first = view.GetDisplaySet();
    view.StepBy(1);
    view.ShowDisplaySet(station.GetView(1).GetDisplaySet()); // and remembers the former

    DMDicomTreeElement& series = *images.front()->GetParent();
    station.GetView(1).ShowDisplaySet(first);
    series.RemoveAllChildren();
    EXPECT_THAT(GetShownImages(), ElementsAre(NotNull(), nullptr));
    view.ShowDisplaySet(first);
    EXPECT_THAT(GetShownImages(), ElementsAre(nullptr, nullptr));
    station.window->grab();
}

TEST_F(DMFrameViewBaseTest, AThumbnailBringsItsFrameIntoTheActiveViewport) {
    station.Show(Join(CtSlices(4), CtSlices(3, 2)), 1, 2);
    DMFrameView &active = station.GetView(1), &other = station.GetView(0);
    station.window->SetActiveView(&active);
    const auto shown = GetShownImages();
    DMDisplaySet* const clicked = other.GetDisplaySet();
    Tell(hint::ThumbnailClicked, DMDisplaySetHint(clicked, 2, &other), &other);
    EXPECT_THAT(GetShownImages(), ElementsAre(shown.at(0), clicked->GetImage(2)));
}

TEST_F(DMFrameViewBaseTest, TellsWhatItShows) {
    station.Show(CtSlices(4), 1, 2);
    DMFrameView& view = station.GetView();
    view.StepBy(2);
    view.ChangeWindowLevel(-500, 1500);

    DMViewPortPresentationState found;
    DMGetPresentationStateHint wanted(view.GetDisplaySet(), view.GetState().GetFrame(), found, view);
    station.document.UpdateAllViews(nullptr, hint::PresentationStateWanted, &wanted);
    EXPECT_TRUE(wanted.found);
    EXPECT_EQ(found.GetLook(), view.GetState().GetLook());

    DMPrintAreaHint areas(view);
    station.document.UpdateAllViews(nullptr, hint::PrintAreaWanted, &areas);
    ASSERT_THAT(areas.areas, SizeIs(2));
    EXPECT_EQ(areas.areas[0].frame, &view.GetState().GetFrame());
    EXPECT_EQ(areas.areas[1].frame, nullptr);
    EXPECT_LE(areas.areas[0].place.right, areas.areas[1].place.left);
}

TEST(CheckOrthoOrientation, TellsWhetherThePatientLiesAsHipsAreMeasured) {
    const struct {
        const char* orientation;
        bool isMirrored;
        float angle;
        std::optional<bool> result;
    } cases[] = {
        {"L\\F", false, 0, true},         {"L\\F", true, 0, false},   {"R\\F", true, 0, true},
        {"F\\R", false, 90, true},        {"LP\\FA", false, 0, true}, {"L", false, 0, std::nullopt},
        {"L\\X", false, 0, std::nullopt},
    };
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64, .images = 1}));
    DMFrameView& view = station.GetView();
    for (const auto& [orientation, isMirrored, angle, result] : cases) {
        view.GetCurrentImage()->SetAttributeValue(tag::PatientOrientation, orientation);
        view.GetState().GetTransformation().SetMirrorFlag(isMirrored);
        view.GetState().GetTransformation().SetAngle(angle);
        EXPECT_EQ(view.CheckOrthoOrientation(command::MeasureTotalHip), result) << orientation << isMirrored << angle;
    }
    EXPECT_THROW(view.CheckOrthoOrientation(command::MeasureLength), DMException);
}

TEST_F(DMFrameViewBaseTest, SlicesWithoutAWindowLookTheSameInWhateverOrderTheyArrive) {
    const auto withoutWindow = [](const samples::ImageMaker& make) {
        return [make] {
            auto dataset = make();
            dataset->findAndDeleteElement(DCM_WindowCenter);
            dataset->findAndDeleteElement(DCM_WindowWidth);
            return dataset;
        };
    };
    samples::Images slices = CtSlices(5);
    std::ranges::transform(slices, slices.begin(), withoutWindow);
    const auto images = station.AddImages(slices);
    station.Hang();
    DMFrameView& view = station.GetView();
    station.Receive(*images.at(0));
    station.Receive(*images.at(1));
    const DMWindowLevel preliminary = view.GetState().GetWindowLevel();
    station.Receive(*images.at(2));
    const DMWindowLevel window = view.GetState().GetWindowLevel();
    EXPECT_FALSE(window == preliminary);
    EXPECT_EQ(window, *images.at(2)->GetWindowOfPixels());
    view.StepBy(1);
    EXPECT_EQ(view.GetState().GetWindowLevel(), window);
    station.ReceiveAll();
    view.StepBy(2);
    EXPECT_EQ(view.GetState().GetWindowLevel(), window);
}
