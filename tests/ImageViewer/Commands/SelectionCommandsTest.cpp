#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QAbstractButton>
#include <QTest>

#include <gmock/gmock.h>

TEST(SelectionCommands, ClicksMarkFramesAsInAnyList) {
    ViewingStation station;
    auto slices = samples::CtThorax({.matrix = 64, .images = 6});
    slices.erase(slices.begin()); // the localizer
    station.Show(slices);
    DMFrameView& view = station.GetView();
    const DMFrameSelection& selection = station.document.GetFrameSelection();
    const QPoint middle = view.rect().center();
    const auto click = [&](int step, Qt::KeyboardModifiers modifiers = {}) {
        view.StepBy(step);
        QTest::mouseClick(&view, Qt::LeftButton, modifiers, middle);
        return selection.GetCount();
    };
    EXPECT_EQ(click(0), 1);
    EXPECT_EQ(click(3, Qt::ShiftModifier), 4);
    EXPECT_EQ(click(0, Qt::ControlModifier), 3);
    EXPECT_EQ(click(-3), 1);

    QTest::mousePress(&view, Qt::LeftButton, {}, middle);
    QTest::mouseMove(&view, middle + QPoint(40, 0));
    QTest::mouseRelease(&view, Qt::LeftButton, Qt::ControlModifier, middle + QPoint(40, 0));
    EXPECT_EQ(selection.GetCount(), 1) << "that was for the window";

    EXPECT_TRUE(view.OnCmdMsg(command::SelectAll, 0, {}));
    EXPECT_TRUE(selection.AreAllSelected(view.GetFrameList()));
    EXPECT_TRUE(view.OnCmdMsg(command::ClearSelection, 0, {}));
    EXPECT_EQ(selection.GetCount(), 0);
}

TEST(SelectionCommands, ACommentIsNotLostWhenTheArchiveRefusesIt) {
    test::PracticeArchive archive({.orders = {"fault store status 0xA700 times 1"}});
    ViewingStation station;
    const DMImage& image = *station.Show(CtSlices(1)).front();
    DMArchiveLocation location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive,
                               "", true, 0);
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);

    std::vector<std::string> failures;
    const auto reporter = platform::SetExceptionReporter([&](const std::exception& exception) {
        failures.emplace_back(exception.what());
        return std::string();
    });
    const test::ScriptedDialogs dialogs({[&](platform::Dialog& dialog) {
        const auto press = [&] { dialog.Control<QAbstractButton>(platform::IDOK)->click(); };
        press();
        EXPECT_EQ(test::GetFieldNote(dialog), "Please enter a comment.");
        platform::SetControlText(*dialog.Control(6200), "Look here");
        press();
        EXPECT_EQ(platform::GetControlText(*dialog.Control(6200)), "Look here");
        press();
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::AddComment, 0, {}));

    platform::SetExceptionReporter(reporter);

    EXPECT_THAT(failures, testing::SizeIs(1)) << "which are shown";
    const auto requests = archive.Seen("request");
    ASSERT_THAT(requests, testing::SizeIs(2));
    EXPECT_EQ(requests[0]["instance"], requests[1]["instance"]) << "or the archive might have it twice";
    const DMDicomTreeElement& study = *image.GetAncestor(level::Study);
    const auto& comment = dynamic_cast<DMImage&>(*study.GetChildren().back()->GetChildren().front());
    EXPECT_TRUE(comment.IsKeyObject() && comment.IsLoaded() && comment.IsSelected());
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
}

TEST(SelectionCommands, ThePriorStudyIsNotMarkedAsDiagnosedByMistake) {
    test::PracticeArchive archive;
    ViewingStation station;
    station.Show(Join(CtSlices(1), CtSlices(1, 2, "20230311")), 1, 2);
    DMArchiveLocation location("Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive,
                               "", true, 0);
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);

    test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView(1).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("2023")));
    EXPECT_TRUE(station.GetView(0).OnCmdMsg(command::MarkDiagnosed, 0, {}));
    const auto requests = archive.WaitForSeen("request");
    ASSERT_THAT(requests, testing::SizeIs(1));
    const auto& newest = *station.GetView(0).GetCurrentImage()->GetAncestor(level::Study);
    EXPECT_EQ(requests[0]["instance"], newest.GetAttributeValue(tag::StudyInstanceUID));
    station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
}

TEST(SelectionCommands, AStudyWithUnseenMammogramsIsNotMarkedAsDiagnosedByMistake) {
    ViewingStation station;
    const auto take = [](int count, int examination, const char* date) {
        auto images = samples::Mammography({.number = examination, .date = date, .matrix = 64});
        images.resize(static_cast<std::size_t>(count));
        return images;
    };
    station.Show(Join(take(3, 1, "20240311"), take(1, 2, "20230311")), 1, 2);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    const test::ScriptedMessageBoxes questions{platform::IDNO};
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MarkDiagnosed, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::ElementsAre(testing::HasSubstr("not been shown yet: 1\n")));
}
