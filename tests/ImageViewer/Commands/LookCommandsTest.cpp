#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "PixelPipeline/Values/DMHologicLUTSetting.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Images/DMImageTransformation.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"
#include "Support/ScriptedDialogs.h"

#include <QPushButton>
#include <QSlider>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class LookCommandsTest : public Test {
protected:
    int GetOrientation(const DMImage& image) { return DMImageTransformation(&image).GetOrientationCode(); }
    QImage Grab() { return station.GetView().grab().toImage(); }
    void Run(unsigned id) { EXPECT_TRUE(station.GetView().OnCmdMsg(id, 0, {})); }

    ViewingStation station;
};

} // namespace

TEST_F(LookCommandsTest, WhatIsUndoneLooksAsBefore) {
    station.Show(samples::CrThorax({.matrix = 64}));
    const QImage original = Grab();
    for (const unsigned id : {command::RotateRight, command::RotateLeft, command::Mirror, command::Flip,
                              command::Invert, command::FirstWindowLevelPreset + 1}) {
        Run(id);
        EXPECT_NE(Grab(), original) << id;
        EXPECT_NE(CCommandHistory::Instance().GetUndoText(), platform::LoadString(text::Unknown)) << id;
        CCommandHistory::Instance().Undo();
        EXPECT_EQ(Grab(), original) << id;
    }
    Run(command::FirstWindowLevelPreset + 1);
    const std::string earlier = CCommandHistory::Instance().GetUndoText();
    Run(command::RotateRight);
    Run(command::Mirror);
    Run(command::Invert);
    Run(command::ResetView);
    EXPECT_EQ(Grab(), original);
    EXPECT_EQ(CCommandHistory::Instance().GetUndoText(), earlier) << "the others are taken back already";
    CCommandHistory::Instance().Undo();
    EXPECT_EQ(Grab(), original);
    EXPECT_FALSE(CCommandHistory::Instance().CanUndo());
}

TEST_F(LookCommandsTest, LinkedViewportsGetAnotherWindowAndLoseItTogether) {
    station.Show(samples::CrThorax({.matrix = 64}), 1, 2);
    const auto getWindows = [this] {
        return std::vector{station.GetView(0).GetState().GetWindowLevel(),
                           station.GetView(1).GetState().GetWindowLevel()};
    };
    const auto former = getWindows();
    Run(command::LinkViewports);
    const auto drag = [this] {
        QTest::mousePress(&station.GetView(), Qt::RightButton, {}, {50, 50});
        QTest::mouseMove(&station.GetView(), {90, 60});
        QTest::mouseRelease(&station.GetView(), Qt::RightButton, {}, {90, 60});
    };
    const auto choosePreset = [this] { Run(command::FirstWindowLevelPreset + 1); };
    for (const std::function<void()>& change : {std::function<void()>(drag), std::function<void()>(choosePreset)}) {
        change();
        EXPECT_FALSE(getWindows()[0] == former[0]);
        EXPECT_EQ(getWindows()[0], getWindows()[1]);
        CCommandHistory::Instance().Undo();
        EXPECT_EQ(getWindows(), former);
        change();
        Run(command::ResetView);
        EXPECT_EQ(getWindows(), former);
    }
    Run(command::LinkViewports);
}

