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
          command::FitToWindow, command::ResetView, command::DrawLine, command::Print})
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
