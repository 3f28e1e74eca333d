#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "Reporting/DMKODataset.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "Support/Desktop.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "WorklistViewer/Lists/DMCommentsListView.h"
#include "WorklistViewer/Lists/DMSoftHistoryListView.h"
#include "WorklistViewer/Lists/DMSoftStudyListView.h"
#include "samples/SampleStudies.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTest>
#include <dcmtk/dcmdata/dcdatset.h>

#include <csignal>
#include <filesystem>
#include <gmock/gmock.h>

using namespace testing;

// The work list's window, as the user has it while he plans the day.

namespace {

using WorkListTest = ProgramTest;

// What the user sees of a list: its place, its columns from left to right, and the heading that it is sorted by.
struct ListLook {
    int area;
    QRect place;
    std::vector<int> columns;
    int sortColumn;
    bool operator==(const ListLook&) const = default;
};

std::vector<ListLook> GetLook(const DMLumedraFrameWnd& window) {
    std::vector<ListLook> look;
    for (auto* const view : window.centralWidget()->findChildren<DMDicomAttributesListView*>()) {
        const CReportCtrl& list = view->GetReportCtrl();
        look.push_back({view->GetAreaCode(), QRect(view->mapTo(&window, QPoint()), view->size()),
                        list.GetColumns().GetShown(), list.GetSortColumn()});
    }
    return look;
}

// Two studies of John Doe, the newer one first, and one of Jane Roe.
const std::filesystem::path& PriorStudyFolder() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "prior-study";
        std::filesystem::create_directory(made);
        samples::Examination examination{.patient = {.id = "DOE", .name = "Doe^John"}, .matrix = 16, .images = 1};
        samples::Save(*samples::CtThorax(examination).front()(), made / "new");
        examination.number = 2;
        examination.date = "20200102";
        samples::Save(*samples::CtThorax(examination).front()(), made / "prior");
        examination = {.patient = {.id = "ROE", .name = "Roe^Jane"}, .matrix = 16, .images = 1};
        samples::Save(*samples::CtThorax(examination).front()(), made / "other");
        return made;
    }();
    return folder;
}

} // namespace

TEST_F(WorkListTest, EachLayoutComesBackAsItWas) {
    const auto run = [this](const std::function<void(DMLumedraFrameWnd&)>& steps) {
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
            QApplication::processEvents(); // the window takes its place
            steps(window);
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
    };
    for (const auto& [layout, lists] : {std::pair(command::PatientStudyLayout, 2),
                                        {command::StudyHistoryLayout, 2},
                                        {command::PatientStudySeriesImageLayout, 4},
                                        {command::PatientStudySeriesLayout, 3}}) {
        EXPECT_THAT(platform::LoadToolBarButtons(7005).commands, Contains(layout))
            << "the user can have a button for it";
        std::vector<ListLook> look;
        run([&](DMLumedraFrameWnd& window) {
            window.GetActions().Execute(layout);
            QApplication::processEvents();
            look = GetLook(window);
            ASSERT_THAT(look, SizeIs(lists));

            auto* const first = window.centralWidget()->findChild<DMDicomAttributesListView*>();
            const QPoint bar = layout == command::PatientStudySeriesLayout ? QPoint(first->width() + 3, 50)
                                                                           : QPoint(50, first->height() + 3);
            QTest::mousePress(window.centralWidget(), Qt::LeftButton, {}, bar);
            QTest::mouseMove(window.centralWidget(), bar - QPoint(70, 70));
            QTest::mouseRelease(window.centralWidget(), Qt::LeftButton, {}, bar - QPoint(70, 70));
            CReportCtrl& list = first->GetReportCtrl();
            list.DeactivateColumn(list.GetColumnAtPosition(2));
            QTest::mouseClick(&list.GetHeaderCtrl(), Qt::LeftButton, {}, {list.GetColumns().GetLeft(1) + 20, 10});
            QApplication::processEvents();
            const auto before = std::exchange(look, GetLook(window));
            EXPECT_NE(look.front().place, before.front().place);
        });
        run([&](DMLumedraFrameWnd& window) {
            EXPECT_TRUE(GetCommandState(window, layout).checked.value_or(false)) << layout;
            EXPECT_EQ(GetLook(window), look) << layout;
        });
    }
}

