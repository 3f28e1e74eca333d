#include "DicomDataModel/DataSets/DicomTags.h"
#include "Disctor/DiscSession.h"
#include "ImageViewer/InstalledTemplate.h"
#include "ImageViewer/Views/DMEmptyView.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "ReportListControl/CReportHeaderCtrl.h"
#include "Reporting/DMSRDataset.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/Desktop.h"
#include "Support/ForeignArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "WorklistViewer/Lists/DMCommentsListView.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/AskArchive.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/LogIn.h"
#include "samples/SampleStudies.h"

#include <QDate>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>
#include <QTest>
#include <QTimer>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

using namespace testing;

namespace {

const samples::Patient anna{.id = "A1", .name = "Hansen^Anna"}, bo{.id = "B1", .name = "Jensen^Bo"};

samples::ImageMaker MakeReport(const samples::ImageMaker& makeImage, const char* storageClass,
                               const char* series = "Report") {
    return [=] {
        const auto image = CreateTreeElement(std::make_unique<DMDataset>(makeImage()));
        DMSRDataset report(*image);
        report.SetDocumentContent({"Left, not right"});
        report.Create("Report");
        report.SetValue(tag::SOPClassUID, storageClass);
        report.SetValue(tag::SeriesDescription, series);
        return std::make_unique<DcmDataset>(*report.GetDcmDataset());
    };
}

// The image as the only one of another series
samples::Images MakeSeries(const samples::Images::value_type& make, const std::string& number) {
    return {[=] {
        auto image = make();
        image->putAndInsertString(DCM_SeriesNumber, number.c_str());
        OFString study;
        image->findAndGetOFString(DCM_StudyInstanceUID, study);
        for (const auto& tag : {DCM_SeriesInstanceUID, DCM_SOPInstanceUID})
            image->putAndInsertString(tag, (study + "." + number.c_str()).c_str());
        return image;
    }};
}

// For questions that come only when the machine is busy.
class AgreeingUser : public platform::MessageBoxPresenter {
public:
    AgreeingUser() : previous(platform::SetMessageBoxPresenter(this)) {}
    ~AgreeingUser() override { platform::SetMessageBoxPresenter(previous); }
    int Show(const platform::MessageBoxRequest&) override { return platform::IDYES; }

private:
    platform::MessageBoxPresenter* const previous;
};

// On two monitors with a window each, which has one viewport.
class ReadingJourney : public ProgramTest {
protected:
    DMImageViewerFrameWnd& GetWindow(std::size_t monitor) { return *app->GetViewerManager().GetImageViewer(monitor); }
    DMPACSProfile& ListUnreadStudies() { // in the second profile
        auto& unread = *app->GetDocument().GetPACSProfileManager().GetProfileByName("Local All Archive");
        unread.SetSearchFilter(nullptr);
        unread.GetAdHocSearchFilter() = DMSearchFilter("", {DMDicomAttribute(tag::Diagnosed, "N")});
        return unread;
    }
    DMFrameView& GetView(std::size_t monitor) {
        return dynamic_cast<DMFrameView&>(*GetWindow(monitor).centralWidget());
    }
    std::string GetValue(std::size_t monitor, std::uint32_t tag) {
        const DMImage* const image = GetView(monitor).GetCurrentImage();
        return image ? image->GetAttributeValue(tag, Relatives::Ancestors).value_or("") : "no image";
    }
    QImage GrabMiddle(std::size_t monitor) { // where there are no texts
        QRect middle(0, 0, 200, 200);
        middle.moveCenter(GetView(monitor).rect().center());
        return GetView(monitor).grab(middle).toImage();
    }
    void Execute(unsigned command, std::size_t monitor = 0) {
        EXPECT_TRUE(platform::GetCommandState(GetWindow(monitor), command).enabled) << command;
        GetWindow(monitor).GetActions().Execute(command);
    }
    bool IsDiagnosed(std::size_t monitor = 0) { // and its archive knows it
        return platform::GetCommandState(GetWindow(monitor), command::MarkDiagnosed).checked.value_or(false) &&
               app->GetDocument().GetOperations().GetAttributeWriter().IsIdle();
    }
    void WaitForImages() {
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app->GetDocument().AreImagesShown(); }));
    }
    static std::filesystem::path SaveAnnaAndBo() { // a chest of each
        return samples::Save(
            {samples::CrThorax({.patient = anna, .matrix = 64}), samples::CrThorax({.patient = bo, .matrix = 64})},
            test::SandboxFolder() / "anna-and-bo");
    }
    void OpenAnna(DMLumedraApp& program, DMLumedraFrameWnd& workList, const test::PracticeArchive& archive) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
    }
    void OpenFirstPatient(DMLumedraFrameWnd& workList) {
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app->GetDocument().GetQueries().IsSelectionKnown(); }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
    }
    void ChoosePatient(DMLumedraFrameWnd& workList, const std::string& name) {
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return app->GetDocument().GetQueries().IsIdle() && GetList(workList).GetRowCount() == 2; }));
        ClickRow(GetList(workList), name);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return app->GetDocument().GetQueries().IsIdle() &&
                   workList.windowTitle().contains(QString::fromStdString(name));
        }));
    }
    void AddPriorStudy(DMLumedraFrameWnd& workList) {
        ClickRow(GetList(workList, level::Study), 0, Qt::ControlModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return app->GetDocument().GetQueries().IsIdle() &&
                   app->GetDocument().GetWorkList().GetSelectedStudies().size() == 2;
        }));
    }

    static void Send(const std::vector<samples::Images>& images, const auto& archive) {
        const auto folder = test::SandboxFolder() / "scanner";
        std::filesystem::remove_all(folder);
        samples::Save(images, folder);
        test::ServerProcess scanner({"storescu", "+sd", "+r", "-R", "-aec", archive.AeTitle(), "127.0.0.1",
                                     std::to_string(archive.Port()), folder});
        EXPECT_EQ(scanner.WaitForEnd(), 0) << scanner.Output();
    }

    // As others do
    static void Correct(DMQCActionEditExpert&& other, const std::string& id, const std::string& name) {
        DMDicomAttributesContainer changes;
        changes.SetAttributeValue(tag::PatientID, id);
        changes.SetAttributeValue(tag::PatientName, name);
        other.SetModifiedAttributes(changes);
        other.Execute();
        std::unique_ptr<DMDataset> progress;
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            constexpr int pending = 525;
            return DMLumedraWorkflow::CallSynchronous(other.GetTransactionId(), other.GetArchiveLocation(), progress) !=
                   pending;
        }));
    }

    void TypePatientId(const std::string& id) {
        Execute(command::TypePatientId);
        const auto fields = GetWindow(0).findChildren<QLineEdit*>();
        auto* const field = *std::ranges::find_if(
            fields, [this](const auto* edit) { return edit->isVisible() && edit->window() != &GetWindow(0); });
        QTest::keyClicks(field, QString::fromStdString(id));
        QTest::keyClick(field, Qt::Key_Return);
    }

    DMLumedraApp* app = nullptr;
};

} // namespace