// The windows of mammograms differ a little, as each is exposed by itself.
TEST_F(LookCommandsTest, LinkedRadiographsWithWindowsOfTheirOwnChangeTogether) {
    auto images = samples::CrThorax({.matrix = 64});
    images[1] = [make = images[1]] {
        auto dataset = make();
        dataset->putAndInsertString(DCM_WindowCenter, "2000");
        dataset->putAndInsertString(DCM_WindowWidth, "2048"); // half of that of the other
        return dataset;
    };
    station.Show(images, 1, 2);
    const auto getWindow = [this](int viewport) { return station.GetView(viewport).GetState().GetWindowLevel(); };
    const DMWindowLevel first = getWindow(0), second = getWindow(1);
    ASSERT_EQ(second, DMWindowLevel(2000, first.GetWidth() / 2));
    Run(command::LinkViewports);
    const auto drag = [this](int viewport) {
        QTest::mousePress(&station.GetView(viewport), Qt::RightButton, {}, {30, 30});
        QTest::mouseMove(&station.GetView(viewport), {50, 33});
        QTest::mouseRelease(&station.GetView(viewport), Qt::RightButton, {}, {50, 33});
    };
    for (const int viewport : {0, 1, 0}) {
        drag(viewport);
        EXPECT_NE(getWindow(0).GetWidth(), first.GetWidth());
        EXPECT_NEAR(getWindow(1).GetWidth(), getWindow(0).GetWidth() / 2, 1e-6);
        EXPECT_NEAR(getWindow(1).GetCenter() - 2000, (getWindow(0).GetCenter() - first.GetCenter()) / 2, 1e-6);
    }
    Run(command::ImageDefaultWindow);
    EXPECT_EQ(getWindow(0), first);
    EXPECT_NEAR(getWindow(1).GetCenter(), second.GetCenter(), 1e-6);
    EXPECT_NEAR(getWindow(1).GetWidth(), second.GetWidth(), 1e-6);
    Run(command::FirstWindowLevelPreset + 1);
    EXPECT_EQ(getWindow(0), getWindow(1)) << "a preset is the same for all";
    Run(command::ImageDefaultWindow);
    EXPECT_EQ(getWindow(0), first);
    EXPECT_EQ(getWindow(1), second) << "that of the other would not suit it";
    Run(command::LinkViewports);
}

// The same tissue has other values in each.
TEST_F(LookCommandsTest, LinkedMrAndPetWithWindowsOfTheirOwnChangeTogetherAndCtDoesNot) {
    for (const auto& [modality, isFollowing] : {std::pair{"MR", true}, {"PT", true}, {"CT", false}}) {
        const auto withWindow = [modality = modality](const samples::ImageMaker& make, const char* width) {
            return [=] {
                auto slice = make();
                slice->putAndInsertString(DCM_Modality, modality);
                slice->putAndInsertString(DCM_WindowCenter, "100");
                slice->putAndInsertString(DCM_WindowWidth, width);
                return slice;
            };
        };
        station.document.GetWorkList().RemoveAllChildren();
        station.Show({withWindow(CtSlices(1).front(), "400"), withWindow(CtSlices(1, 2).front(), "200")}, 1, 2);
        const auto getWidth = [this](int viewport) {
            return station.GetView(viewport).GetState().GetWindowLevel().GetWidth();
        };
        const double first = getWidth(0), second = getWidth(1);
        Run(command::LinkViewports);
        for (int repetition = 0; repetition < 2; ++repetition) {
            QTest::mousePress(&station.GetView(), Qt::RightButton, {}, {30, 30});
            QTest::mouseMove(&station.GetView(), {60, 30});
            QTest::mouseRelease(&station.GetView(), Qt::RightButton, {}, {60, 30});
        }
        EXPECT_GT(getWidth(0), first);
        EXPECT_NEAR(getWidth(1) / second, isFollowing ? getWidth(0) / first : 1, 1e-6) << modality;
        Run(command::LinkViewports);
    }
}

// Of the same modality, one maker stores bone as high values and another as low ones.
TEST_F(LookCommandsTest, LinkedRadiographsGetBrighterTogetherWhateverTheirHighValuesMean) {
    auto images = samples::CrThorax({.matrix = 64});
    images[1] = [make = images[1]] {
        auto dataset = make();
        dataset->putAndInsertString(DCM_PhotometricInterpretation, "MONOCHROME2");
        return dataset;
    };
    station.Show(images, 1, 2);
    const auto getBrightness = [this](int viewport) {
        const QImage pixel = station.GetView(viewport).grab().toImage().scaled(1, 1, {}, Qt::SmoothTransformation);
        return qGray(pixel.pixel(0, 0));
    };
    const int first = getBrightness(0), second = getBrightness(1);
    Run(command::LinkViewports);
    for (int repetition = 0; repetition < 2; ++repetition) {
        QTest::mousePress(&station.GetView(), Qt::RightButton, {}, {30, 10});
        QTest::mouseMove(&station.GetView(), {30, 50});
        QTest::mouseRelease(&station.GetView(), Qt::RightButton, {}, {30, 50});
    }
    EXPECT_GT(getBrightness(0), first);
    EXPECT_GT(getBrightness(1), second);
    Run(command::LinkViewports);
}

