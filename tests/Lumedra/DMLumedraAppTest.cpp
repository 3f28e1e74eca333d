#include "Lumedra/DMLumedraApp.h"

#include "ImageViewer/Views/DMFrameView.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraGUI/Dialogs/Reports/DMMammoTechReportDialog.h"
#include "LumedraGUI/Frames/DMLumedraFrameWndSetting.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/System/Process.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/Monitors.h"
#include "Reporting/DMSRDataset.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Desktop.h"
#include "Support/FullDisk.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/ServerProcess.h"
#include "Support/StoredForm.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QDockWidget>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>
#include <QTextBrowser>
#include <dcmtk/dcmdata/dcdatset.h>
#include <dcmtk/dcmdata/dcdeftag.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <thread>

using namespace testing;

namespace {

// Those that Qt keeps for drawing do not count.
int CountThreads() {
    int count = 0;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(thread.path() / "comm"), name);
        count += name != "Thread (pooled)";
    }
    return count;
}

// One study each of two patients.
const std::filesystem::path& StudyFolder() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "studies";
        std::filesystem::create_directory(made);
        for (const char* name : {"Doe^John", "Roe^Jane"}) {
            samples::Examination examination{.patient = {.id = name, .name = name}, .matrix = 16, .images = 1};
            samples::Save(*samples::CtThorax(examination).front()(), made / name);
        }
        return made;
    }();
    return folder;
}

// Of two other patients: five slices with a localizer, and a radiograph.
const std::filesystem::path& LargerStudyFolder() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "larger-study";
        std::filesystem::create_directory(made);
        int number = 0;
        const samples::Examination examination{
            .patient = {.id = "ABLE", .name = "Able^Anna"}, .matrix = 16, .images = 5};
        for (const auto& makeImage : samples::CtThorax(examination))
            samples::Save(*makeImage(), made / std::to_string(++number));
        samples::Save(*samples::CrThorax({.patient = {.id = "BEST", .name = "Best^Bert"}, .matrix = 16}).front()(),
                      made / "radiograph");
        return made;
    }();
    return folder;
}

// A radiograph with a report and with that of a technician
const std::filesystem::path& ReportedStudyFolder() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "reported-study";
        std::filesystem::create_directory(made);
        const auto image = CreateTreeElement(std::make_unique<DMDataset>(samples::CrThorax({.matrix = 16}).front()()));
        image->GetDataset()->SaveToFile(made / "image");
        const auto prior = CreateTreeElement(
            std::make_unique<DMDataset>(samples::CrThorax({.number = 2, .date = "20120311", .matrix = 16}).front()()));
        prior->GetDataset()->SaveToFile(made / "prior-image");
        DMSRDataset priorReport(*prior);
        priorReport.SetDocumentContent({"Fracture."});
        priorReport.Create("Report");
        priorReport.SaveToFile(made / "prior-report");
        DMSRDataset report(*image);
        report.SetDocumentContent({"No findings."});
        report.Create("Report");
        report.SaveToFile(made / "report");
        DMSRDataset technicianReport(*image);
        technicianReport.SetDocumentContent({"NIPPLE\nSecretion RIGHT\n"});
        technicianReport.Create("Mammo technician's report");
        technicianReport.SaveToFile(made / "technician-report");
        return made;
    }();
    return folder;
}

// The first window of this kind that the user sees, or null
template <class Window>
Window* FindWindow() {
    for (QWidget* const widget : QApplication::topLevelWidgets())
        if (auto* const window = dynamic_cast<Window*>(widget); window && window->isVisible())
            return window;
    return nullptr;
}

// What the viewports of all monitors tell beside their images
std::string GetViewportTexts() {
    std::string texts;
    for (const auto* const widget : QApplication::allWidgets())
        if (const auto* const viewport = dynamic_cast<const DMFrameView*>(widget);
            viewport && viewport->isVisible() && viewport->GetCurrentImage())
            for (const auto& text : viewport->GetState().GetOverlay(OverlayType::Dicom)->GetAnnotationList())
                texts += dynamic_cast<const DMFixedTextAnnotation&>(*text).GetText() + "\n";
    return texts;
}

// What each viewport shows, null where it is empty.
std::vector<const DMImage*> GetShownImages(DMLumedraApp& app) {
    std::vector<const DMImage*> images;
    for (const auto* const view : app.GetViewerManager().GetFirstVisibleImageViewer()->findChildren<platform::View*>())
        if (const auto* const frameView = dynamic_cast<const DMFrameView*>(view))
            images.push_back(frameView->GetCurrentImage());
    return images;
}

QRect GetStoredPlace() {
    platform::WindowPlacement placement;
    DMLumedraFrameWndSetting("Main worklist viewer", placement).Load();
    return platform::ToQRect(placement.normalPosition);
}