TEST_F(ReadingJourney, APatientIsComparedMeasuredAndReportedAndTheNextOneComes) {
    const test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CtThorax({.patient = anna, .number = 1, .date = "20230105", .matrix = 64, .images = 5}),
              samples::CtThorax({.patient = anna, .number = 2, .date = "20240311", .matrix = 64, .images = 5}),
              samples::CrThorax({.patient = bo, .matrix = 64})},
             test::SandboxFolder() / "reading")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        AddPriorStudy(workList);
        ClickHangingProtocol(workList, "ScoutLines (CT)");
        WaitForImages();
        EXPECT_EQ(platform::GetWindowInUse(), &GetWindow(1)) << "whose slices can be scrolled";
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::StudyDate), "2024-03-11");
        EXPECT_EQ(GetValue(1, tag::StudyDate), "2023-01-05");
        for (std::size_t monitor = 0; monitor < 2; ++monitor) {
            EXPECT_EQ(GetView(monitor).GetFrameList().GetFrameCount(), 5) << "not the localizer";
            EXPECT_GT(GrabMiddle(monitor).pixelColor(100, 100).lightness(), 20);
        }

        DMFrameView& view = GetView(0);
        const QPoint middle = view.rect().center();
        const QImage original = GrabMiddle(0);
        QTest::mousePress(&view, Qt::RightButton, {}, middle);
        QTest::mouseMove(&view, middle + QPoint(80, 60));
        QTest::mouseRelease(&view, Qt::RightButton, {}, middle + QPoint(80, 60));
        const QImage windowed = GrabMiddle(0);
        EXPECT_NE(windowed, original);
        Execute(command::MeasureLength);
        QTest::mouseClick(&view, Qt::LeftButton, {}, middle - QPoint(60, 40));
        QTest::mouseClick(&view, Qt::LeftButton, {}, middle + QPoint(60, 40));
        EXPECT_NE(GrabMiddle(0), windowed);
        test::SavePicture(GetWindow(0), "measured");

        {
            constexpr int commentEdit = 6200;
            const test::ScriptedDialogs reader({quality_control::Enter(commentEdit, "A nodule", platform::IDOK)});
            Execute(command::AddComment);
        }
        EXPECT_THAT(AskArchive(archive, "SERIES", {tag::Modality, tag::PatientID}), Contains("KO A1"));
        EXPECT_FALSE(IsDiagnosed());
        Execute(command::MarkDiagnosed);

        GetWindow(0).ToggleFullScreen();
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Jensen, Bo"); }));
        WaitForImages();
        EXPECT_TRUE(GetWindow(0).IsFullScreen());
        EXPECT_TRUE(GetWindow(1).isVisible() && !GetWindow(1).IsFullScreen()) << "each as it was";
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        EXPECT_NE(GrabMiddle(0), windowed);

        // What the archive has of it
        EXPECT_TRUE(
            test::ProcessEventsUntil([&] { return program.GetDocument().GetOperations().GetRunning().empty(); }));
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        EXPECT_TRUE(IsDiagnosed());
        EXPECT_EQ(GetView(0).GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, KeysAreForTodaysImageOnWhicheverMonitorItHangs) {
    const auto today = samples::CrThorax({.patient = anna, .number = 2, .date = "20240311", .matrix = 64});
    const test::PracticeArchive archive(
        {.objects = {samples::Save({{today.back()}, // the lateral view
                                    samples::CrThorax({.patient = anna, .date = "20230105", .matrix = 64}),
                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "lateral")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        AddPriorStudy(workList);
        ClickHangingProtocol(workList, "AP-LAT (CR)");
        {
            QLineEdit field(&GetWindow(0));
            field.show();
            field.setFocus();
            WaitForImages();
            EXPECT_EQ(platform::GetWindowInUse(), &GetWindow(0)) << "what the user types is not for images";
        }
        for (const auto* const protocol : {"AP-LAT (CR)", "OLD-NEW-NEW-OLD (CR)"}) {
            ClickHangingProtocol(workList, protocol);
            WaitForImages();
            EXPECT_EQ(platform::GetWindowInUse(), &GetWindow(1)) << protocol;
        }
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, APlannedProsthesisIsMissedEachTimeUntilItsTemplateCanBeReadAndThenShown) {
    const test::PracticeArchive archive({.objects = {samples::Save({samples::DxPelvis({.patient = anna, .matrix = 64})},
                                                                   test::SandboxFolder() / "plan")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const std::string cup = InstallTemplate(OrthoComponentType::Cup, 52).GetId().ToString();
        const auto file = test::SandboxFolder() / "template52", readable = test::SandboxFolder() / "readable";
        std::filesystem::rename(file, readable);
        std::ofstream(file) << "enciphered";

        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsSelectionKnown(); }));
        program.GetDocument().GetWorkList().GetSelectedImages().at(0)->SetAttributeValue(
            tag::GraphAttribute, "N\r\nY 9 9 0.000000 '" + cup + "' 0 0 0.000000 '' 0");
        for (int time = 0; time < 2; ++time) {
            const test::ScriptedMessageBoxes reader{platform::IDOK};
            workList.GetActions().Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return !reader.Texts().empty(); })) << time;
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("A planned prosthesis of this image is not shown.")));
            WaitForImages();
        }

        std::filesystem::rename(readable, file);
        const test::ScriptedMessageBoxes reader; // who is told nothing more
        workList.GetActions().Execute(command::ViewImages);
        WaitForImages();
        const auto overlay = program.GetDocument().GetWorkList().GetSelectedImages().at(0)->GetAnnotationsOverlay();
        EXPECT_THAT(overlay->GetAnnotationList(),
                    ElementsAre(Pointee(Property(&DMAnnotation::GetType, AnnotationType::OrthoProsthesis))));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ImagesAndReportsThatComeLaterAreShownBeforeTheStudyIsDiagnosed) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 5});
    const samples::Images late(slices.end() - 2, slices.end()), early(slices.begin() + 1, slices.end() - 2);
    const test::PracticeArchive archive(
        {.objects = {samples::Save({early, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "early")}});
    const samples::Images reports{MakeReport(slices.front(), UID_BasicTextSRStorage),
                                  MakeReport(slices.front(), UID_XRayRadiationDoseSRStorage),
                                  MakeReport(slices.front(), UID_EnhancedSRStorage, "Dosisbericht")};
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        EXPECT_EQ(GetView(0).GetFrameList().GetFrameCount(), 3);

        Send({late, reports}, archive);
        {
            const test::ScriptedMessageBoxes reader{platform::IDNO};
            Execute(command::MarkDiagnosed, 0);
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("2 images have come since you opened this study. Mark")));
        }
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetView(0).GetFrameList().GetFrameCount() == 5; }));
        WaitForImages();
        EXPECT_FALSE(IsDiagnosed(0));
        Execute(command::MarkDiagnosed, 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(0); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoHasClosedAReportStillSeesItsCorrection) {
    const auto images = samples::CrThorax({.patient = anna, .matrix = 64});
    const test::PracticeArchive archive(
        {.objects = {samples::Save({images,
                                    {MakeReport(images.front(), UID_BasicTextSRStorage)},
                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "reported")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        const auto& manager = program.GetViewerManager();
        const auto view = [&] {
            workList.GetActions().Execute(command::ViewImages);
            WaitForImages();
        };
        const auto closeReports = [&] {
            ASSERT_TRUE(test::ProcessEventsUntil([&] { return manager.IsReportWindowVisible(); }));
            for (QWidget* const window : QApplication::topLevelWidgets())
                if (qobject_cast<DMStructuredReportWindow*>(window))
                    window->close();
        };
        view();
        closeReports();
        Send({{MakeReport(images.front(), UID_BasicTextSRStorage)}}, archive);
        ChoosePatient(workList, "Hansen, Anna");
        view();
        closeReports();
        view();
        EXPECT_FALSE(manager.IsReportWindowVisible()) << "he knows both";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, SidesThatAreCorrectedMeanwhileAreShownBeforeTheStudyIsDiagnosed) {
    const auto thorax = samples::CrThorax({.patient = anna, .matrix = 64});
    const auto makeCorrected = [&](const char* orientation) -> samples::Images {
        return {[=] {
            auto image = thorax.front()();
            image->putAndInsertString(DCM_PatientOrientation, orientation);
            return image;
        }};
    };
    const test::PracticeArchive archive(
        {.objects = {samples::Save({thorax, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "sides")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        EXPECT_EQ(GetValue(0, tag::PatientOrientation), "L\\F");

        Send({makeCorrected("R\\F")}, archive);
        {
            const test::ScriptedMessageBoxes reader{platform::IDNO};
            Execute(command::MarkDiagnosed);
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("The side of 1 image was corrected")));
        }
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientOrientation), "R\\F");
        EXPECT_FALSE(IsDiagnosed());
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoMarksAStudyAlthoughImagesHaveComeIsNotAskedAboutThemAgain) {
    const auto study = samples::CtThorax({.patient = anna, .matrix = 64, .images = 5});
    const auto late = study.end() - 2;
    test::PracticeArchive archive({.objects = {samples::Save({samples::Images(study.begin() + 1, late),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "known")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        Send({{late, study.end()}}, archive);
        const test::ScriptedMessageBoxes reader{platform::IDYES};
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("2 images have come")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

// An emergency gets his name and ID when he has been examined. Some archives have both patients from then on, others
// have the images for the latter one only. What was written stays with the former one in all of them.
class ResentStudy : public ReadingJourney, public WithParamInterface<test::ForeignArchive::Maker> {
protected:
    void StartProgram(const std::function<void(DMLumedraFrameWnd&)>& steps) {
        const test::ScriptedDialogs start({Press(platform::IDOK)});
        Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
            app = &program;
            DMArchiveLocation& location = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
            location.SetHostAddress("127.0.0.1");
            location.SetAETitle(archive.AeTitle());
            location.SetPort(archive.Port());
            steps(workList);
            program.OnCmdMsg(command::ExitWithoutQuestion);
        });
    }
    void OpenEmergency(DMLumedraFrameWnd& workList) {
        ChoosePatient(workList, "Emergency, One");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
    }
    void Comment(const std::vector<int>& buttons) {
        const test::ScriptedDialogs reader({[&](platform::Dialog& dialog) {
            constexpr int commentEdit = 6200;
            QTest::keyClicks(dialog.Control(commentEdit), "A fracture");
            for (const int button : buttons) {
                ASSERT_TRUE(dialog.isVisible());
                Press(button)(dialog);
            }
        }});
        Execute(command::AddComment);
    }
    void SendForAnna() {
        samples::Images images;
        for (const auto& make : emergency)
            images.push_back([=] {
                auto image = make();
                image->putAndInsertString(DCM_PatientID, anna.id.c_str());
                image->putAndInsertString(DCM_PatientName, anna.name.c_str());
                return image;
            });
        Send({images}, archive);
    }
    std::string AskWhoseCommentsItHas() const {
        OFString study;
        EXPECT_TRUE(emergency.front()()->findAndGetOFString(DCM_StudyInstanceUID, study).good());
        test::ServerProcess question({"findscu", "-S", "-aec", archive.AeTitle(), "127.0.0.1",
                                      std::to_string(archive.Port()), "-k", "QueryRetrieveLevel=SERIES", "-k",
                                      "StudyInstanceUID=" + std::string(study.c_str()), "-k", "Modality=KO", "-k",
                                      "PatientID"});
        EXPECT_EQ(question.WaitForEnd(), 0);
        return question.Output();
    }

private:
    const samples::Images emergency =
        samples::CrThorax({.patient = {.id = "E1", .name = "Emergency^One"}, .matrix = 64});
    const test::ForeignArchive archive{
        GetParam(),
        {{"XQZAE", 3000}},
        samples::Save({emergency, samples::CrThorax({.patient = bo, .matrix = 64})}, test::SandboxFolder() / "resent")};
};

INSTANTIATE_TEST_SUITE_P(Archives, ResentStudy,
                         Values(test::ForeignArchive::Maker::Dcmqrscp, test::ForeignArchive::Maker::Orthanc),
                         [](const auto& info) {
                             return info.param == test::ForeignArchive::Maker::Orthanc ? "Orthanc" : "Dcmqrscp";
                         });

TEST_P(ResentStudy, IsToldToWhoeverCommentsItForTheFormerPatient) {
    StartProgram([&](auto& workList) {
        OpenEmergency(workList);
        Comment({platform::IDOK}); // which stays with him
        SendForAnna();
        const bool keepsBoth = GetParam() == test::ForeignArchive::Maker::Orthanc;
        if (keepsBoth) {
            Comment({platform::IDOK});
        } else {
            const test::ScriptedMessageBoxes reader{platform::IDNO, platform::IDYES};
            Comment({platform::IDOK, platform::IDOK});
            EXPECT_THAT(reader.Texts(), Each(HasSubstr("This study belongs to Hansen, Anna (A1) now")));
        }
        EXPECT_EQ(AskWhoseCommentsItHas().find("[A1") == std::string::npos, keepsBoth);
    });
}

TEST_F(ReadingJourney, TheNextPatientCostsTheSameSearchesHoweverManyWereRead) {
    std::vector<samples::Images> images;
    for (int number = 10; number < 22; ++number) {
        const samples::Patient patient{.id = "P" + std::to_string(number), .name = "Reader^" + std::to_string(number)};
        images.push_back({samples::CrThorax({.patient = patient, .matrix = 16}).front()});
    }
    test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "morning")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        OpenFirstPatient(workList);
        const auto openNext = [&] {
            archive.Order("forget");
            Execute(command::NextPatient);
            WaitForImages();
            std::vector<std::string> searches;
            for (const auto& request : archive.Seen("request"))
                if (request["service"] == "find")
                    searches.push_back(request["00080052"] + " " + request["00100020"] + " " + request["0020000D"] +
                                       " " + request["0020000E"]);
            return searches;
        };
        EXPECT_THAT(openNext(), SizeIs(4));
        for (int marked = 0; marked < 9; ++marked) {
            Execute(command::MarkDiagnosed);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
            openNext();
        }
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        const auto searches = openNext();
        EXPECT_THAT(searches, SizeIs(4));
        EXPECT_THAT(std::set(searches.begin(), searches.end()), SizeIs(4)) << "none is asked twice";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AfterARefusedMarkTheNextPatientDoesNotLookMarked) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        archive.Order("fault set refuse");
        const test::ScriptedMessageBoxes refusal{platform::IDOK};
        const auto isPressed = [&] { return GetWindow(0).GetActions().Get(command::MarkDiagnosed)->isChecked(); };
        GetWindow(0).GetActions().Get(command::MarkDiagnosed)->trigger();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !refusal.Texts().empty(); }));
        Execute(command::NextPatient);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !isPressed(); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, TheListTellsOfImagesThatHaveComeSinceTheirStudyWasMarkedUntilItIsOpenedAgain) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 5});
    const test::PracticeArchive archive({.objects = {samples::Save({{slices.begin(), slices.end() - 2},
                                                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                                                   test::SandboxFolder() / "marked")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        Send({{slices.end() - 2, slices.end()}}, archive);
        const auto isTold = [&] {
            return std::ranges::any_of(workList.findChildren<QLabel*>(), [](const auto* label) {
                return label->text().contains("2 images have come since you marked Hansen, Anna (A1), study of");
            });
        };
        ChoosePatient(workList, "Hansen, Anna");
        EXPECT_TRUE(test::ProcessEventsUntil(isTold));
        workList.GetActions().Execute(command::ViewImages);
        WaitForImages();
        ChoosePatient(workList, "Hansen, Anna");
        EXPECT_FALSE(test::ProcessEventsUntil(isTold, std::chrono::seconds(1)));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhileTheArchiveIsAskedForTheNextPatientTheMonitorsNameHim) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        archive.Order("fault find delay 300");
        QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier);
        for (std::size_t monitor = 0; monitor < 2; ++monitor) {
            auto& view = dynamic_cast<DMEmptyView&>(*GetWindow(monitor).centralWidget());
            EXPECT_EQ(view.GetMessage(), "Searching for the images of Jensen, Bo (B1)...");
            const QImage shown = view.grab().toImage();
            QImage black(shown.size(), shown.format());
            black.fill(Qt::black);
            EXPECT_NE(shown, black);
        }
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, NobodyIsLeftOutOfAListThatReadPatientsLeave) {
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "01", .name = "Madsen^Cid"}, {.id = "D1", .name = "Olsen^Dea"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "unread")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ListUnreadStudies();
        const auto showUnread = [&](int count) {
            ClickProfile(workList, 1);
            EXPECT_TRUE(test::ProcessEventsUntil([&] {
                return program.GetDocument().GetQueries().IsIdle() && GetList(workList).GetRowCount() == count;
            })) << count;
        };
        const auto waitFor = [&](const char* patientId) {
            WaitForImages();
            EXPECT_EQ(GetValue(0, tag::PatientID), patientId);
        };
        showUnread(4);
        ClickRow(GetList(workList), "Jensen, Bo");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Jensen, Bo"); }));
        ClickHangingProtocol(workList, "1 X 1");
        waitFor("B1");
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));

        showUnread(3);
        EXPECT_FALSE(program.GetDocument().GetWorkList().HasSelectedPatient()) << "in the place of who has gone";
        const CReportCtrl& list = GetList(workList);
        const QPoint patientIdHeading(list.GetColumns().GetLeft(1) + 20, 10);
        QTest::mouseClick(&list.GetHeaderCtrl(), Qt::LeftButton, {}, patientIdHeading);
        EXPECT_THAT(GetFirstColumn(list), ElementsAre("Madsen, Cid", "Hansen, Anna", "Olsen, Dea"));
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Madsen, Cid"); }));
        waitFor("01");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, BehindAPatientWhomSomebodyHasDeletedTheNextOneComes) {
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "C1", .name = "Madsen^Cid"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "deleted")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        constexpr int all = 1;
        ClickProfile(workList, all);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return program.GetDocument().GetQueries().IsIdle() && workList.windowTitle().contains("Hansen, Anna");
        }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        const auto ofBo = CreateTreeElement(std::make_unique<DMDataset>(images[1].front()()));
        DMQCActionDelete deletion("", master, *ofBo, level::Patient);
        deletion.PrepareImageList();
        while (deletion.GetTransactionCount() > 0)
            deletion.Execute();

        const test::ScriptedMessageBoxes told{platform::IDOK};
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return told.Texts().size() == 1; }));
        EXPECT_THAT(told.Texts(), ElementsAre(StartsWith("Jensen, Bo (B1)\n")));
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Madsen, Cid"); }));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "C1");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoPressesTwiceAtOnceLeavesNobodyOut) {
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "C1", .name = "Madsen^Cid"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "pressed")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        constexpr int all = 1;
        ClickProfile(workList, all);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return program.GetDocument().GetQueries().IsIdle() && workList.windowTitle().contains("Hansen, Anna");
        }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto pressAt = [&](quint64 time) {
            QKeyEvent control(QEvent::KeyPress, Qt::Key_Control, Qt::ControlModifier);
            control.setTimestamp(time);
            QApplication::sendEvent(&GetView(0), &control);
            QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier);
        };
        QApplication::setDoubleClickInterval(5000);
        for (const quint64 time : {10'000, 30'000}) { // the first waited until something else was done
            pressAt(time);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Jensen, Bo"); }));
            WaitForImages();
        }
        QApplication::setDoubleClickInterval(50);
        QTest::qSleep(150); // so long it takes to give up a large study
        pressAt(10'060);
        EXPECT_TRUE(workList.windowTitle().contains("Jensen, Bo"));
        pressAt(11'000);
        QApplication::setDoubleClickInterval(0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Madsen, Cid"); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhatWasJustMeasuredGoesOnTheDisc) {
    const test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        DMFrameView& view = GetView(0);
        Execute(command::MeasureLength);
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() - QPoint(60, 40));
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() + QPoint(60, 40));
        QTest::qWait(200); // until he is in the work list

        const test::ScriptedMessageBoxes boxes{platform::IDNO, platform::IDYES};
        workList.GetActions().Execute(command::CopyToCd);
        const DiscSession disc(DiscSession::FindAll().at(0));
        EXPECT_EQ(std::ranges::count_if(disc.GetDicomFiles(),
                                        [](const auto& file) {
                                            return DMDataset(file).FindValue(tag::GraphAttribute).value_or("").size() >
                                                   1;
                                        }),
                  1);
        disc.Remove();
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoeverHasTheTypedNumberIsShownAndNotSomebodyWhoseNumberBeginsSo) {
    const samples::Patient longer{.id = "B12", .name = "Hansen^Anna"};
    const test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CrThorax({.patient = longer, .matrix = 64}), samples::CrThorax({.patient = bo, .matrix = 64})},
             test::SandboxFolder() / "numbers")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const auto waitFor = [&](const char* name) {
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains(name); }));
            WaitForImages();
        };
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        TypePatientId("B1");
        waitFor("Jensen, Bo");
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        Execute(command::PreviousPatient);
        waitFor("Hansen, Anna");
        EXPECT_EQ(GetValue(0, tag::PatientID), "B12");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, SeriesThatABusyArchiveCouldNotTellAreAskedForAgainBeforeTheStudyIsShown) {
    test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CtThorax({.patient = anna, .number = 1, .date = "20230105", .matrix = 64, .images = 5}),
              samples::CtThorax({.patient = anna, .number = 2, .date = "20240311", .matrix = 64, .images = 5})},
             test::SandboxFolder() / "busy")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        archive.Order("fault find status 0xA700 after 5 times 1"); // one series, when the other one is known
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 1; }));
        EXPECT_THAT(program.GetDocument().GetWorkList().GetImages().size(), AllOf(Gt(0U), Lt(6U)));
        EXPECT_FALSE(platform::GetCommandState(workList, command::CopyToCd).enabled) << "half a study";
        EXPECT_TRUE(platform::GetCommandState(workList, command::ViewImages).enabled);
        AddPriorStudy(workList);
        workList.GetActions().Execute(command::ViewImages);
        WaitForImages();
        EXPECT_EQ(program.GetDocument().GetWorkList().GetSelectedImageElements().size(), 12U);
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhereTheArchiveDoesNotTellThePatientsStudiesTheUserKnowsItAndCanReadOn) {
    test::PracticeArchive archive(
        {.objects = {
             samples::Save({samples::CrThorax({.patient = anna, .number = 1, .date = "20230105", .matrix = 64}),
                            samples::CrThorax({.patient = anna, .number = 2, .date = "20240311", .matrix = 64})},
                           test::SandboxFolder() / "untold")}});
    // In a program of its own each time: what it still asks about shown images would count as well.
    const auto view = [&](std::initializer_list<int> answers) {
        const test::ScriptedDialogs start({Press(platform::IDOK)});
        const test::ScriptedMessageBoxes boxes(answers); // to each failure
        auto completeness = Completeness::Limited;
        Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
            app = &program;
            UseArchive(program, archive);
            archive.Order("fault find status 0xA700 after 1 times " + std::to_string(answers.size()));
            ClickProfile(workList, 1);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 1; }));
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
            workList.GetActions().Execute(command::ViewImages);
            WaitForImages();
            EXPECT_EQ(GetValue(0, tag::StudyDate), "2024-03-11");
            EXPECT_EQ(boxes.Texts().size(), answers.size());
            completeness = program.GetDocument().GetWorkList().GetSelectedPatient()->GetCompleteness();
            program.OnCmdMsg(command::ExitWithoutQuestion);
        });
        return completeness;
    };
    EXPECT_EQ(view({platform::IDOK}), Completeness::Complete) << "he is asked for again";
    EXPECT_EQ(view({platform::IDOK, platform::IDOK}), Completeness::Unknown);
}