TEST_F(WorkListTest, AStudyIsSeenWithTheHistoryOfItsPatient) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        window.GetActions().Execute(command::StudyHistoryLayout); // while the archive is asked
        auto& studies = window.centralWidget()->findChild<DMSoftStudyListView*>()->GetReportCtrl();
        auto& history = window.centralWidget()->findChild<DMSoftHistoryListView*>()->GetReportCtrl();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return history.GetRowCount() == 2; }))
            << "of the first study, by itself";
        test::SavePicture(window, "study-history");
        EXPECT_EQ(studies.GetRowCount(), 3);
        EXPECT_THAT(studies.CollectSelected(), ElementsAre(studies.GetItemAtRow(0)));
        ClickRow(studies, "Roe, Jane");
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return history.GetRowCount() == 1 && app.GetDocument().GetQueries().IsIdle(); }));
        EXPECT_THAT(app.GetDocument().GetCurrentWorkList().GetSelectedStudies(), SizeIs(1));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, AMarkedStudyOrSeriesIsWholeWhereNoListShowsWhatWasChosenOfIt) {
    const test::PracticeArchive archive({.objects = {samples::Save({samples::CtThorax({.matrix = 16, .images = 5})},
                                                                   test::SandboxFolder() / "whole")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsSelectionKnown(); }));
        window.GetActions().Execute(command::PatientStudySeriesImageLayout);
        const auto countSelected = [&] { return app.GetDocument().GetWorkList().GetSelectedImages().size(); };
        EXPECT_EQ(countSelected(), 6);
        ClickRow(GetList(window, level::Image), 3);
        EXPECT_EQ(countSelected(), 1);
        window.GetActions().Execute(command::PatientStudySeriesLayout);
        EXPECT_EQ(countSelected(), 5) << "its series";
        window.GetActions().Execute(command::PatientStudyLayout);
        EXPECT_EQ(countSelected(), 6);
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, RefreshKeepsTheChosenStudyUntilANewOneComes) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        auto& queries = app.GetDocument().GetQueries();
        const auto getSelected = [&] {
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return queries.IsIdle(); }));
            std::vector<std::string> dates;
            for (const auto* const study : app.GetDocument().GetWorkList().GetSelectedStudies())
                dates.push_back(study->GetAttributeValue(tag::StudyDate).value_or(""));
            return dates;
        };
        ClickProfile(window, 1);
        EXPECT_THAT(getSelected(), ElementsAre("2024-03-11")) << "the newest one, by itself";
        ClickRow(GetList(window, level::Study), "02-01-2020");
        EXPECT_THAT(getSelected(), ElementsAre("2020-01-02"));
        for (int times : {1, 2}) { // the second time before the archive has answered
            for (; times > 0; --times)
                window.GetActions().Execute(command::Refresh);
            EXPECT_THAT(getSelected(), ElementsAre("2020-01-02"));
        }

        const samples::Examination today{
            .patient = {.id = "DOE", .name = "Doe^John"}, .number = 3, .date = "20240401", .matrix = 16, .images = 1};
        samples::Save(*samples::CtThorax(today).front()(), test::SandboxFolder() / "today");
        test::ServerProcess scanner({"storescu", "-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port()),
                                     (test::SandboxFolder() / "today").string()});
        EXPECT_EQ(scanner.WaitForEnd(), 0);
        window.GetActions().Execute(command::Refresh);
        EXPECT_THAT(getSelected(), ElementsAre("2024-04-01"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, RefreshKeepsThePatientOfWhomTheArchiveHasNotTold) {
    test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        DMLumedraDoc& document = app.GetDocument();
        const auto isSelected = [&](const char* name) {
            return test::ProcessEventsUntil(
                [&] { return document.GetQueries().IsIdle() && window.windowTitle().contains(name); });
        };
        ClickProfile(window, 1);
        EXPECT_TRUE(isSelected("Doe, John"));
        archive.Order("fault find delay 500 times 1");
        ClickRow(GetList(window), "Roe, Jane");
        window.GetActions().Execute(command::Refresh);
        EXPECT_TRUE(isSelected("Roe, Jane"));

        archive.Order("fault find abort 0");
        ClickRow(GetList(window), "Doe, John");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        archive.Order("clear");
        window.GetActions().Execute(command::Refresh);
        EXPECT_TRUE(isSelected("Doe, John"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, AnOrderMeansTheMarkedRowAlsoWhileTheArrowKeyIsHeld) {
    test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        archive.Order("fault find delay 100");
        ClickRow(list, "Roe, Jane");
        list.setFocus();
        EXPECT_FALSE(app.GetDocument().GetQueries().IsIdle());
        QTest::keyPress(&list, Qt::Key_Up);
        EXPECT_TRUE(app.GetDocument().GetQueries().IsIdle()) << "what the archive still answers belongs to another row";
        archive.Order("clear");
        QTest::keyRelease(&list, Qt::Key_Up);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Doe, John"); }));

        QTest::keyPress(&list, Qt::Key_Down);
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        EXPECT_TRUE(app.GetViewerManager().GetFirstVisibleImageViewer()->windowTitle().contains("Roe, Jane"));
        QTest::keyRelease(&list, Qt::Key_Down);
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, TheReturnKeyShowsTheOtherStudiesWhenOneWasTakenOutOfTheSelection) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsSelectionKnown(); }));
        window.GetActions().Execute(command::PatientStudyLayout);
        auto& studies = GetList(window, level::Study);
        const auto waitForSelected = [&](std::size_t count) {
            return test::ProcessEventsUntil([&] {
                return app.GetDocument().GetQueries().IsIdle() &&
                       app.GetDocument().GetWorkList().GetSelectedStudies().size() == count;
            });
        };
        ClickRow(studies, 0);
        EXPECT_TRUE(waitForSelected(1));
        ClickRow(studies, 1, Qt::ControlModifier);
        EXPECT_TRUE(waitForSelected(2));
        ClickRow(studies, 1, Qt::ControlModifier);
        EXPECT_TRUE(waitForSelected(1));
        QTest::keyClick(&studies, Qt::Key_Return);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, ImagesWaitForTheUserWhoChoosesAPatient) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        app.GetDocument().GetPACSProfileManager().GetSelectedProfile()->SetShowWorkListViewer(false);
        for (const char* name : {"Roe, Jane", "Doe, John"}) {
            ClickRow(GetList(window), name);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains(name); }));
            EXPECT_FALSE(app.GetViewerManager().HasVisibleImageViewer()) << name;
        }
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, WhatWasDeletedLeavesTheList) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDNO, platform::IDYES};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        ClickRow(list, "Roe, Jane");
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return window.windowTitle().contains("Roe") && app.GetDocument().GetQueries().IsIdle(); }));
        window.GetActions().Execute(command::DeleteFromArchive);
        EXPECT_THAT(app.GetDocument().GetOperations().GetRunning(), IsEmpty()) << "the user is not sure";
        window.GetActions().Execute(command::DeleteFromArchive);
        EXPECT_FALSE(GetCommandState(window, command::ViewImages).enabled);
        EXPECT_TRUE(
            test::ProcessEventsUntil([&] { return GetFirstColumn(list) == std::vector<std::string>{"Doe, John"}; }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, WhoSharesAPatientIDKeepsHisPlaceInTheList) {
    std::vector<samples::Images> images;
    for (const auto& [id, name] : {std::pair("DOE", "Doe^John"), {"ROE", "Roe^Jane"}, {"DOE", "Zoe^Zara"}}) {
        const int number = static_cast<int>(images.size()) + 1;
        images.push_back({samples::CrThorax(
            {.patient = {.id = id, .name = name, .birthDate = ""}, .number = number, .matrix = 16})[0]});
    }
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "shared-id")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return GetList(window).GetRowCount() == 3 && app.GetDocument().GetQueries().IsIdle(); }));
        app.GetDocument().UpdateAllViews(nullptr); // rows that are there already keep their places
        EXPECT_THAT(GetFirstColumn(GetList(window)), ElementsAre("Doe, John", "Roe, Jane", "Zoe, Zara"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

// Else "Next patient" could pass over one of them when the list has been loaded anew.
TEST_F(WorkListTest, PeopleOfOneNameStandInTheOrderOfTheirIDs) {
    std::vector<samples::Images> images;
    for (const char* const id : {"22", "33", "11"}) {
        const int number = static_cast<int>(images.size()) + 1;
        images.push_back(
            {samples::CrThorax({.patient = {.id = id, .name = "Doe^John"}, .number = number, .matrix = 16})[0]});
    }
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "namesakes")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return GetList(window).GetRowCount() == 3 && app.GetDocument().GetQueries().IsIdle(); }));
        std::vector<std::string> ids;
        for (const auto* const patient : app.GetDocument().GetWorkList().GetSortedPatients())
            ids.push_back(patient->GetAttributeValue(tag::PatientID).value_or(""));
        EXPECT_THAT(ids, ElementsAre("11", "22", "33"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, ACommentOnAnImageIsReadBelowItsStudy) {
    constexpr int textEdit = 6200, authorEdit = 6230;
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const auto write = [](platform::Dialog& dialog) {
        dialog.Control<QPlainTextEdit>(textEdit)->setPlainText("Patient moved");
        dialog.Control<QLineEdit>(authorEdit)->setText("Poe^Pia");
        Press(platform::IDOK)(dialog);
    };
    const test::ScriptedDialogs user({Press(platform::IDOK), write});
    const test::ScriptedMessageBoxes answers{platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        const auto select = [&](const char* name) {
            ClickRow(GetList(window), name);
            EXPECT_TRUE(
                test::ProcessEventsUntil([&] { return app.GetDocument().GetCurrentWorkList().HasSelectedImages(); }));
        };
        window.GetActions().Execute(command::ToggleCommentsBar);
        auto& comments = window.findChild<DMCommentsListView*>()->GetReportCtrl();
        const auto isRead = [&] {
            std::vector<std::string> cells;
            for (const int column : comments.GetColumns().GetShown())
                if (comments.GetRowCount() == 1)
                    cells.push_back(comments.GetCellText(0, column).value_or(""));
            return Matches(IsSupersetOf({"Doe, John", "Poe, Pia", "Patient moved"}))(cells);
        };
        select("Doe, John");
        window.GetActions().Execute(command::AddComment);
        EXPECT_TRUE(test::ProcessEventsUntil(isRead));
        window.GetActions().Execute(command::Refresh); // from now on only the archive knows it
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        select("Roe, Jane");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return comments.GetRowCount() == 0; }));
        select("Doe, John");
        EXPECT_TRUE(test::ProcessEventsUntil(isRead));
        QTest::mouseDClick(comments.viewport(), Qt::LeftButton, {}, {20, 10});
        EXPECT_THAT(answers.Texts(),
                    ElementsAre(AllOf(HasSubstr("Author    : Poe, Pia\nWritten   : "),
                                      HasSubstr("\nSeries    : 1 Localizer, image 1\nComments: \n\nPatient moved"))));
        EXPECT_FALSE(app.GetDocument().AreImagesShown());
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, CommentsFollowEachOtherAsTheyWereWritten) {
    const auto makeImage = samples::CrThorax({.patient = {.id = "DOE", .name = "Doe^John"}, .matrix = 16})[0];
    samples::Images images{makeImage};
    for (const auto& [time, text] : {std::pair("120000", "No, right"), {"130000", "Biopsy done"}, {"110000", "Left"}})
        images.push_back([=] {
            const auto image = CreateTreeElement(std::make_unique<DMDataset>(makeImage()));
            DMKODataset comment(*image);
            comment.SetDocumentContent(text, "", -1);
            comment.Create();
            comment.SetValue(tag::ContentTime, time);
            return std::make_unique<DcmDataset>(*comment.GetDcmDataset());
        });
    const test::PracticeArchive archive({.objects = {samples::Save({images}, test::SandboxFolder() / "comments")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        window.GetActions().Execute(command::ToggleCommentsBar);
        ClickProfile(window, 1);
        const CReportCtrl& comments = window.findChild<DMCommentsListView*>()->GetReportCtrl();
        const int text = comments.GetColumns().GetShown().back();
        const auto read = [&] {
            std::vector<std::string> texts;
            for (int row = 0; row < comments.GetRowCount(); ++row)
                texts.push_back(comments.GetCellText(comments.GetItemAtRow(row), text).value_or(""));
            return texts;
        };
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return Matches(ElementsAre("Left", "No, right", "Biopsy done"))(read());
        })) << PrintToString(read());
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, ACommentThatIsBeingWrittenWhenTheProgramIsEndedIsReadAtTheNextStart) {
    constexpr int textEdit = 6200;
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const auto writeUntil = [&](const std::string& text, const std::function<void(DMLumedraApp&)>& end) {
        DMLumedraApp* program = nullptr;
        const test::ScriptedDialogs user({Press(platform::IDOK), [&](platform::Dialog& dialog) {
                                              dialog.setProperty("isProgramEnding", true);
                                              platform::SetControlText(*dialog.Control(textEdit), text);
                                              end(*program);
                                          }});
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
            program = &app;
            UseArchive(app, archive);
            ClickProfile(window, 1);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
            ClickRow(GetList(window), "Doe, John");
            EXPECT_TRUE(
                test::ProcessEventsUntil([&] { return app.GetDocument().GetCurrentWorkList().HasSelectedImages(); }));
            window.GetActions().Execute(command::AddComment);
        });
    };
    writeUntil("A nodule", [](DMLumedraApp& app) { app.OnCmdMsg(command::ExitWithoutQuestion); });
    const test::ScriptedMessageBoxes answers{platform::IDOK, platform::IDOK};
    writeUntil("A cyst", [](DMLumedraApp&) { std::raise(SIGTERM); });
    writeUntil("", [](DMLumedraApp& app) { app.OnCmdMsg(command::ExitWithoutQuestion); });
    writeUntil("", [](DMLumedraApp& app) { app.OnCmdMsg(command::ExitWithoutQuestion); });
    EXPECT_THAT(answers.Texts(), ElementsAre(AllOf(HasSubstr("Doe, John (DOE)"), HasSubstr("A nodule")),
                                             AllOf(HasSubstr("A cyst"), Not(HasSubstr("A nodule")))));
}