using DMLumedraAppTest = ProgramTest;

} // namespace

TEST(DMLumedraApp, SaysWithoutADisplayThatItNeedsOne) {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Lumedra";
    std::string output;
    EXPECT_EQ(
        platform::RunProcess("env", {"-u", "DISPLAY", "-u", "QT_QPA_PLATFORM", program.string()}, {.output = &output}),
        1);
    EXPECT_EQ(output, "Lumedra needs a display for its windows, and there is none that it may use.\n");
}

TEST(DMLumedraApp, TellsHowItIsStartedAndEnds) {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Lumedra";
    std::string output;
    EXPECT_EQ(platform::RunProcess(program, {"--help"}, {.output = &output}), 0);
    EXPECT_THAT(output, HasSubstr("lumedra LOCKED"));
}

TEST_F(DMLumedraAppTest, EndsAtOnceWhenTheDisclaimerIsNotAccepted) {
    const test::ScriptedDialogs user({Press(platform::IDCANCEL)});
    EXPECT_EQ(Run([](auto&, auto&) {}), -1);
}

TEST_F(DMLumedraAppTest, AsksBeforeItEndsAndLeavesNothingBehind) {
    const test::PracticeArchive archive;
    int threads = 0;
    for (int start = 0; start < 2; ++start) {
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        const test::ScriptedMessageBoxes answers{platform::IDOK, platform::IDCANCEL, platform::IDOK};
        EXPECT_EQ(Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
                      UseArchive(app, archive);
                      ClickProfile(window, 0);
                      EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 1; }))
                          << "no studies";

                      window.close();
                      EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 2; }));
                      EXPECT_TRUE(window.isVisible()) << "the user has cancelled";
                      window.close();
                  }),
                  0);
        EXPECT_THAT(answers.Texts(), SizeIs(3));
        EXPECT_THAT(QApplication::topLevelWidgets(), Each(Property(&QWidget::isVisible, false)));
        if (start == 0)
            threads = CountThreads();
    }
    EXPECT_EQ(CountThreads(), threads);
}