TEST_F(ReadingJourney, AnImpatientUserDoesNotMakeASlowArchiveBeginAnew) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        archive.Order("fault find delay 1000 times 1");
        archive.Order("forget");
        Execute(command::NextPatient);
        const auto countSearches = [&] {
            return std::ranges::count_if(archive.Seen("request"),
                                         [](const auto& request) { return request["00100020"] == "B1"; });
        };
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return countSearches() == 1; }));
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        EXPECT_EQ(countSearches(), 1);
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ImagesGoOnComingWhileTheUserOnlyLooksAtSearchCriteria) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    bool hasLooked = false;
    const test::ScriptedDialogs user({Press(platform::IDOK), [&](platform::Dialog& dialog) {
                                          hasLooked = true;
                                          QTest::keyClick(&dialog, Qt::Key_Escape);
                                      }});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        archive.Order("fault image delay 300");
        ClickHangingProtocol(workList, "1 X 1");
        DMPACSProfileManager& profiles = program.GetDocument().GetPACSProfileManager();
        profiles.SelectProfile(profiles.GetProfileByName("Query Criteria"));
        workList.GetActions().Execute(command::Refresh);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return hasLooked; }));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AnotherStudyWaitsUntilTheCommentOnTheFormerOneIsWritten) {
    test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CtThorax({.patient = anna, .number = 1, .date = "20230105", .matrix = 64, .images = 5}),
              samples::CtThorax({.patient = anna, .number = 2, .date = "20240311", .matrix = 64, .images = 5}),
              samples::CrThorax({.patient = bo, .matrix = 64})},
             test::SandboxFolder() / "commenting")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const std::string shown = GetValue(0, tag::StudyDate);

        archive.Order("fault find delay 300");
        ClickRow(GetList(workList, level::Study), shown == "2024-03-11" ? 0 : 1);
        workList.GetActions().Execute(command::ViewImages);
        const test::ScriptedDialogs reader({[&](platform::Dialog& dialog) {
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
            test::ProcessEventsUntil([] { return false; }, std::chrono::milliseconds(300));
            EXPECT_EQ(GetValue(0, tag::StudyDate), shown);
            Press(platform::IDCANCEL)(dialog);
        }});
        Execute(command::AddComment);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetValue(0, tag::StudyDate) != shown; }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, TheReaderOfACommentOnAClipIsToldItsSeriesAndFrame) {
    const test::PracticeArchive archive(
        {.objects = {samples::Save({samples::Ultrasound({.patient = anna, .matrix = 64, .images = 5}),
                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "clip")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        workList.GetActions().Execute(command::ToggleCommentsBar);
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto comment = [&](const std::string& text) {
            constexpr int commentEdit = 6200;
            const test::ScriptedDialogs reader({quality_control::Enter(commentEdit, text, platform::IDOK)});
            Execute(command::AddComment);
        };
        Execute(command::FirstImage);
        Execute(command::NextImage);
        comment("A cyst");
        Execute(command::StartMovie);
        comment("The clip");

        auto& comments = workList.findChild<DMCommentsListView*>()->GetReportCtrl();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return comments.GetRowCount() == 2; }));
        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
        QPoint place(20, 10);
        QTest::mouseDClick(comments.viewport(), Qt::LeftButton, {}, place);
        while (comments.HitTest(place).row != 1)
            ++place.ry();
        QTest::mouseDClick(comments.viewport(), Qt::LeftButton, {}, place);
        const std::string series = "\nSeries    : 1 Liver and right kidney";
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr(series + ", frame 2 of image 1\nComments: \n\nA cyst"),
                                               HasSubstr(series + ", image 1\nComments: \n\nThe clip")));

        ClickRow(GetList(workList, level::Series), "KO");
        workList.GetActions().Execute(command::ViewImages);
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1");
        EXPECT_TRUE(program.GetDocument().AreImagesShown()) << "so that \"Diagnosed\" asks about those nobody has seen";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ACommentOnTheNextPatientIsReadInTheWorkList) {
    const test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        workList.GetActions().Execute(command::ToggleCommentsBar);
        auto& comments = workList.findChild<DMCommentsListView*>()->GetReportCtrl();
        const auto isRead = [&] {
            return comments.GetRowCount() == 1 &&
                   std::ranges::any_of(comments.GetColumns().GetShown(), [&](int column) {
                       return comments.GetCellText(0, column) == "Compare segment 7";
                   });
        };
        ChoosePatient(workList, "Jensen, Bo");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        {
            constexpr int commentEdit = 6200;
            const test::ScriptedDialogs colleague(
                {quality_control::Enter(commentEdit, "Compare segment 7", platform::IDOK)});
            Execute(command::AddComment);
        }
        EXPECT_TRUE(test::ProcessEventsUntil(isRead));

        ChoosePatient(workList, "Hansen, Anna"); // from now on only the archive knows it
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        EXPECT_EQ(comments.GetRowCount(), 0);
        QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier);
        EXPECT_TRUE(test::ProcessEventsUntil(isRead));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, UndoTakesNoLengthAwayInASliceThatNobodySees) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 5});
    test::PracticeArchive archive({.objects = {samples::Save({slices, samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "undo")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        DMFrameView& view = GetView(0);
        const auto overlay = view.GetCurrentImage()->GetAnnotationsOverlay();
        Execute(command::MeasureLength);
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() - QPoint(60, 40));
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() + QPoint(60, 40));
        Execute(command::NextImage);
        const auto undo = [](DMLumedraFrameWnd& window) { window.GetActions().Execute(command::Undo); };
        undo(GetWindow(0));
        Execute(command::PreviousImage);
        program.OnCmdMsg(command::ViewWorkList);
        EXPECT_TRUE(QTest::qWaitForWindowActive(&workList));
        undo(workList);
        EXPECT_EQ(overlay->GetAnnotationCount(), 1U);
        GetWindow(0).activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&GetWindow(0)));
        undo(GetWindow(0));
        EXPECT_EQ(overlay->GetAnnotationCount(), 0U);
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AnImageThatNobodySeesIsNotDeletedByMistake) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 5});
    test::PracticeArchive archive({.objects = {samples::Save({slices, MakeSeries(slices.back(), "3"),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "deleting")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        LogIn(archive, *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation(), "Expert=Y");
        const auto clickAndDelete = [&](bool scrolls, std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes boxes(answers);
            QTest::mouseClick(&GetView(0), Qt::LeftButton, {}, GetView(0).rect().center());
            if (scrolls)
                Execute(command::NextImage);
            Execute(command::DeleteSelectedImages);
            return boxes.Texts();
        };
        EXPECT_THAT(clickAndDelete(true, {platform::IDNO}), ElementsAre(HasSubstr("Another image is selected")));

        QTest::mouseClick(&GetView(1), Qt::LeftButton, {}, GetView(1).rect().center());
        {
            const test::ScriptedMessageBoxes question({platform::IDNO});
            Execute(command::DeleteSeries);
            EXPECT_THAT(question.Texts(), ElementsAre(HasSubstr("Another series is selected")));
        }
        const test::ScriptedDialogs confirmation({[](platform::Dialog& dialog) {
            const auto labels = dialog.findChildren<QLabel*>();
            EXPECT_TRUE(std::ranges::any_of(labels, [](auto* label) { return label->text().contains("1 image in"); }))
                << "not the one that was clicked before on the other monitor";
            Press(platform::IDCANCEL)(dialog);
        }});
        EXPECT_THAT(clickAndDelete(false, {}), IsEmpty());
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AStudyThatIsMovedToAnotherPatientIsNotMarked) {
    test::PracticeArchive archive({.objects = {samples::Save({samples::CrThorax({.patient = anna, .matrix = 64})},
                                                             test::SandboxFolder() / "swapped")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        OpenFirstPatient(workList);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        Correct(DMQCActionMove("", master, *GetView(0).GetCurrentImage(), level::Study, false), "C1", "Kim^Minji");
        const test::ScriptedMessageBoxes told{platform::IDOK};
        Execute(command::MarkDiagnosed);
        EXPECT_THAT(told.Texts(), ElementsAre(HasSubstr("does not have this study any more")));
        EXPECT_FALSE(IsDiagnosed());
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AnOldStudyDoesNotTakeThePlaceOfTodaysThatHasGoneToSomebodyElse) {
    const auto today = QDate::currentDate().toString("yyyyMMdd").toStdString();
    const auto todays = [&](const samples::Patient& patient) {
        return samples::CrThorax({.patient = patient, .number = 2, .date = today, .matrix = 64});
    };
    test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CrThorax({.patient = bo, .date = "20240311", .matrix = 64}), todays(anna), todays(bo)},
             test::SandboxFolder() / "gone")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ClickProfile(workList, 0);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsSelectionKnown(); }));
        workList.GetActions().Execute(command::ViewImages);
        WaitForImages();
        std::vector<samples::Images> corrected(1);
        for (const auto& make : todays(bo))
            corrected[0].push_back([=] {
                auto image = make();
                image->putAndInsertString(DCM_PatientID, "C1");
                image->putAndInsertString(DCM_PatientName, "Kim^Minji");
                return image;
            });
        Send(corrected, archive);
        const test::ScriptedMessageBoxes told{platform::IDOK};
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !told.Texts().empty(); }));
        EXPECT_THAT(told.Texts(),
                    ElementsAre(AllOf(HasSubstr("Jensen, Bo"), HasSubstr("not have the selected study"))));
        EXPECT_THAT(program.GetDocument().GetWorkList().GetSelectedStudies(), IsEmpty());
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}