TEST_F(LookCommandsTest, LinkedViewportsKeepAWindowOfTheirOwn) {
    station.Show(Join(CtSlices(3), CtSlices(3, 2)), 1, 2);
    DMFrameView &softTissue = station.GetView(0), &bone = station.GetView(1);
    const DMWindowLevel window = softTissue.GetState().GetWindowLevel();
    const double step = std::max(1.0, window.GetWidth() / 400);
    const DMWindowLevel wider(window.GetCenter(), window.GetWidth() + 20 * step);
    bone.ChangeWindowLevel(wider.GetCenter(), wider.GetWidth());
    Run(command::LinkViewports);
    QTest::mousePress(&softTissue, Qt::RightButton, {}, {50, 50});
    for (const int x : {70, 90}) // past the window of the other
        QTest::mouseMove(&softTissue, {x, 50});
    QTest::mouseRelease(&softTissue, Qt::RightButton, {}, {90, 50});
    EXPECT_EQ(softTissue.GetState().GetWindowLevel().GetWidth(), window.GetWidth() + 40 * step);
    EXPECT_EQ(bone.GetState().GetWindowLevel(), wider);
    Run(command::LinkViewports);
}

TEST_F(LookCommandsTest, ImagesOfAStackTurnTogetherAndRadiographsAlone) {
    auto slices = samples::CtThorax({.matrix = 64, .images = 3});
    slices.erase(slices.begin()); // the localizer
    const auto stack = station.Show(slices);
    Run(command::RotateRight);
    EXPECT_THAT(stack, Each(ResultOf([this](const DMImage* image) { return GetOrientation(*image); }, 1)));
    CCommandHistory::Instance().Undo();
    EXPECT_THAT(stack, Each(ResultOf([this](const DMImage* image) { return GetOrientation(*image); }, 0)));
    Run(command::Flip);
    Run(command::ResetView);
    EXPECT_THAT(stack, Each(ResultOf([this](const DMImage* image) { return GetOrientation(*image); }, 0)));
}

// A bone scan from the front and from behind may be one image.
TEST_F(LookCommandsTest, AViewOfAScintigramTurnsAlone) {
    auto views = samples::Ultrasound({.number = 2, .matrix = 64, .images = 2});
    views.resize(1);
    views.front() = [makeOriginal = views.front()] {
        auto view = makeOriginal();
        view->putAndInsertString(DCM_Modality, "NM");
        return view;
    };
    station.Show(views, 1, 2);
    const auto grab = [this](int viewport) { return station.GetView(viewport).grab().toImage(); };
    const QImage front = grab(0), back = grab(1);
    ASSERT_NE(front, back);
    Run(command::Mirror);
    EXPECT_NE(grab(0), front);
    EXPECT_EQ(grab(1), back);
    Run(command::ResetView);
    EXPECT_EQ(grab(0), front);
    EXPECT_EQ(grab(1), back);
}

TEST_F(LookCommandsTest, AStackThatIsResetLiesAsBeforeInAllItsViewports) {
    station.Show(CtSlices(3), 1, 2);
    station.GetView(1).ShowDisplaySet(station.GetView(0).GetDisplaySet());
    const auto grab = [this] { return station.GetView(1).grab().toImage(); };
    const QImage original = grab();
    Run(command::Mirror);
    EXPECT_NE(grab(), original);
    Run(command::ResetView);
    EXPECT_EQ(grab(), original);
}

TEST_F(LookCommandsTest, TheArchiveGetsAnOrientationAndWhatTakesItBack) {
    station.Show(samples::CrThorax({.matrix = 64}));
    AttributeWriter& writer = station.document.GetOperations().GetAttributeWriter();
    Run(command::SaveOrientationInArchive);
    for (const unsigned change : {command::RotateRight, command::ResetView}) {
        Run(change);
        Run(command::NextSeries);
        EXPECT_FALSE(writer.IsIdle()) << change;
        writer.Finish({});
        Run(command::PreviousSeries);
    }
    Run(command::Mirror);
    Run(command::NextSeries);
    writer.Finish({});
    CCommandHistory::Instance().Undo();
    EXPECT_FALSE(writer.IsIdle());
}

