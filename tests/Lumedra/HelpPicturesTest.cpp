#include "ImageViewer/Views/DMFrameView.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "Support/Desktop.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QTest>

#include <gmock/gmock.h>

using namespace testing;

// Does what the help tells, and takes its pictures on the way: see resources/help/make-pictures.

namespace {

using HelpPicturesTest = ProgramTest;

const QSize pictureSize(1280, 800), smallPictureSize(950, 620);

std::filesystem::path MakeStudies() {
    const samples::Patient brandt{.id = "SAMPLE01", .name = "Brandt^Helga", .birthDate = "19580212"};
    const samples::Patient obrien{.id = "SAMPLE09", .name = "O'Brien^Patrick", .birthDate = "19440317", .sex = "M"};
    return samples::Save(
        {
            samples::CtThorax({.patient = brandt, .number = 2, .date = "20260618", .matrix = 256, .images = 5}),
            samples::CtThorax({.patient = brandt, .number = 1, .date = "20251118", .matrix = 256, .images = 5}),
            samples::DxWornHips({.patient = obrien, .date = "20260617", .matrix = 1024}),
            samples::CrThorax({.patient = {.name = "Lindqvist^Marta"}, .date = "20260616", .matrix = 64}),
        },
        test::SandboxFolder() / "studies-of-the-help");
}

std::vector<DMFrameView*> GetViewports(DMLumedraApp& app) {
    std::vector<DMFrameView*> viewports;
    for (auto* const view : app.GetViewerManager().GetFirstVisibleImageViewer()->findChildren<platform::View*>())
        if (auto* const viewport = dynamic_cast<DMFrameView*>(view))
            viewports.push_back(viewport);
    return viewports;
}

void ShowImages(DMLumedraApp& app, DMLumedraFrameWnd& workList, const char* protocol, QSize size) {
    app.GetDocument().GetHangingProtocolManager().SelectHangingProtocol(protocol);
    workList.GetActions().Execute(command::ViewImages);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
    app.GetViewerManager().GetFirstVisibleImageViewer()->resize(size);
    QTest::qWait(100); // the layout
}

} // namespace

TEST_F(HelpPicturesTest, ShowWhatItsInstructionsLeadTo) {
    const test::PracticeArchive archive({.objects = {MakeStudies()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& workList) {
        UseArchive(app, archive);
        workList.resize(pictureSize);
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(workList).GetRowCount() == 3; }));
        ClickRow(GetList(workList), "Brandt, Helga");
        auto& studies = GetList(workList, level::Study);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return studies.GetRowCount() == 2 && app.GetDocument().GetQueries().IsIdle(); }));
        test::SavePicture(workList, "help-work-list");

        const auto areSelected = [&](std::size_t count) {
            return test::ProcessEventsUntil([&] {
                return app.GetDocument().GetQueries().IsIdle() &&
                       app.GetDocument().GetCurrentWorkList().GetSelectedStudies().size() == count;
            });
        };
        ClickRow(studies, "18-11-2025");
        EXPECT_TRUE(areSelected(1));
        studies.setFocus();
        QTest::keyClick(&studies, Qt::Key_Down, Qt::ShiftModifier);
        EXPECT_TRUE(areSelected(2));
        ShowImages(app, workList, "2 X 2", pictureSize);
        EXPECT_THAT(GetViewports(app), AllOf(SizeIs(4), Each(Property(&DMFrameView::GetCurrentImage, NotNull()))));
        test::SavePicture(*app.GetViewerManager().GetFirstVisibleImageViewer(), "help-images");

        ClickRow(GetList(workList), "O'brien, Patrick");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Patrick"); }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsIdle(); }));
        ShowImages(app, workList, "1 X 1", smallPictureSize);
        DMFrameView& hips = *GetViewports(app).front();
        hips.OnCmdMsg(command::MeasureTotalHip, 0, {});
        const auto at = [&](POINT point) {
            const POINT place = hips.GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint(point);
            return QPoint(place.x + 2, place.y + 2);
        };
        for (const POINT point : {POINT{314, 566}, {929, 566}, {410, 806}, {850, 806}, {192, 641}, {1080, 641}})
            QTest::mouseClick(&hips, Qt::LeftButton, {}, at(point));
        // The lines across the femurs go to the borders of their shafts, the lower ones first.
        for (const auto& [from, to] : std::initializer_list<std::pair<POINT, POINT>>{{{112, 716}, {128, 990}},
                                                                                     {{272, 716}, {228, 990}},
                                                                                     {{92, 591}, {122, 850}},
                                                                                     {{292, 591}, {225, 850}},
                                                                                     {{1000, 716}, {1014, 990}},
                                                                                     {{1160, 716}, {1115, 990}},
                                                                                     {{980, 591}, {1018, 850}},
                                                                                     {{1180, 591}, {1121, 850}}}) {
            QTest::mousePress(&hips, Qt::LeftButton, {}, at(from));
            QTest::mouseMove(&hips, at(to));
            QTest::mouseRelease(&hips, Qt::LeftButton, {}, at(to));
        }
        ASSERT_TRUE(hips.GetTotalHipMeasurement());
        EXPECT_NEAR(hips.GetTotalHipMeasurement()->GetRightOffset().value_or(0), 45, 1);
        test::SavePicture(hips, "help-hip");
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}