TEST_F(DMLumedraAppTest, ListsTheStudiesOfAProfile) {
    const test::PracticeArchive archive({.objects = {StudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        EXPECT_THAT(GetFirstColumn(list), ElementsAre("Doe, John", "Roe, Jane"));
        ClickRow(list, "Doe, John");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Doe, John"); }));
        test::SavePicture(window, "work-list");

        list.setFocus();
        QTest::keyClick(&list, Qt::Key_Down);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Roe, Jane"); }));
        EXPECT_THAT(app.GetDocument().GetCurrentWorkList().GetSelectedStudies(), SizeIs(1));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, AViewerOnADiscListsItsStudiesAtOnce) {
    const auto disc = samples::Save({samples::CrThorax({.patient = {.name = "Berg^Bo"}, .matrix = 16})},
                                    test::SandboxFolder() / "viewer-disc");
    ASSERT_EQ(test::ServerProcess({"dcmmkdir", "+r", "1"}, disc).WaitForEnd(), 0);
    std::filesystem::rename(disc / "DICOMDIR", disc / "dicomdir"); // as some systems show it
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(disc);
    test::ClearSettings();
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 1; }));
        EXPECT_THAT(GetFirstColumn(GetList(window)), ElementsAre("Berg, Bo"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    test::ClearSettings();
    std::filesystem::current_path(folder);
}

TEST_F(DMLumedraAppTest, StartsAlsoWhenTheProfilesHaveOtherNames) {
    const test::ScriptedDialogs user({Press(platform::IDOK), Press(platform::IDOK)});
    for (int start = 0; start < 2; ++start)
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd&) {
            const auto& profiles = app.GetDocument().GetPACSProfileManager().GetProfiles();
            for (int index = 0; index < profiles.GetCount(); ++index)
                profiles[index]->SetName("House " + std::to_string(index));
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
}

TEST_F(DMLumedraAppTest, StudiesOfOnePatientAreSelectedTogether) {
    const auto folder = test::SandboxFolder() / "prior-study";
    std::filesystem::create_directory(folder);
    samples::Examination examination{.patient = {.id = "DOE", .name = "Doe^John"}, .matrix = 16, .images = 1};
    samples::Save(*samples::CtThorax(examination).front()(), folder / "new");
    examination.number = 2;
    examination.date = "20200102";
    samples::Save(*samples::CtThorax(examination).front()(), folder / "prior");
    const test::PracticeArchive archive({.objects = {folder, StudyFolder() / "Roe^Jane"}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        ClickRow(GetList(window), "Doe, John");
        auto& studies = GetList(window, level::Study);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return studies.GetRowCount() == 2; }));
        ClickRow(studies, "02-01-2020");
        const auto areSelected = [&](std::size_t count) {
            return test::ProcessEventsUntil([&] {
                return studies.CollectSelected().size() == count &&
                       app.GetDocument().GetCurrentWorkList().GetSelectedStudies().size() == count;
            });
        };
        EXPECT_TRUE(areSelected(1));
        studies.setFocus();
        QTest::keyClick(&studies, Qt::Key_Down, Qt::ShiftModifier);
        EXPECT_TRUE(areSelected(2));
        ClickRow(GetList(window), "Roe, Jane");
        EXPECT_TRUE(areSelected(1)) << "another patient";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, TheListTellsHowItsSearchWentAndMarksWhatIsSelected) {
    test::PracticeArchive archive({.objects = {StudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDOK, platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        auto& list = GetList(window);
        const auto tells = [&](const std::string& text) {
            return test::ProcessEventsUntil(
                [&] { return list.GetRowCount() == 0 && list.GetReportOptions().emptyText == text; });
        };
        EXPECT_TRUE(tells("There are no items to show in this view."));
        archive.Order("fault find silence");
        for (const unsigned cancel : {command::CancelLoading, command::CloseImages}) {
            ClickProfile(window, 1);
            EXPECT_TRUE(tells("Searching..."));
            window.OnCmdMsg(cancel, 0, {});
            EXPECT_TRUE(tells("The search was cancelled."));
        }
        archive.Order("clear");
        archive.Order("fault find status 0xA700");
        ClickProfile(window, 1);
        EXPECT_TRUE(tells("The archive did not answer."));

        archive.Order("clear");
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        archive.Order("fault find status 0xA700");
        ClickRow(list, window.windowTitle().contains("Doe") ? "Roe, Jane" : "Doe, John");
        EXPECT_THAT(list.CollectSelected(), SizeIs(1)) << "the archive is still asked for this one";
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 2; }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.CollectSelected().empty(); }));
        EXPECT_FALSE(app.GetDocument().GetCurrentWorkList().HasSelectedPatient());
        EXPECT_EQ(GetList(window, level::Study).GetReportOptions().emptyText, "The archive did not answer.");
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, ShowsTheImagesOfTheSelectedStudy) {
    const test::PracticeArchive archive({.objects = {StudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        ClickRow(list, "Doe, John");
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        DMImageViewerFrameWnd* const viewer = app.GetViewerManager().GetFirstVisibleImageViewer();
        EXPECT_THAT(viewer->windowTitle().toStdString(), HasSubstr("Doe, John"));
        EXPECT_THAT(GetShownImages(app), Contains(NotNull()));
        test::SavePicture(*viewer, "image-viewer");

        list.setFocus();
        QTest::keyClick(&list, Qt::Key_Down);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return viewer->windowTitle().contains("Roe, Jane"); }));
        EXPECT_THAT(GetShownImages(app), IsEmpty()) << "below the name of another patient";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

// Such as of computed mammograms that do not tell their views
TEST_F(DMLumedraAppTest, ImagesWithoutAPlaceInTheChosenProtocolOpenInAGrid) {
    for (const bool isOneDamaged : {false, true}) {
        const auto folder = test::SandboxFolder() / (isOneDamaged ? "untold-views-and-damage" : "untold-views");
        std::filesystem::create_directory(folder);
        for (int number = 0; const auto& makeImage : samples::Mammography({.matrix = 32})) {
            const auto image = makeImage();
            image->putAndInsertString(DCM_Modality, "CR");
            for (const auto& tag : {DCM_ViewPosition, DCM_ViewCodeSequence, DCM_ImageLaterality, DCM_ProtocolName})
                image->findAndDeleteElement(tag);
            if (++number == 4 && isOneDamaged)
                image->findAndDeleteElement(DCM_PixelData);
            samples::Save(*image, folder / std::to_string(number));
        }
        const test::PracticeArchive archive({.objects = {folder}});
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        const test::ScriptedMessageBoxes reports =
            isOneDamaged ? test::ScriptedMessageBoxes{platform::IDOK, platform::IDOK} : test::ScriptedMessageBoxes{};
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
            UseArchive(app, archive);
            ClickProfile(window, 1);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 1; }));
            DMLumedraDoc& document = app.GetDocument();
            document.GetHangingProtocolManager().SelectHangingProtocol("MAMMO 2X2 (CR) (S)");
            window.GetActions().Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.AreImagesShown(); }));
            EXPECT_THAT(GetShownImages(app), AllOf(SizeIs(2), Each(NotNull()))) << "on one of two monitors";
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
    }
}