TEST_F(WorkListTest, NobodyStaysSelectedWhoseStudyHasNotComeBeforeTheNextChoice) {
    test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        const DMWorkList& workList = app.GetDocument().GetWorkList();
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.HasSelectedImages(); }));
        window.GetActions().Execute(command::StudyHistoryLayout);
        auto& studies = window.centralWidget()->findChild<DMSoftStudyListView*>()->GetReportCtrl();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return studies.GetRowCount() == 3; }));
        ClickRow(studies, "Roe, Jane");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.HasSelectedImages(); }));

        archive.Order("fault find silence times 1");
        ClickRow(studies, 1); // the earlier study of John Doe, which is not known yet
        archive.WaitForSeen("request", 2);
        ClickRow(studies, "Roe, Jane");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.HasSelectedImages(); }));
        EXPECT_THAT(workList.GetSelectedChildren(), SizeIs(1));
        EXPECT_THAT(window.windowTitle().toStdString(), HasSubstr("Roe, Jane"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(WorkListTest, RefreshAsksAnewWhatACustomQueryIsToFind) {
    std::string caption;
    const test::ScriptedDialogs user({Press(platform::IDOK), [&](platform::Dialog& dialog) {
                                          caption = dialog.windowTitle().toStdString();
                                          QTest::keyClick(&dialog, Qt::Key_Escape);
                                      }});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        DMPACSProfileManager& profiles = app.GetDocument().GetPACSProfileManager();
        profiles.SelectProfile(profiles.GetProfileByName("Query Criteria"));
        window.GetActions().Execute(command::Refresh);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !caption.empty(); }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    EXPECT_EQ(caption, "Custom Query - Query Criteria");
}

TEST_F(WorkListTest, ImagesThatAreWantedInTheMomentOfTheAnswerComeUnderTheRightName) {
    const test::PracticeArchive archive({.objects = {PriorStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Doe, John"); }));
        ClickRow(GetList(window), "Roe, Jane");
        platform::WaitUntil([&] { return app.GetDocument().GetOperations().GetRunning().empty(); });
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        EXPECT_THAT(app.GetViewerManager().GetFirstVisibleImageViewer()->windowTitle().toStdString(),
                    HasSubstr("Roe, Jane"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}