TEST_F(LookCommandsTest, IsUndoneWhereItWasDoneAlsoWhenSomethingElseIsShown) {
    station.Show(samples::CrThorax({.matrix = 64}));
    DMFrameView& view = station.GetView();
    view.PanBy({-500, 60}); // a part of it lies outside
    const QImage original = Grab();
    Run(command::RotateRight);
    CCommandHistory::Instance().Undo();
    EXPECT_EQ(Grab(), original);
    DMDisplaySet* const turned = view.GetDisplaySet();
    const auto all = station.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    ASSERT_THAT(all, SizeIs(2));
    Run(command::RotateRight);
    view.ShowDisplaySet(all.front() == turned ? all.back() : all.front());
    const QImage other = Grab();
    CCommandHistory::Instance().Undo();
    EXPECT_EQ(Grab(), other);
    view.ShowDisplaySet(turned);
    EXPECT_EQ(Grab(), original);
}

// The user sees why in its place, and neither the image nor its neighbours.
TEST_F(LookCommandsTest, NothingIsDoneToAnImageThatCannotBeShown) {
    const auto stack = station.Show(CtSlices(3));
    DMFrameView& view = station.GetView();
    stack[1]->GetDataset()->GetDcmDataset()->findAndDeleteElement(DCM_BitsAllocated);
    Run(command::NextImage);
    ASSERT_FALSE(view.GetCurrentImage());
    for (const unsigned id :
         {command::RotateRight, command::Invert, command::ImageDefaultWindow, command::FirstWindowLevelPreset,
          command::FitToWindow, command::ResetView, command::DrawLine, command::Print, command::MarkDiagnosed})
        EXPECT_FALSE(platform::GetCommandState(view, id).enabled) << id;
    for (const unsigned tool : {command::RectangleStatistics, command::WindowLevelTool}) {
        Run(tool);
        QTest::mousePress(&view, Qt::LeftButton, {}, {50, 50});
        QTest::mouseMove(&view, {90, 60});
        QTest::mouseRelease(&view, Qt::LeftButton, {}, {90, 60});
    }
    EXPECT_EQ(station.document.GetFrameSelection().GetCount(), 0);
    EXPECT_TRUE(platform::GetCommandState(view, command::NextImage).enabled);
    Run(command::NextImage);
    EXPECT_EQ(view.GetCurrentImage(), stack[2]);
}

TEST_F(LookCommandsTest, ImagesWithoutAStoredWindowHaveADefaultOneEverywhere) {
    samples::Images slices = CtSlices(3);
    for (auto& make : slices)
        make = [stored = make] {
            auto dataset = stored();
            dataset->findAndDeleteElement(DCM_WindowCenter);
            dataset->findAndDeleteElement(DCM_WindowWidth);
            return dataset;
        };
    station.Show(slices);
    const DMWindowLevel original = station.GetView().GetState().GetWindowLevel();
    Run(command::FirstWindowLevelPreset + 1);
    Run(command::NextImage);
    Run(command::ImageDefaultWindow);
    EXPECT_EQ(station.GetView().GetState().GetWindowLevel(), original);
}

// Raw mammograms of one maker have a display curve, which the user changes while looking at them.
TEST(LookCommands, AreForWhatIsShownAlsoWhenNothingIsSelectedAnyMore) {
    ViewingStation station;
    station.Show(CtSlices(3));
    station.document.GetWorkList().SetSelected(false, true, true);
    EXPECT_FALSE(station.document.GetHanging().BuildDisplaySets());
    DMFrameView& view = station.GetView();
    EXPECT_NE(view.GetDisplaySet(), nullptr);
    EXPECT_TRUE(view.OnCmdMsg(command::ResetView, 0, {}));
}

TEST(WindowCommands, DisplayCurveOfRawMammogramsChangesAtOnce) {
    ViewingStation station;
    const auto makeRaw = [] {
        auto dataset = samples::Mammography({.matrix = 512}).front()();
        dataset->putAndInsertString(DCM_Manufacturer, "LORAD");
        dataset->putAndInsertString(DCM_BodyPartExamined, "BREAST");
        dataset->putAndInsertString(DCM_PresentationIntentType, "FOR PROCESSING");
        return dataset;
    };
    station.Show({makeRaw});
    const QImage former = station.GetView().grab().toImage();
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        dialog.Control<QSlider>(6332)->setValue(5000);
        dialog.Control<QPushButton>(6334)->click(); // Apply
        EXPECT_NE(station.GetView().grab().toImage(), former);
        dialog.EndDialog(platform::IDCANCEL);
    }});
    EXPECT_TRUE(platform::GetCommandState(station.GetView(), command::HologicLut).enabled);
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::HologicLut, 0, {}));
    EXPECT_EQ(DMHologicLUTSetting::Read().contrast, 50);
}