TEST_F(DMLumedraAppTest, TheReportsOfAStudyOpenWithItsImages) {
    const test::PracticeArchive archive({.objects = {ReportedStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 1; }));
        const auto isReportShown = [&] { return app.OnCmdMsg(command::IsReportWindowVisible); };
        EXPECT_FALSE(isReportShown());
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil(isReportShown));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        EXPECT_TRUE(app.OnCmdMsg(command::IsTechniciansReportVisible));
        app.OnCmdMsg(command::HideTechniciansReport);
        EXPECT_FALSE(app.OnCmdMsg(command::IsTechniciansReportVisible));
        app.OnCmdMsg(command::CloseReportWindow);
        EXPECT_FALSE(isReportShown());

        app.GetDocument().GetHangingProtocolManager().GetSelectedHangingProtocol()->mbShowReportViewer = false;
        app.OnCmdMsg(command::ShowReportWindow);
        EXPECT_FALSE(isReportShown());
        app.GetDocument().GetHangingProtocolManager().GetSelectedHangingProtocol()->mReportViewerMonitorNumber =
            -1; // as some are stored
        app.OnCmdMsg(command::ShowReportWindow, 1);
        EXPECT_TRUE(isReportShown()) << "the user wants it";
        app.OnCmdMsg(command::ClearImageDisplay);
        EXPECT_FALSE(isReportShown());
        EXPECT_FALSE(app.OnCmdMsg(command::HasTechniciansReport)) << "it might be taken for the next patient's";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, AReportThatTheUserHasClosedDoesNotComeBackOverTheImages) {
    const test::PracticeArchive archive({.objects = {ReportedStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        const auto areShown = [] {
            return FindWindow<DMStructuredReportWindow>() && FindWindow<DMMammoTechReportDialog>();
        };
        const auto view = [&] {
            window.GetActions().Execute(command::ViewImages);
            return test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); });
        };
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 1; }));
        EXPECT_TRUE(view());
        EXPECT_TRUE(view()) << "in another protocol, say";
        ASSERT_TRUE(areShown()) << "nobody has closed them";

        FindWindow<DMStructuredReportWindow>()->close();
        FindWindow<DMMammoTechReportDialog>()->close();
        EXPECT_TRUE(view());
        EXPECT_FALSE(FindWindow<DMStructuredReportWindow>());
        EXPECT_FALSE(FindWindow<DMMammoTechReportDialog>());

        app.OnCmdMsg(command::CloseImages);
        EXPECT_TRUE(view());
        EXPECT_TRUE(areShown()) << "when the images are opened anew";

        FindWindow<DMStructuredReportWindow>()->close();
        auto& studies = GetList(window, level::Study);
        ClickRow(studies, studies.GetRowOfItem(studies.CollectSelected().at(0)) == 0 ? 1 : 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsIdle(); }));
        EXPECT_TRUE(view());
        EXPECT_TRUE(FindWindow<DMStructuredReportWindow>()) << "which he has not seen yet";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, WhoHasClickedAReportMarksItsStudyByTheSameKeyAsBeside) {
    const test::PracticeArchive archive({.objects = {ReportedStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 1; }));
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        const auto isDiagnosed = [] {
            return platform::GetCommandState(*platform::GetMainFrame(), command::MarkDiagnosed).checked.value_or(false);
        };
        const auto press = [](QWidget* report) {
            ASSERT_TRUE(report);
            QTest::mouseClick(report, Qt::LeftButton);
            QTest::keyClick(report, Qt::Key_Return, Qt::ControlModifier | Qt::ShiftModifier);
        };
        press(FindWindow<DMStructuredReportWindow>()->findChild<QTextBrowser*>());
        EXPECT_TRUE(test::ProcessEventsUntil(isDiagnosed));
        const test::ScriptedMessageBoxes withdraws{platform::IDYES};
        press(FindWindow<DMMammoTechReportDialog>()->findChild<QPlainTextEdit*>());
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !isDiagnosed(); }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, ASeriesThatCannotBeLoadedIsNamedAsLongAsItsStudyIsOpen) {
    test::PracticeArchive archive({.objects = {LargerStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        ClickRow(GetList(window), "Able, Anna");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Able, Anna"); }));
        const auto series = app.GetDocument().GetWorkList().GetSelectedSeries();
        ASSERT_THAT(series, SizeIs(2));
        for (const auto& image : series.front()->GetChildren())
            archive.Order("offline " + *image->GetAttributeValue(tag::SOPInstanceUID) + " 7");

        auto* const presenter = platform::SetMessageBoxPresenter(nullptr); // the box itself is wanted
        const auto getText = [] {
            const auto* const box = FindWindow<QMessageBox>();
            return box ? box->text().toStdString() : "";
        };
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !getText().empty(); }));
        EXPECT_THAT(getText(), AllOf(StartsWith("Able, Anna (ABLE), study of "), HasSubstr("Offline")));
        EXPECT_THAT(GetViewportTexts(), HasSubstr("Not loaded: 1."));
        ClickRow(GetList(window), "Best, Bert");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return getText().empty(); })) << "it is about another patient";
        platform::SetMessageBoxPresenter(presenter);
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, TheTechniciansReportsOfAPatientCannotBeTakenForEachOther) {
    const auto folder = test::SandboxFolder() / "two-rounds";
    std::filesystem::create_directory(folder);
    for (const auto& [number, studyDate, date, time] :
         {std::tuple(1, "20240311", "20240311", "091500"), std::tuple(1, "20240311", "20240312", "080000"),
          std::tuple(2, "20220115", "20220115", "101000")}) {
        const samples::Examination examination{.number = number, .date = studyDate, .matrix = 16};
        const auto image = CreateTreeElement(std::make_unique<DMDataset>(samples::CrThorax(examination).front()()));
        image->GetDataset()->SaveToFile(folder / ("image" + std::to_string(number)));
        DMSRDataset report(*image);
        report.SetDocumentContent({"NIPPLE\nSecretion RIGHT\n"});
        report.Create("Mammo technician's report");
        report.SetValue(tag::ContentDate, date);
        report.SetValue(tag::ContentTime, time);
        report.SaveToFile(folder / (std::string("report") + date + time));
    }
    const test::PracticeArchive archive({.objects = {folder}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& studies = GetList(window, level::Study);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return studies.GetRowCount() == 2 && app.GetDocument().GetQueries().IsIdle(); }));
        ClickRow(studies, "15-01-2022");
        studies.setFocus();
        QTest::keyClick(&studies, Qt::Key_Down, Qt::ShiftModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return app.GetDocument().GetQueries().IsIdle() &&
                   app.GetDocument().GetCurrentWorkList().GetSelectedStudies().size() == 2;
        }));
        window.GetActions().Execute(command::ViewImages);
        const auto getTitles = [] {
            std::vector<std::string> titles;
            for (const QWidget* const widget : QApplication::topLevelWidgets())
                if (dynamic_cast<const DMMammoTechReportDialog*>(widget) && widget->isVisible())
                    titles.push_back(widget->windowTitle().toStdString());
            return titles;
        };
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return getTitles().size() == 3; }));
        EXPECT_THAT(getTitles(), UnorderedElementsAre("11-03-2024, written 09:15:00, Sample, Sophie",
                                                      "11-03-2024, written 12-03-2024 08:00:00, Sample, Sophie",
                                                      "Prior study: 15-01-2022, written 10:10:00, Sample, Sophie"));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, ImagesThatAreWantedBeforeTheArchiveKnowsThemComeWithItsAnswer) {
    test::PracticeArchive archive({.objects = {StudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        ClickRow(list, "Doe, John");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Doe, John"); }));
        archive.Order("fault find delay 200");
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_Down);
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        EXPECT_THAT(app.GetViewerManager().GetFirstVisibleImageViewer()->windowTitle().toStdString(),
                    HasSubstr("Roe, Jane"));

        app.OnCmdMsg(command::CloseImages);
        QTest::keyClick(&list, Qt::Key_Up);
        EXPECT_FALSE(app.GetDocument().GetQueries().IsIdle());
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsIdle(); }));
        QApplication::processEvents();
        EXPECT_FALSE(app.GetViewerManager().HasVisibleImageViewer()) << "this study has only been chosen";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, ImagesOfAPatientWhomTheUserHasLeftAreNotLoadedOn) {
    const test::PracticeArchive archive({.objects = {StudyFolder()}, .orders = {"fault image silence"}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        const auto isLoading = [&] {
            return std::ranges::any_of(app.GetDocument().GetOperations().GetRunning(), [](const auto& operation) {
                return operation->GetOperationType() == OperationType::LoadImages;
            });
        };
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil(isLoading));
        ClickRow(list, 0);
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_Down);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !isLoading(); }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, ImagesThatAreStillToComeDoNotPassForMissing) {
    const test::PracticeArchive archive({.objects = {LargerStudyFolder()}, .orders = {"fault image delay 300"}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Able, Anna"); }));
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !GetViewportTexts().empty(); }));
        EXPECT_THAT(GetViewportTexts(), Not(HasSubstr("Missing images")));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, TheNextPatientIsStillTheNextWhenTheArchiveHasFailed) {
    test::PracticeArchive archive({.objects = {StudyFolder(), LargerStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 4; }));
        ClickRow(list, "Best, Bert");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Best, Bert"); }));
        window.GetActions().Execute(command::ViewImages);
        archive.Order("fault find status 0xA700");
        window.GetActions().Execute(command::NextPatient);
        EXPECT_FALSE(window.windowTitle().contains("Best, Bert")) << window.windowTitle().toStdString();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 1; }));
        archive.Order("clear");
        window.GetActions().Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Doe, John"); }));
        window.GetActions().Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Roe, Jane"); }));
        EXPECT_FALSE(GetCommandState(window, command::NextPatient).enabled) << "she is the last one";
        EXPECT_TRUE(GetCommandState(window, command::PreviousPatient).enabled);
        ClickRow(list, 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().GetQueries().IsIdle(); }));
        EXPECT_FALSE(GetCommandState(window, command::PreviousPatient).enabled) << "she is the first one";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

// Hanging protocols have a monitor for each that any of them uses. Only the first can be seen here.
TEST_F(DMLumedraAppTest, ShowsTheImagesOnASingleMonitor) {
    const auto desktop =
        platform::SetMonitorSource([monitors = platform::GetMonitors()] { return std::vector{monitors.front()}; });
    const test::PracticeArchive archive({.objects = {StudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        for (const char* protocol : {"1 X 1", "ScoutLines 1x2 (CT) (S)"}) {
            app.GetDocument().GetHangingProtocolManager().SelectHangingProtocol(protocol);
            window.GetActions().Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
            EXPECT_THAT(GetShownImages(app), Contains(NotNull())) << protocol;
            const auto& viewer = *app.GetViewerManager().GetFirstVisibleImageViewer();
            QApplication::processEvents(); // the layout
            EXPECT_GT(viewer.centralWidget()->width(), viewer.width() / 2) << "not the bars at its sides";
        }
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    platform::SetMonitorSource(desktop);
}

TEST_F(DMLumedraAppTest, ImagesOfAMonitorThatHasGoneAreSeenOnAnotherUntilItIsBack) {
    auto monitors = platform::GetMonitors();
    const auto desktop = platform::SetMonitorSource([&] { return monitors; });
    const test::PracticeArchive archive({.objects = {LargerStudyFolder()}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        const auto change = [&](std::vector<platform::Monitor> present) {
            monitors = std::move(present);
            emit static_cast<QGuiApplication*>(qApp)->screenRemoved(nullptr); // as the desktop tells it
        };
        const auto isOn = [&](const QWidget& viewer, int monitor, double share) {
            const QRect area = platform::ToQRect(monitors.at(static_cast<std::size_t>(monitor)).workArea);
            const QRect place = viewer.frameGeometry();
            return area.contains(place) && std::abs(place.height() - share * area.height()) < 2;
        };
        UseArchive(app, archive);
        ClickProfile(window, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(window).GetRowCount() == 2; }));
        app.GetDocument().GetHangingProtocolManager().SelectHangingProtocol("1 X 1");
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        const DMViewerManager& viewers = app.GetViewerManager();
        const QPointer<DMImageViewerFrameWnd> first = viewers.GetImageViewer(0), second = viewers.GetImageViewer(1);
        ASSERT_TRUE(first && second);

        const auto both = monitors;
        const QRect workListPlace = window.geometry();
        QDialog comment;
        comment.setGeometry(1300, 100, 400, 300); // with a strip on the other one
        comment.show();
        change({both.back()}); // which is now the first
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isOn(*first, 0, 0.5) && isOn(*second, 0, 0.5); }));
        EXPECT_FALSE(first->frameGeometry().intersects(second->frameGeometry()));
        EXPECT_EQ(window.GetMonitorName(), both.back().name);
        EXPECT_TRUE(platform::ToQRect(both.back().rect).contains(comment.geometry()));
        change(both);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isOn(*first, 0, 1) && isOn(*second, 1, 1); }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.geometry() == workListPlace; }));
        EXPECT_EQ(window.GetMonitorName(), both.front().name);
        second->move(first->pos()); // as the desktop does when they all go for a moment
        change(both);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isOn(*first, 0, 1) && isOn(*second, 1, 1); }));

        change({both.front()});
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isOn(*first, 0, 0.5); }));
        window.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !second; })) << "the next images have their own places";
        EXPECT_THAT(GetShownImages(app), Contains(NotNull()));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    platform::SetMonitorSource(desktop);
}

TEST_F(DMLumedraAppTest, OperationsThatRunAtOnceTellTheirOwnResults) {
    test::PracticeArchive archive({.objects = {LargerStudyFolder()}});
    const test::PracticeArchive other({.aeTitle = "OTHER"});
    archive.Order("peer OTHER " + other.Address());
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDOK, platform::IDOK};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        DMLumedraDoc& document = app.GetDocument();
        UseArchive(app, archive);
        ClickProfile(window, 1);
        auto& list = GetList(window);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.GetRowCount() == 2; }));
        ClickRow(list, "Able, Anna");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return window.windowTitle().contains("Able, Anna"); }));

        archive.Order("fault image delay 200");
        archive.Order("fault image status 0x0110 times 2");
        window.GetActions().Execute(command::ViewImages);
        const DMArchiveLocation other({}, "127.0.0.1", "OTHER", 104, ArchiveLocationType::Archive, {}, false, 0);
        DMLumedraWorkflow(document.GetOperations().CreateObserver())
            .CopyTo(document.GetWorkList().GetSelectedImageElements(),
                    *document.GetPACSProfileManager().GetSelectedProfile(), other);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetOperations().GetRunning().empty(); }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 2; }));
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    EXPECT_THAT(answers.Texts(),
                UnorderedElementsAre(HasSubstr("Successful Loading Images  (4/6)"),
                                     AllOf(StartsWith("Able, Anna ("), HasSubstr("6 of 6 images copied."))));
}

TEST_F(DMLumedraAppTest, SurvivesAllButALackOfMemory) {
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes answers{platform::IDOK, platform::IDOK, platform::IDOK};
    const int exitCode = Run([&](DMLumedraApp&, DMLumedraFrameWnd& window) {
        platform::SetExceptionReporter(reporterOfProgram);
        platform::RunGuarded([] { throw DMException(DMBasicErrorCode::GENERIC, "No image selection.\n"); });
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 1; }));
        platform::RunGuarded([] { throw std::out_of_range("vector::at"); });
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return answers.Texts().size() == 2; }));
        window.setGeometry(10, 20, 800, 600);
        platform::RunGuarded([] { throw std::bad_alloc(); });
    });
    EXPECT_EQ(exitCode, -666);
    ASSERT_THAT(answers.Texts(), SizeIs(3));
    EXPECT_EQ(answers.Texts()[0], "No image selection.\n");
    EXPECT_THAT(answers.Texts()[1], HasSubstr("vector::at"));
    EXPECT_THAT(answers.Texts()[2], AllOf(HasSubstr("An internal error occured"), HasSubstr("DMLumedraApp::Run(..)")));
    EXPECT_EQ(GetStoredPlace(), QRect(10, 20, 800, 600));
}

TEST_F(DMLumedraAppTest, ASignalOrTheEndOfTheSessionEndsItInGoodOrderAndWithoutAQuestion) {
    const test::ScriptedDialogs user(std::vector(2, Press(platform::IDOK)));
    const auto endWith = [&](const QRect& place, const std::function<void()>& end) {
        EXPECT_EQ(Run([&](DMLumedraApp&, DMLumedraFrameWnd& window) {
                      window.setGeometry(place);
                      end();
                  }),
                  0);
        EXPECT_EQ(GetStoredPlace(), place);
    };
    endWith({30, 40, 900, 700}, [] { std::raise(SIGTERM); });
    EXPECT_TRUE(DMRegistry("PACSProfiles", {}, true).KeyExists());
    endWith({50, 60, 900, 700}, [] { QCoreApplication::quit(); }); // which the session manager calls
}

TEST_F(DMLumedraAppTest, TellsAtTheNextStartWhatWasNotStoredWhenTheSessionEnded) {
    const test::PracticeArchive archive({.objects = {StudyFolder()}, .orders = {"fault set silence"}});
    const test::ScriptedDialogs user(std::vector(3, Press(platform::IDOK)));
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        UseArchive(app, archive);
        ClickProfile(window, 1);
        DMLumedraDoc& document = app.GetDocument();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetCurrentWorkList().GetStudies().size() == 2; }));
        document.MarkDiagnosed(*document.GetWorkList().GetStudies().front());
        std::raise(SIGTERM);
    });
    const test::ScriptedMessageBoxes answers{platform::IDOK};
    for (int start = 0; start < 2; ++start)
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd&) { app.OnCmdMsg(command::ExitWithoutQuestion); });
    EXPECT_THAT(answers.Texts(), ElementsAre(AllOf(HasSubstr("When your last session ended"), HasSubstr("Diagnosed"))));
}

TEST_F(DMLumedraAppTest, SavesWhatItCanWhenTheDisplayIsLost) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto loseDisplay = [this] {
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        std::atexit([] { _exit(GetStoredPlace() == QRect(70, 80, 800, 600) ? 0 : 1); }); // after that of the program
        Run([](DMLumedraApp&, DMLumedraFrameWnd& window) {
            window.setGeometry(70, 80, 800, 600);
            std::exit(1); // as Qt does
        });
    };
    EXPECT_EXIT(loseDisplay(), ExitedWithCode(0), "");
}

// Two changes, since the second is sent when the first has been stored.
TEST_F(DMLumedraAppTest, TheArchiveGetsWhatItIsStillToStoreWhenTheDisplayIsLost) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    static std::unique_ptr<test::PracticeArchive> archive;
    const auto loseDisplay = [this] {
        archive.reset(new test::PracticeArchive({.objects = {StudyFolder()}, .orders = {"fault set delay 200"}}));
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        std::atexit([] {
            const auto stored = std::ranges::count_if(archive->Seen("request"),
                                                      [](const auto& request) { return request["service"] == "set"; });
            _exit(stored == 2 ? 0 : 1); // the archive ends, too
        });
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
            UseArchive(app, *archive);
            ClickProfile(window, 1);
            DMLumedraDoc& document = app.GetDocument();
            EXPECT_TRUE(
                test::ProcessEventsUntil([&] { return document.GetCurrentWorkList().GetStudies().size() == 2; }));
            for (DMDicomTreeElement* const study : document.GetWorkList().GetStudies())
                document.MarkDiagnosed(*study);
            std::exit(1);
        });
    };
    EXPECT_EXIT(loseDisplay(), ExitedWithCode(0), "");
}

TEST_F(DMLumedraAppTest, WaitsWithItsEndUntilTheSettingsHaveRoom) {
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    struct User : test::ScriptedMessageBoxes {
        using ScriptedMessageBoxes::ScriptedMessageBoxes;
        int Show(const platform::MessageBoxRequest& request) override {
            if (Requests().size() == 1)
                disk.reset();
            return ScriptedMessageBoxes::Show(request);
        }
        std::optional<test::FullDisk> disk;
    } answers{platform::IDRETRY, platform::IDRETRY};
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        app.GetDocument().SaveSettings();
        window.setGeometry(50, 60, 800, 600); // nothing else has changed
        answers.disk.emplace();
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
    EXPECT_THAT(answers.Texts(), Each(HasSubstr("Not all settings could be saved.")));
    EXPECT_EQ(GetStoredPlace(), QRect(50, 60, 800, 600));
}

TEST_F(DMLumedraAppTest, LockedModeHidesTheWorkListAndAsksNothing) {
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        app.OnCmdMsg(command::StartLockedMode);
        EXPECT_FALSE(window.isVisible());
        EXPECT_FALSE(GetCommandState(window, command::Exit).enabled);

        const auto findProfiles = [&] { return window.findChild<QDockWidget*>("59397")->findChild<QListWidget*>(); };
        findProfiles()->clear(); // as when the program has started locked
        app.OnCmdMsg(command::EndLockedMode);
        EXPECT_TRUE(window.isVisible());
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return findProfiles()->count() > 0; }));
        app.OnCmdMsg(command::StartLockedMode);
        app.OnCmdMsg(command::Exit);
    });
}

TEST_F(DMLumedraAppTest, ProfilesAreBesideTheImagesAgainAfterALockedSession) {
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([](DMLumedraApp& app, DMLumedraFrameWnd&) {
        const auto showsProfiles = [&] {
            return app.GetViewerManager().CreateImageViewer(0).findChild<QDockWidget*>("59454")->isVisible();
        };
        app.OnCmdMsg(command::StartLockedMode);
        EXPECT_FALSE(showsProfiles());
        app.OnCmdMsg(command::CloseImageViewers); // as at the end of the program
        app.OnCmdMsg(command::EndLockedMode);
        EXPECT_TRUE(showsProfiles());
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, SecondStartRaisesTheFirstWindow) {
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    const auto program = test::BuiltProgram("Lumedra");
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
        EXPECT_EQ(platform::GetMainFrame(), &window);
        window.showMinimized();
        test::ServerProcess second({program.string()});
        EXPECT_EQ(second.WaitForEnd(), 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !window.isMinimized(); }))
            << "perhaps it had no time to answer";
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(DMLumedraAppTest, StartsWhenTheFormerOneHasEnded) {
    std::promise<void> isRunning;
    const std::jthread former([&] {
        const platform::SingleInstance instance;
        isRunning.set_value();
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    });
    isRunning.get_future().wait();
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    EXPECT_EQ(Run([](DMLumedraApp& app, auto&) { app.OnCmdMsg(command::ExitWithoutQuestion); }), 0);
}

TEST_F(DMLumedraAppTest, MainWindowComesBackWhereItWas) {
    const auto run = [&](const std::function<void(DMLumedraFrameWnd&)>& look) {
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& window) {
            look(window);
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
    };
    const QRect place(1700, 50, 900, 700); // on the second monitor
    run([&](DMLumedraFrameWnd& window) {
        window.setGeometry(place);
        window.ToggleFullScreen();
    });
    run([&](DMLumedraFrameWnd& window) {
        EXPECT_EQ(window.geometry(), place);
        EXPECT_EQ(window.GetMonitorName(), "DISPLAY2");
    });
    const auto source =
        platform::SetMonitorSource([desktop = platform::GetMonitors()] { return std::vector{desktop.front()}; });
    platform::WindowPlacement almostGone{.normalPosition = {1400, 50, 2300, 750}};
    EXPECT_TRUE(DMLumedraFrameWndSetting("Main worklist viewer", almostGone).Save());
    run([&](DMLumedraFrameWnd& window) {
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return QRect(0, 0, 1600, 1200).contains(window.frameGeometry()); }));
        EXPECT_EQ(window.size(), place.size());
    });
    platform::SetMonitorSource(source);
}
