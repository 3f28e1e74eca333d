#include "DicomDataModel/DataSets/DicomTags.h"
#include "Disctor/DiscSession.h"
#include "ImageViewer/InstalledTemplate.h"
#include "ImageViewer/Views/DMEmptyView.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/SeriesStatus.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Operations/DiskNote.h"
#include "LumedraDataModel/Operations/PresentStudies.h"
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
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"
#include "Support/Desktop.h"
#include "Support/ForeignArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "WorklistViewer/Lists/DMCommentsListView.h"
#include "WorklistViewer/QualityControl/AskArchive.h"
#include "WorklistViewer/QualityControl/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/DMQCActionMove.h"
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
    std::vector<std::string> GetShownSeries() { // their numbers
        std::vector<std::string> shown;
        for (const std::size_t monitor : {0, 1})
            for (const auto* const view : GetWindow(monitor).findChildren<DMFrameView*>())
                if (const DMImage* const image = view->GetCurrentImage())
                    shown.push_back(image->GetAttributeValue(tag::SeriesNumber, Relatives::Ancestors).value_or(""));
        return shown;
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

    // As others move it into the only study of that patient
    static void SendTo(const samples::Patient& patient, const samples::Images::value_type& make,
                       const test::PracticeArchive& archive) {
        std::string study;
        for (const auto& found : AskArchive(archive, "STUDY", {tag::PatientID, tag::StudyInstanceUID}))
            if (found.starts_with(patient.id + " "))
                study = found.substr(patient.id.size() + 1);
        ASSERT_FALSE(study.empty());
        Send({{[&] {
                 auto image = make();
                 image->putAndInsertString(DCM_PatientID, patient.id.c_str());
                 image->putAndInsertString(DCM_PatientName, patient.name.c_str());
                 image->putAndInsertString(DCM_StudyInstanceUID, study.c_str());
                 image->putAndInsertString(DCM_SeriesInstanceUID, (study + ".77").c_str());
                 return image;
             }}},
             archive);
    }

    static void MarkAsFirstReader(DMLumedraDoc& document) {
        document.MarkDiagnosed(*document.GetWorkList().GetSelectedStudies().front());
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetOperations().GetAttributeWriter().IsIdle(); }));
    }

    void MarkAsColleague(const std::string& patientId, std::size_t study = 0) {
        DMLumedraDoc& document = app->GetDocument();
        const auto found =
            document.GetQueries().LookFor(DMSearchFilter("", {DMDicomAttribute(tag::PatientID, patientId)}));
        OperationReports reports(document);
        AttributeWriter writer(reports); // the program's own would tell it at once
        writer.Store(*found->GetStudies().at(study), tag::Diagnosed, "Y",
                     *document.GetPACSProfileManager().GetSelectedProfile());
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }));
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
            const test::ScriptedMessageBoxes reader{platform::IDCANCEL, platform::IDYES};
            Execute(command::MarkDiagnosed, 0);
            EXPECT_FALSE(IsDiagnosed(0));
            Execute(command::MarkDiagnosed, 0);
            EXPECT_THAT(reader.Texts(),
                        Each(AllOf(HasSubstr("New images: 2\n"), HasSubstr("New reports and comments: 1\n"))));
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
        view();
        closeReports();
        view();
        EXPECT_FALSE(manager.IsReportWindowVisible()) << "he knows both";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, MammogramsWhoseSidesWereCorrectedHangInTheirNewPlaces) {
    const auto mammograms = samples::Mammography({.patient = anna, .matrix = 64});
    samples::Images corrected;
    for (const auto& make : mammograms)
        corrected.push_back([make] {
            auto image = make();
            OFString side;
            image->findAndGetOFString(DCM_ImageLaterality, side);
            image->putAndInsertString(DCM_ImageLaterality, side == "R" ? "L" : "R");
            return image;
        });
    const test::PracticeArchive archive(
        {.objects = {samples::Save({mammograms, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "breasts")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "2 X 2");
        WaitForImages();
        const auto getShown = [&] {
            std::vector<const DMImage*> shown;
            for (DMFrameView* const view : GetWindow(0).findChildren<DMFrameView*>())
                shown.push_back(view->GetCurrentImage());
            return shown;
        };
        const auto former = getShown();
        Execute(command::SelectAll);
        EXPECT_GT(program.GetDocument().GetFrameSelection().GetCount(), 0);
        Send({corrected}, archive);
        const test::ScriptedMessageBoxes reader{platform::IDOK};
        Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("L, now R")));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return getShown() != former; }));
        EXPECT_THAT(getShown(), ElementsAre(former[1], former[0], former[3], former[2]));
        EXPECT_EQ(former[1]->GetDataset()->FindValue(tag::ImageLaterality), "R") << "also on a disc";
        EXPECT_EQ(program.GetDocument().GetFrameSelection().GetCount(), 0)
            << "they would be printed in their old places";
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
            const test::ScriptedMessageBoxes reader{platform::IDYES};
            Execute(command::MarkDiagnosed);
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("PatientOrientation: L\\F, now R\\F")));
        }
        {
            const AgreeingUser reader; // who may be told once more
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsIdle(); }));
            WaitForImages();
            EXPECT_TRUE(
                test::ProcessEventsUntil([&] { return program.GetDocument().GetOperations().GetRunning().empty(); }));
        }
        EXPECT_EQ(GetValue(0, tag::PatientOrientation), "R\\F");
        EXPECT_FALSE(IsDiagnosed());

        Send({makeCorrected("L\\F")}, archive);
        {
            const test::ScriptedMessageBoxes reader{platform::IDOK};
            Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }));
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("PatientOrientation: R\\F, now L\\F")));
        }
        EXPECT_EQ(GetValue(0, tag::PatientOrientation), "L\\F");
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhatTheScannerSendsUntilAStudyIsOpenedIsShownUnlessTheUserHasLeftItOut) {
    const auto study = samples::CtThorax({.patient = anna, .matrix = 64, .images = 7});
    const auto firstLate = study.end() - 4;
    test::PracticeArchive archive({.objects = {samples::Save({samples::Images(study.begin(), firstLate),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "first-images")}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        Send({{firstLate[0]}}, archive);
        {
            const AgreeingUser reader;
            ClickHangingProtocol(workList, "1 X 1");
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetView(0).GetFrameList().GetFrameCount() == 4; }));
            WaitForImages();
        }

        Send({{firstLate[1]}}, archive);
        archive.Order("fault find delay 250");
        {
            const test::ScriptedMessageBoxes reader{platform::IDYES};
            Execute(command::ViewImages);
            WaitForImages();
            EXPECT_THAT(reader.Texts(), IsEmpty()) << "images do not wait for a slow archive";
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetView(0).GetFrameList().GetFrameCount() == 5; }));
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("since this study was listed: 1\n")));
        }
        WaitForImages();
        archive.Order("clear");

        Send({{firstLate[2]}}, archive);
        archive.Order("fault find status 0xC000");
        {
            const test::ScriptedMessageBoxes reader{platform::IDNO, platform::IDYES};
            EXPECT_FALSE(ListNewImages(program.GetDocument()));
            EXPECT_TRUE(ListNewImages(program.GetDocument()));
            EXPECT_THAT(reader.Texts(), Each(HasSubstr("does not tell whether more images have come")));
        }
        archive.Order("clear");
        EXPECT_TRUE(ListNewImages(program.GetDocument())) << "for a copy";
        {
            const test::ScriptedMessageBoxes reader{platform::IDNO};
            Execute(command::MarkDiagnosed);
            EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("not been shown yet: 1\n")));
        }

        const DMWorkList& list = program.GetDocument().GetWorkList();
        list.GetSelectedSeries().back()->SetSelected(false, false, true);
        Send({{firstLate[3]}}, archive);
        EXPECT_TRUE(ListNewImages(program.GetDocument()));
        EXPECT_THAT(list.GetSelectedImages(), SizeIs(1)) << "the localizer";

        auto& listed = *list.GetSelectedStudies().front();
        listed.SetSelected(true, true, true);
        list.GetSelectedSeries().back()->GetChildren().back()->SetSelected(false, true, true);
        const auto chosen = list.GetSelectedImages().size();
        Send({{[make = study.back()] {
                 auto image = make();
                 for (const auto& tag : {DCM_SeriesInstanceUID, DCM_SOPInstanceUID})
                     image->putAndInsertString(tag, "1.2.3.4");
                 return image;
             }}},
             archive);
        EXPECT_TRUE(ListNewImages(program.GetDocument()));
        EXPECT_THAT(list.GetSelectedImages(), SizeIs(chosen)) << "he has chosen among the images";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AColleaguesReportIsOfferedAlsoWhenASlowArchiveTellsItLate) {
    const auto study = samples::CrThorax({.patient = anna, .matrix = 64});
    test::PracticeArchive archive({.objects = {samples::Save({study, samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "reported")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        Send({{MakeReport(study.front(), UID_BasicTextSRStorage)}}, archive);
        archive.Order("fault find delay 400");
        const test::ScriptedMessageBoxes reader{platform::IDNO};
        ClickHangingProtocol(workList, "1 X 2");
        WaitForImages();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("Reports or comments have come")));
        archive.Order("clear");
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
        archive.Order("fault find delay 250");
        const test::ScriptedMessageBoxes reader{platform::IDNO};
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        test::ProcessEventsUntil([&] { return reader.Texts().size() > 1; }, std::chrono::seconds(1));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("New images: 2\n")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoMarksAStudyIsToldOfEarlierOnesThatHaveComeMeanwhile) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        for (const auto& [number, date] : {std::pair(2, "20180310"), std::pair(3, "20200310")})
            Send({samples::CrThorax({.patient = anna, .number = number, .date = date, .matrix = 64})}, archive);
        archive.Order("fault set refuse");
        const test::ScriptedMessageBoxes refusal{platform::IDOK};
        const auto getNote = [&] {
            QStringList notes;
            for (const auto* const label : GetWindow(0).statusBar()->findChildren<QLabel*>())
                notes << label->text();
            return notes.join("").toStdString();
        };
        Execute(command::MarkDiagnosed);
        const auto namesEarlier = ContainsRegex("other studies have come.*CR 10-03-2020 .*, CR 10-03-2018 ");
        EXPECT_THAT(getNote(), AllOf(HasSubstr("marked as diagnosed"), namesEarlier));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !refusal.Texts().empty(); }));
        EXPECT_THAT(getNote(), AllOf(Not(HasSubstr("marked as diagnosed")), namesEarlier));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoHasMarkedAStudyIsToldOnceOfImagesThatComeLater) {
    const auto study = samples::CtThorax({.patient = anna, .matrix = 64, .images = 7});
    const auto leftOut = study.end() - 5, late = study.end() - 3;
    test::PracticeArchive archive({.objects = {samples::Save({samples::Images(study.begin() + 1, leftOut),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "late")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const test::ScriptedMessageBoxes reader{platform::IDNO, platform::IDYES};
        Send({{leftOut, late}}, archive);
        QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier | Qt::ShiftModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("New images: 2\n")));

        Send({{late, study.end()}, {MakeReport(study.back(), UID_XRayRadiationDoseSRStorage, "Dose")}}, archive);
        QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 2; }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(HasSubstr("Hansen, Anna"), HasSubstr("marked it as diagnosed: 3\nSeries: ")));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Hansen, Anna"); }));
        WaitForImages();
        EXPECT_EQ(GetView(0).GetFrameList().GetFrameCount(), study.size() - 1);
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Jensen, Bo"); }))
            << "whom he was reading";
        WaitForImages();

        ClickProfile(workList, 1);
        test::ProcessEventsUntil([&] { return reader.Texts().size() > 2; }, std::chrono::seconds(1));
        EXPECT_THAT(reader.Texts(), SizeIs(2)) << "he has seen them";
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

TEST_P(ResentStudy, IsToldOnceToWhoeverHasCommentedAndMarkedItForTheFormerPatient) {
    StartProgram([&](auto& workList) {
        OpenEmergency(workList);
        Comment({platform::IDOK});
        const test::ScriptedMessageBoxes reader{platform::IDOK, platform::IDNO};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; })) << "it keeps no marks";
        SendForAnna();
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 2; }));
        EXPECT_THAT(reader.Texts(),
                    ElementsAre(HasSubstr("Diagnosed (archive Local)"),
                                AllOf(HasSubstr("Emergency, One (E1)"),
                                      HasSubstr("you marked it as diagnosed: Hansen, Anna (A1)"),
                                      HasSubstr("List both patients now?"), Not(HasSubstr("Images that have come")))));
    });
    StartProgram([&](auto& workList) {
        const test::ScriptedMessageBoxes reader;
        ClickProfile(workList, 1);
        test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }, std::chrono::seconds(1));
        EXPECT_THAT(reader.Texts(), IsEmpty()) << "he knows it";
    });
}

TEST_P(ResentStudy, IsToldToWhoeverCommentsItForTheFormerPatient) {
    StartProgram([&](auto& workList) {
        OpenEmergency(workList);
        Comment({platform::IDOK}); // which stays with him
        SendForAnna();
        const test::ScriptedMessageBoxes reader{platform::IDNO, platform::IDYES};
        Comment({platform::IDOK, platform::IDOK});
        const bool keepsBoth = GetParam() == test::ForeignArchive::Maker::Orthanc;
        EXPECT_THAT(reader.Texts(), Each(AllOf(HasSubstr(keepsBoth ? "Emergency, One (E1), now also Hansen, Anna (A1)"
                                                                   : "Now: Hansen, Anna (A1)"),
                                               HasSubstr(keepsBoth ? "Store this for Emergency, One (E1) all the same?"
                                                                   : "Store this for Hansen, Anna (A1)?"),
                                               Not(HasSubstr("Images that have")))));
        EXPECT_EQ(AskWhoseCommentsItHas().find("[A1") == std::string::npos, keepsBoth);
    });
}

TEST_F(ReadingJourney, WhoHasEndedTheProgramIsToldAtTheNextStartOfImagesThatHaveComeMeanwhile) {
    const auto mammograms = samples::Mammography({.patient = anna, .matrix = 64});
    const test::PracticeArchive archive({.objects = {samples::Save({{mammograms.begin() + 1, mammograms.end()},
                                                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                                                   test::SandboxFolder() / "ended")}});
    const auto startAgain = [&](const std::function<void(DMLumedraFrameWnd&)>& steps) {
        const test::ScriptedDialogs start({Press(platform::IDOK)});
        Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
            app = &program;
            UseArchive(program, archive);
            steps(workList);
            program.OnCmdMsg(command::ExitWithoutQuestion);
        });
    };
    startAgain([&](auto& workList) {
        for (const auto* const name : {"Jensen, Bo", "Hansen, Anna"}) {
            ChoosePatient(workList, name);
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            const AgreeingUser reader; // not all are shown
            Execute(command::MarkDiagnosed);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        }
    });
    Send({{mammograms.front()}}, archive);
    for (const DiskNote& note : DiskNote::FindLeft("Late Images")) { // of yesterday
        auto fields = note.GetFields();
        const auto yesterday = std::chrono::system_clock::now() - std::chrono::hours(24);
        fields["Marked"] = std::to_string(yesterday.time_since_epoch().count());
        note.Done();
        DiskNote("Late Images", fields);
    }
    for (const int answer : {platform::IDNO, platform::IDYES})
        startAgain([&](auto& workList) {
            const test::ScriptedMessageBoxes reader{answer};
            ClickProfile(workList, 1);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
            EXPECT_THAT(reader.Texts(), ElementsAre(AllOf(HasSubstr("Hansen, Anna"), HasSubstr("diagnosed: 1\n"))));
            if (answer == platform::IDYES)
                WaitForImages();
        });
    startAgain([&](auto& workList) {
        const test::ScriptedMessageBoxes reader; // who has seen it
        ClickProfile(workList, 1);
        test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }, std::chrono::seconds(1));
    });
    EXPECT_THAT(DiskNote::FindLeft("Late Images"), SizeIs(1)) << "the other study is complete by now";
}

TEST_F(ReadingJourney, WhoHasMarkedAStudyIsToldOfImagesThatAreDeletedLater) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        const auto deleteImage = [&](std::size_t monitor) {
            DMQCActionDelete("", master, DMQCAction::Images{GetView(monitor).GetCurrentImage()}).Execute();
        };
        const test::ScriptedMessageBoxes reader{platform::IDYES, platform::IDOK};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        deleteImage(1);
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(HasSubstr("Hansen, Anna"), HasSubstr("gone since you marked it as diagnosed: 1\n")));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Hansen, Anna"); }));
        WaitForImages();

        ClickProfile(workList, 1);
        test::ProcessEventsUntil([&] { return reader.Texts().size() > 1; }, std::chrono::seconds(1));
        EXPECT_THAT(reader.Texts(), SizeIs(1)) << "he has seen it";

        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        deleteImage(0);
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 2; }));
        EXPECT_THAT(reader.Texts().back(), HasSubstr("The archive has no others of this study."));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ALateImageIsSeenAlsoWhenItsStudyIsMovedBeforeTheReaderHearsOfIt) {
    const auto chest = samples::CrThorax({.patient = anna, .matrix = 64});
    test::PracticeArchive archive(
        {.objects = {samples::Save({{chest.front()}, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "repeated")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        const test::ScriptedMessageBoxes reader{platform::IDYES, platform::IDYES, platform::IDNO};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        Send({{chest.back()}}, archive);
        DMQCActionMove move("", master, *GetView(0).GetCurrentImage(), level::Study, false);
        EXPECT_THAT(move.PrepareImageList(), SizeIs(2));
        Correct(std::move(move), "C1", "Kim^Minji");
        Send({MakeSeries(chest.back(), "9")}, archive);
        const auto newPlace = HasSubstr("Images of it that are in a study of Kim, Minji (C1) now: 1\n");
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Kim, Minji"); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(AllOf(newPlace, HasSubstr("Other images in that study: 1\n"))));
        WaitForImages();
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Hansen, Anna"); }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(newPlace, HasSubstr("since you marked it as diagnosed: 1\n"),
                          HasSubstr("If the new ones belong there, too"), Not(HasSubstr("Now it belongs to"))));
        WaitForImages();
        SendTo({.id = "C1", .name = "Kim^Minji"}, MakeSeries(chest.back(), "10").front(), archive);
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 3; }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(StartsWith("Kim, Minji (C1)"), HasSubstr("since you marked it as diagnosed: 1\n")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

class MovedByOthers : public ReadingJourney, public testing::WithParamInterface<int> {};

TEST_P(MovedByOthers, WhoHasMarkedTheStudyIsToldOfImagesThatComeToItsNewPlace) {
    const bool isWhole = GetParam() == level::Study;
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 4});
    test::PracticeArchive archive({.objects = {samples::Save({{slices.begin(), slices.end() - 1},
                                                              MakeSeries(slices.front(), "10"),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "moved")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        const test::ScriptedMessageBoxes reader{isWhole ? platform::IDOK : platform::IDYES, platform::IDNO};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        DMQCActionMove move("", master, *GetView(0).GetCurrentImage(), GetParam(), false);
        EXPECT_THAT(move.PrepareImageList(), SizeIs(isWhole ? slices.size() : 1));
        Correct(std::move(move), "C1", "Kim^Minji");
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(StartsWith("Hansen, Anna"), HasSubstr("in a study of Kim, Minji (C1) now: ")));
        if (!isWhole)
            WaitForImages(); // of what is left

        SendTo({.id = "C1", .name = "Kim^Minji"}, slices.back(), archive);
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 2; }));
        EXPECT_THAT(reader.Texts().back(),
                    AllOf(StartsWith("Kim, Minji (C1)"), HasSubstr("come since you marked it as diagnosed: 1\n"),
                          Not(HasSubstr("gone"))));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

INSTANTIATE_TEST_SUITE_P(As, MovedByOthers, Values(level::Study, level::Series));

TEST_F(ReadingJourney, WhoDeletesImagesHimselfIsToldOnlyOfThoseThatOthersDelete) {
    test::PracticeArchive archive(
        {.objects = {samples::Save({samples::CtThorax({.patient = anna, .matrix = 64, .images = 4}),
                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "own")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        const test::ScriptedMessageBoxes reader{platform::IDNO};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        {
            const test::ScriptedDialogs confirmation(
                {quality_control::Click(platform::IDOK), quality_control::WaitForEnd});
            for (const std::size_t monitor : {0, 1})
                QTest::mouseClick(&GetView(monitor), Qt::LeftButton, Qt::ControlModifier,
                                  GetView(monitor).rect().center());
            Execute(command::DeleteSelectedImages);
        }
        ChoosePatient(workList, "Hansen, Anna");
        DMQCActionDelete("", master, {program.GetDocument().GetWorkList().GetSelectedImages().back()}).Execute();
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !reader.Texts().empty(); }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("gone since you marked it as diagnosed: 1\n")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ALateSeriesIsSeenAlsoWhereAllViewportsAreTaken) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 3});
    const auto makeSeries = [&](const char* number) { return MakeSeries(slices.back(), number); };
    const test::PracticeArchive archive(
        {.objects = {samples::Save(
             {makeSeries("11"), makeSeries("12"), makeSeries("13"), samples::CrThorax({.patient = bo, .matrix = 64})},
             test::SandboxFolder() / "taken")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const test::ScriptedMessageBoxes reader{platform::IDYES};
        for (const auto* const name : {"Jensen, Bo", "Hansen, Anna"}) {
            ChoosePatient(workList, name);
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            Execute(command::MarkDiagnosed);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        }
        Send({makeSeries("14")}, archive);
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        WaitForImages();
        EXPECT_THAT(GetShownSeries(), Contains("14"));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, NoLateSeriesTakesThePlaceOfAStackThatHasGrown) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 3}); // after the topogram
    const test::PracticeArchive archive({.objects = {samples::Save({{slices.begin(), slices.end() - 1},
                                                                    samples::CrThorax({.patient = bo, .matrix = 64})},
                                                                   test::SandboxFolder() / "growing")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const AgreeingUser reader;
        ChoosePatient(workList, "Hansen, Anna");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto before = GetShownSeries();
        Send({{slices.back()}, MakeSeries(slices.back(), "13")}, archive);
        Execute(command::MarkDiagnosed);
        const auto isStackWhole = [this] {
            const auto isWhole = [](const auto* view) {
                return view->GetDisplaySet() && view->GetDisplaySet()->GetFrameCount() == 3;
            };
            return std::ranges::any_of(GetWindow(0).findChildren<DMFrameView*>(), isWhole) ||
                   std::ranges::any_of(GetWindow(1).findChildren<DMFrameView*>(), isWhole);
        };
        EXPECT_TRUE(test::ProcessEventsUntil(isStackWhole));
        WaitForImages();
        EXPECT_EQ(GetShownSeries(), before);
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoWantsToSeeALateImageBeforeTheStudyIsDiagnosedSeesIt) {
    const auto slices = samples::CtThorax({.patient = anna, .matrix = 64, .images = 3});
    const auto mammograms = samples::Mammography({.patient = bo, .matrix = 64});
    const test::PracticeArchive archive(
        {.objects = {samples::Save({MakeSeries(slices.back(), "11"), mammograms}, test::SandboxFolder() / "awaited")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const AgreeingUser reader;
        const auto openAndAwait = [&](const char* patient, const samples::Images& late) {
            ChoosePatient(workList, patient);
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            Send({late}, archive);
            Execute(command::MarkDiagnosed);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return Value(GetShownSeries(), Contains("13")); }));
        };
        openAndAwait("Hansen, Anna", MakeSeries(slices.back(), "13"));
        EXPECT_THAT(GetShownSeries(), UnorderedElementsAre("11", "13")) << "there is a place for each";
        const auto leftCC = mammograms.at(1);
        openAndAwait("Jensen, Bo", MakeSeries(leftCC, "13"));
        EXPECT_THAT(GetShownSeries(), ElementsAre("1", "13", "3", "4")) << "in the place of the same breast";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, ALateMammogramHangsInThePlaceOfTheSameBreastAlsoBesideANewerStudy) {
    const auto takeBothCC = [](int number, const std::string& time) {
        const auto all = samples::Mammography({.patient = anna, .number = number, .time = time, .matrix = 64});
        return samples::Images{all.begin(), all.begin() + 2};
    };
    const auto screening = takeBothCC(1, "090000");
    const test::PracticeArchive archive(
        {.objects = {samples::Save({screening, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "screening")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        const auto& left = screening.back();
        Send({MakeSeries(left, "13"), takeBothCC(2, "140000")}, archive);
        const test::ScriptedMessageBoxes reader{platform::IDNO};
        ChoosePatient(workList, "Hansen, Anna");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        EXPECT_EQ(program.GetDocument().GetWorkList().GetSelectedStudies().size(), 2);
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        EXPECT_THAT(GetShownSeries(), ElementsAre("1", "13"));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, LateImagesOfSeveralStudiesAreShownOneAfterTheOther) {
    const auto ofAnna = samples::CrThorax({.patient = anna, .matrix = 64});
    const auto ofBo = samples::CrThorax({.patient = bo, .matrix = 64});
    const test::PracticeArchive archive(
        {.objects = {samples::Save({{ofAnna.front()}, {ofBo.front()}}, test::SandboxFolder() / "several")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        for (const auto* const name : {"Hansen, Anna", "Jensen, Bo"}) {
            ChoosePatient(workList, name);
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier | Qt::ShiftModifier);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        }
        Send({{ofAnna.back()}, {ofBo.back()}}, archive);
        const test::ScriptedMessageBoxes reader{platform::IDYES, platform::IDNO};
        ClickRow(GetList(workList), "Hansen, Anna"); // which lists them, but nobody has seen them
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsSelectionKnown(); }));
        ClickProfile(workList, 1);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1");
        test::ProcessEventsUntil([&] { return reader.Texts().size() > 1; }, std::chrono::seconds(1));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("Hansen, Anna")));

        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 2; }));
        EXPECT_THAT(reader.Texts().back(), HasSubstr("Jensen, Bo"));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AfterLateImagesAListThatWasSearchedWithTypedCriteriaAsksForThemAgain) {
    const auto ofAnna = samples::CrThorax({.patient = anna, .matrix = 64});
    const test::PracticeArchive archive(
        {.objects = {samples::Save({{ofAnna.front()}, samples::CrThorax({.patient = bo, .matrix = 64})},
                                   test::SandboxFolder() / "typed")}});
    std::vector<QString> asked;
    const auto search = [&](int button) {
        return [&asked, button](platform::Dialog& criteria) {
            asked.push_back(criteria.windowTitle());
            criteria.Control<QPushButton>(button)->click();
        };
    };
    const test::ScriptedDialogs user({Press(platform::IDOK), search(platform::IDOK), search(platform::IDCANCEL)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ClickProfile(workList, 2);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return GetList(workList).GetRowCount() == 2 && program.GetDocument().GetQueries().IsIdle(); }));
        ClickRow(GetList(workList), "Hansen, Anna");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Hansen, Anna"); }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        Send({{ofAnna.back()}}, archive);

        const test::ScriptedMessageBoxes reader{platform::IDYES};
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Hansen, Anna"); }));
        WaitForImages();
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return asked.size() == 2; }));
        EXPECT_THAT(asked, Each(QString("Custom Query - Query Criteria")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, LateImagesAreToldOfAlsoWhenTheirStudyIsMarkedInAnotherArchive) {
    const auto ofAnna = samples::CrThorax({.patient = anna, .matrix = 64});
    const auto objects = samples::Save({{ofAnna.front()}, samples::CrThorax({.patient = bo, .matrix = 64})},
                                       test::SandboxFolder() / "both");
    const test::PracticeArchive archive({.objects = {objects}}), other({.objects = {objects}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        auto& locations = program.GetDocument().GetArchiveLocations();
        const DMArchiveLocation added("Other", "127.0.0.1", other.AeTitle(), other.Port(), ArchiveLocationType::Archive,
                                      "", false, 0);
        locations.UpdateArchiveLocation(added, added);
        for (auto* const location : {locations.GetMasterArchiveLocation(), locations.FindArchiveLocation("Other")}) {
            program.GetDocument().GetPACSProfileManager().GetProfileAt(1)->SetArchiveLocation(location);
            ChoosePatient(workList, "Hansen, Anna");
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            Execute(command::MarkDiagnosed);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        }
        Send({{ofAnna.back()}}, archive);
        const test::ScriptedMessageBoxes reader{platform::IDNO};
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return reader.Texts().size() == 1; }));
        EXPECT_THAT(reader.Texts(), ElementsAre(HasSubstr("Hansen, Anna")));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

class ReplacedArchive : public ReadingJourney, public WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(ScannerSendsTo, ReplacedArchive, Bool(),
                         [](const auto& info) { return info.param ? "Successor" : "OldOne"; });

TEST_P(ReplacedArchive, LateImagesAreShownFromWhereTheyHaveCome) {
    const auto chest = samples::CrThorax({.patient = anna, .matrix = 64});
    const auto objects = samples::Save({{chest.front()}}, test::SandboxFolder() / "copied");
    const test::PracticeArchive archive({.objects = {objects}}), other({.objects = {objects}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        OpenFirstPatient(workList);
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));

        auto& locations = program.GetDocument().GetArchiveLocations();
        const DMArchiveLocation& master = *locations.GetMasterArchiveLocation();
        const std::string name = master.GetName();
        DMArchiveLocation renamed = master;
        renamed.SetName("Old PACS");
        locations.UpdateArchiveLocation(master, renamed);
        const DMArchiveLocation successor(name, "127.0.0.1", other.AeTitle(), other.Port(),
                                          ArchiveLocationType::Archive, "", false, 0);
        locations.UpdateArchiveLocation(successor, successor);
        Send({{chest.back()}}, GetParam() ? other : archive);
        const test::ScriptedMessageBoxes reader{platform::IDYES};
        ClickProfile(workList, 1);
        auto& profiles = program.GetDocument().GetPACSProfileManager();
        EXPECT_TRUE(
            test::ProcessEventsUntil([&] { return profiles.GetSelectedProfile() == profiles.GetDefaultProfile(); }));
        EXPECT_EQ(profiles.GetSelectedProfile()->GetArchiveLocation()->GetName(), GetParam() ? name : "Old PACS");

        WaitForImages(); // then the scanner is switched over
        const auto another = [&] {
            auto image = chest.back()();
            image->putAndInsertString(DCM_SOPInstanceUID, "1.2.3");
            return image;
        };
        Send({{another}}, other);
        const test::ScriptedMessageBoxes later{platform::IDNO};
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !later.Texts().empty(); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AStudyIsMarkedAndTheNextPatientOpenedInOneGoAlsoWithASlowArchive) {
    test::PracticeArchive archive({.objects = {samples::Save({samples::CtThorax({.patient = anna, .matrix = 64}),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "slow")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        GetWindow(0).activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&GetWindow(0)));

        archive.Order("fault find delay 1500"); // the program may ask by itself, too
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (auto* const wait = QApplication::activeModalWidget()) {
                user.stop();
                archive.Order("clear");
                QTest::keyClick(wait, Qt::Key_Return, Qt::ControlModifier);
            }
        });
        user.start(10);
        QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier | Qt::ShiftModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Jensen, Bo"); }));
        WaitForImages();
        EXPECT_FALSE(IsDiagnosed());
        Execute(command::PreviousPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Hansen, Anna"); }));
        WaitForImages();
        EXPECT_TRUE(IsDiagnosed());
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
        TypePatientId("D1");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Olsen, Dea"); }));
        waitFor("D1");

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

TEST_F(ReadingJourney, WhereTwoReadFromOneListOfUnreadStudiesEachPatientIsReadOnce) {
    const samples::Patient cid{.id = "C1", .name = "Madsen^Cid"};
    std::vector<samples::Images> images{
        samples::CrThorax({.patient = cid, .number = 2, .date = "20240309", .matrix = 64})};
    for (const auto& patient : {anna, bo, cid, {.id = "D1", .name = "Olsen^Dea"}, {.id = "E1", .name = "Poulsen^Eva"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "shared")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        auto& profile = ListUnreadStudies();
        OpenFirstPatient(workList);
        const auto goOn = [&] { QTest::keyClick(&GetView(0), Qt::Key_Return, Qt::ControlModifier); };
        const auto getNotes = [&] {
            QStringList notes;
            for (const auto* const label : GetWindow(0).statusBar()->findChildren<QLabel*>())
                notes << label->text();
            return notes.join("").toStdString();
        };
        MarkAsColleague("B1");
        MarkAsColleague("C1");
        goOn();
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "C1") << "who has another study";
        EXPECT_THAT(getNotes(), AllOf(HasSubstr("Jensen, Bo (B1)"), Not(HasSubstr("Madsen"))));

        Execute(command::PreviousPatient);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1") << "the user wants to see him";
        EXPECT_THAT(getNotes(), Not(HasSubstr("Jensen")));
        goOn();
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "C1");

        MarkAsColleague("D1");
        MarkAsColleague("E1");
        {
            const test::ScriptedMessageBoxes told{platform::IDOK};
            goOn();
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return !told.Texts().empty(); }));
            EXPECT_THAT(told.Texts(), ElementsAre(EndsWith("Olsen, Dea (D1), Poulsen, Eva (E1)")));
        }
        EXPECT_FALSE(program.GetDocument().AreImagesShownOrComing());

        profile.GetAdHocSearchFilter() = DMSearchFilter();
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(workList).GetRowCount() == 5; }));
        ClickRow(GetList(workList), "Jensen, Bo");
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return program.GetDocument().GetQueries().IsSelectionKnown() &&
                   workList.windowTitle().contains("Jensen, Bo");
        }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        MarkAsColleague("C1", 1);
        goOn();
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "C1") << "this list is not of unread studies";
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoOpensAnOldUnreadStudyIsToldOfANewerOneThatHisListLeavesOut) {
    const test::PracticeArchive archive(
        {.objects = {samples::Save(
             {samples::CrThorax({.patient = anna, .number = 1, .date = "20240311", .matrix = 64}),
              samples::CrThorax({.patient = anna, .number = 2, .date = "20250105", .time = "091200", .matrix = 64})},
             test::SandboxFolder() / "old-unread")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ListUnreadStudies().SetShowQueryResultsOnly(true);
        const auto openFirst = [&](const char* studyDate) {
            ClickProfile(workList, 1);
            EXPECT_TRUE(
                test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsSelectionKnown(); }));
            ClickHangingProtocol(workList, "1 X 1");
            WaitForImages();
            EXPECT_EQ(GetValue(0, tag::StudyDate), studyDate);
            return SeriesStatus(*GetView(0).GetCurrentImage()->GetParent(), program.GetDocument()).newerStudy;
        };
        EXPECT_EQ(openFirst("2025-01-05"), "");
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        EXPECT_EQ(openFirst("2024-03-11"), "CR 05-01-2025 09:12");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoeverGetsAnotherNameWhileHeWaitsInTheListIsFoundAfterARefresh) {
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "C1", .name = "Madsen^Cid"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "renamed")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const auto waitFor = [&](const char* name) {
            EXPECT_TRUE(test::ProcessEventsUntil([&] {
                return program.GetDocument().GetQueries().IsIdle() && workList.windowTitle().contains(name);
            })) << name;
        };
        constexpr int all = 1;
        ClickProfile(workList, all);
        waitFor("Hansen, Anna");
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto ofBo = CreateTreeElement(std::make_unique<DMDataset>(images[1].front()()));
        Correct(DMQCActionEditExpert("", master, *ofBo, level::Patient), "B2", "Jonsen^Bo");

        const test::ScriptedMessageBoxes told{platform::IDOK, platform::IDOK};
        Execute(command::NextPatient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return told.Texts().size() == 1; }));
        ClickRow(GetList(workList), "Jensen, Bo");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return told.Texts().size() == 2; }));
        ClickProfile(workList, all);
        waitFor("Jonsen, Bo");
        Execute(command::NextPatient);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B2");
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

TEST_F(ReadingJourney, WhoeverWasChosenIsTheNextPatientUntilHeHasBeenOpened) {
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "C1", .name = "Madsen^Cid"}})
        images.push_back(samples::CrThorax({.patient = patient, .matrix = 64}));
    test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "chosen")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    const test::ScriptedMessageBoxes told{platform::IDOK, platform::IDOK};
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Hansen, Anna"); }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto expectOpened = [&](const char* name, const char* reason) {
            WaitForImages();
            EXPECT_THAT(GetWindow(0).windowTitle().toStdString(), HasSubstr(name)) << reason;
        };
        const auto failAt = [&](const std::function<void()>& step) {
            const std::size_t count = told.Texts().size();
            archive.Order("fault find status 0xA700"); // also for what is asked in the background
            step();
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return told.Texts().size() > count; }));
            archive.Order("clear");
        };
        failAt([&] { ClickRow(GetList(workList), "Jensen, Bo"); });
        Execute(command::NextPatient);
        expectOpened("Jensen, Bo", "nobody has seen him yet");

        failAt([&] { Execute(command::NextPatient); });
        Execute(command::PreviousPatient);
        expectOpened("Jensen, Bo", "the archive did not answer for the one after him");
        archive.Order("fault find delay 300 times 1");
        Execute(command::NextPatient);
        Execute(command::PreviousPatient);
        expectOpened("Jensen, Bo", "the user had pressed too early");
        archive.Order("fault find delay 300 times 1");
        Execute(command::PreviousPatient);
        Execute(command::NextPatient);
        expectOpened("Jensen, Bo", "the user had pressed the wrong one");

        Execute(command::MarkDiagnosed);
        Execute(command::NextPatient);
        expectOpened("Madsen, Cid", "he follows");
        ClickRow(GetList(workList), "Jensen, Bo");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return workList.windowTitle().contains("Jensen, Bo"); }));
        Execute(command::NextPatient);
        expectOpened("Jensen, Bo", "he was clicked to be looked at again");
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AListGoesOnWhereItWasBeforeSomebodyWasLookedUpInAnother) {
    const auto today = QDate::currentDate().toString("yyyyMMdd").toStdString();
    std::vector<samples::Images> images;
    for (const auto& patient : {anna, bo, {.id = "C1", .name = "Madsen^Cid"}, {.id = "D1", .name = "Olsen^Dea"}})
        images.push_back(samples::CrThorax({.patient = patient, .date = today, .matrix = 64}));
    images.push_back(samples::CrThorax({.patient = bo, .number = 2, .date = "20240311", .matrix = 64}));
    const test::PracticeArchive archive({.objects = {samples::Save(images, test::SandboxFolder() / "lists")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        const auto waitFor = [&](const char* name) {
            EXPECT_TRUE(test::ProcessEventsUntil([&] {
                return program.GetDocument().GetQueries().IsIdle() && workList.windowTitle().contains(name);
            })) << name;
        };
        constexpr int ofToday = 0, all = 1;
        ClickProfile(workList, ofToday);
        waitFor("Hansen, Anna");
        program.GetDocument().GetHangingProtocolManager().SelectHangingProtocol("1 X 1");
        workList.GetActions().Execute(command::NextPatient);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1") << "the list begins with her";
        Execute(command::NextPatient);
        waitFor("Jensen, Bo");
        WaitForImages();
        ClickProfile(workList, all);
        waitFor("Jensen, Bo");
        ClickRow(GetList(workList), "Olsen, Dea");
        waitFor("Olsen, Dea");
        ClickProfile(workList, ofToday);
        for (const char* const reason : {"he was left for another list", "the list was refreshed meanwhile"}) {
            waitFor("Jensen, Bo");
            Execute(command::NextPatient);
            WaitForImages();
            EXPECT_EQ(GetValue(0, tag::PatientID), "B1") << reason;
            ClickProfile(workList, ofToday);
        }
        waitFor("Jensen, Bo");
        ClickRow(GetList(workList, level::Study), 0, Qt::ControlModifier); // a prior one
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return program.GetDocument().GetWorkList().GetSelectedImages().size() == 4; }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        Execute(command::MarkDiagnosed);
        ClickProfile(workList, ofToday);
        waitFor("Jensen, Bo");
        Execute(command::NextPatient);
        waitFor("Madsen, Cid");
        ClickProfile(workList, all);
        waitFor("Olsen, Dea");
        MarkAsFirstReader(program.GetDocument());
        for (const char* const reason : {"the second reader begins with her", "he was interrupted"}) {
            Execute(command::NextPatient);
            WaitForImages();
            EXPECT_EQ(GetValue(0, tag::PatientID), "D1") << reason;
            TypePatientId("A1");
            waitFor("Hansen, Anna");
            WaitForImages();
            ClickProfile(workList, all);
            waitFor("Olsen, Dea");
        }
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

TEST_F(ReadingJourney, AMistypedNumberTakesNothingFromTheScreen) {
    test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        OpenAnna(program, workList, archive);
        DMFrameView& view = GetView(0);
        Execute(command::MeasureLength);
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() - QPoint(60, 40));
        QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() + QPoint(60, 40));

        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
        TypePatientId("A7");
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return boxes.Texts().size() == 1 && program.GetDocument().GetOperations().GetAttributeWriter().IsIdle();
        }));
        archive.Order("fault find status 0xA700");
        TypePatientId("B1");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 2; }));
        archive.Order("clear");
        EXPECT_THAT(boxes.Texts().front(), StartsWith("No data matched your query.\n"));
        EXPECT_TRUE(program.GetDocument().AreImagesShown());
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1");
        EXPECT_EQ(GetView(0).GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
        EXPECT_THAT(GetFirstColumn(GetList(workList)), ElementsAre("Hansen, Anna", "Jensen, Bo"));

        TypePatientId("B1");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetWindow(0).windowTitle().contains("Jensen, Bo"); }));
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "B1");

        TypePatientId("A"); // which nobody has
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return program.GetDocument().GetQueries().IsIdle() &&
                   Matches(ElementsAre("Hansen, Anna"))(GetFirstColumn(GetList(workList)));
        }));
        QTest::keyClick(platform::GetWindowInUse(), Qt::Key_Return);
        EXPECT_FALSE(program.GetDocument().AreImagesShownOrComing());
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

        archive.Order("fault find delay 300 times 1");
        ClickRow(GetList(workList), "Hansen, Anna");
        Execute(command::NextPatient);
        WaitForImages();
        EXPECT_EQ(GetValue(0, tag::PatientID), "A1") << "who was clicked";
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
        const auto undo = [](DMLumedraFrameWnd& window, std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes question(answers);
            window.GetActions().Execute(command::Undo);
            return question.Texts();
        };
        EXPECT_THAT(undo(GetWindow(0), {platform::IDNO}), ElementsAre(HasSubstr("in another image")));
        Execute(command::PreviousImage);
        program.OnCmdMsg(command::ViewWorkList);
        EXPECT_TRUE(QTest::qWaitForWindowActive(&workList));
        EXPECT_THAT(undo(workList, {platform::IDNO}), ElementsAre(HasSubstr("in another image")));
        EXPECT_EQ(overlay->GetAnnotationCount(), 1U);
        GetWindow(0).activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&GetWindow(0)));
        EXPECT_THAT(undo(GetWindow(0), {}), IsEmpty());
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

TEST_F(ReadingJourney, APriorStudyThatIsMovedToAnotherPatientIsNotComparedWithThisOnes) {
    const auto chest = [](int number, const char* date) {
        return samples::CrThorax({.patient = anna, .number = number, .date = date, .matrix = 64});
    };
    test::PracticeArchive archive({.objects = {samples::Save({chest(1, "20240311"), chest(2, "20230311"),
                                                              samples::CrThorax({.patient = bo, .matrix = 64})},
                                                             test::SandboxFolder() / "moved")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        ClickRow(GetList(workList, level::Study), 0, Qt::ControlModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return program.GetDocument().GetQueries().IsSelectionKnown(); }));
        ClickHangingProtocol(workList, "1 X 1");
        WaitForImages();
        const auto view = [&](std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes told(answers);
            workList.GetActions().Execute(command::ViewImages);
            test::ProcessEventsUntil([&] { return !told.Texts().empty(); }, std::chrono::seconds(1));
            return told.Texts();
        };
        const auto mark = [&](std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes told(answers);
            Execute(command::MarkDiagnosed);
            return told.Texts();
        };
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        const auto studies = program.GetDocument().GetWorkList().GetSelectedStudies();
        const auto prior = std::ranges::find(studies, "2023-03-11", [](const auto* study) {
            return study->GetAttributeValue(tag::StudyDate).value_or("");
        });
        auto& priorImage = dynamic_cast<DMImage&>(*(*prior)->GetDescendants(level::Image).front());
        LogIn(archive, master, "Expert=Y");
        Correct(DMQCActionEditExpert("", master, priorImage, level::Patient), "A1", "Hanson^Anna");
        EXPECT_THAT(view({}), IsEmpty());
        EXPECT_THAT(mark({platform::IDNO}), ElementsAre(HasSubstr("Now: Hanson, Anna (A1)")));

        Correct(DMQCActionMove("", master, priorImage, level::Study, false), "C1", "Kim^Minji");
        const auto isPrior =
            AllOf(HasSubstr("Hansen, Anna (A1), study of 11-03-2023"), HasSubstr(": now Kim, Minji (C1)"));
        EXPECT_THAT(view({platform::IDOK}), ElementsAre(isPrior));
        EXPECT_THAT(mark({platform::IDNO}), ElementsAre(isPrior));
        EXPECT_FALSE(IsDiagnosed());
        EXPECT_THAT(mark({platform::IDYES, platform::IDYES}), ElementsAre(isPrior, HasSubstr("Hanson")));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return IsDiagnosed(); }));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoHasReadAStudyThatIsMovedToAnotherPatientLearnsWhoseItIs) {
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
        EXPECT_THAT(told.Texts(), ElementsAre(HasSubstr("Then: Hansen, Anna (A1)\nNow: Kim, Minji (C1)")));
        EXPECT_FALSE(IsDiagnosed());
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhoMeasuresInAnImageThatIsMovedToAnotherPatientIsToldOnceAndNotOfACorrectedName) {
    test::PracticeArchive archive({.objects = {samples::Save({samples::CrThorax({.patient = anna, .matrix = 64})},
                                                             test::SandboxFolder() / "moved-plan")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        OpenFirstPatient(workList);
        auto& view = GetView(0);
        auto& image = *view.GetCurrentImage();
        const auto& writer = program.GetDocument().GetOperations().GetAttributeWriter();
        const auto measure = [&](int y, std::initializer_list<int> answers) {
            const test::ScriptedMessageBoxes told(answers);
            Execute(command::MeasureLength);
            for (const int x : {-60, 60})
                QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center() + QPoint(x, y));
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return writer.IsStoring(image, tag::GraphAttribute); }));
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return writer.IsIdle(); }));
            QApplication::processEvents();
            return told.Texts();
        };
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        Correct(DMQCActionEditExpert("", master, image, level::Patient), "A1", "Larsen^Anne");
        EXPECT_THAT(measure(-60, {}), IsEmpty());
        Correct(DMQCActionMove("", master, image, level::Study, false), "C1", "Kim^Minji");
        EXPECT_THAT(measure(0, {platform::IDOK}),
                    ElementsAre(HasSubstr("Then: Hansen, Anna (A1)\nNow: Kim, Minji (C1)")));
        EXPECT_THAT(measure(60, {}), IsEmpty());
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, WhenOneOfTwoOpenStudiesIsDeletedTheOtherStaysToBeRead) {
    const auto chest = [](int number) {
        return samples::CrThorax({.patient = anna, .number = number, .date = "20240311", .matrix = 64});
    };
    test::PracticeArchive archive({.objects = {samples::Save({chest(1), chest(2)}, test::SandboxFolder() / "two")}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        OpenFirstPatient(workList);
        const std::string deleted = GetValue(0, tag::StudyInstanceUID);
        const auto& master = *program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation();
        LogIn(archive, master, "Expert=Y");
        DMQCActionDelete deletion("", master, *GetView(0).GetCurrentImage(), level::Study);
        deletion.PrepareImageList();
        while (deletion.GetTransactionCount() > 0)
            deletion.Execute();
        const test::ScriptedMessageBoxes told{platform::IDYES, platform::IDOK};
        Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return told.Texts().size() == 2; }));
        WaitForImages();
        EXPECT_THAT(told.Texts(),
                    ElementsAre(HasSubstr("Images that are gone: 2"), HasSubstr("not have the selected study")));
        EXPECT_THAT(GetValue(0, tag::StudyInstanceUID), AllOf(StartsWith("2.25"), Ne(deleted)));
        program.OnCmdMsg(command::ExitWithoutQuestion);
    });
}

TEST_F(ReadingJourney, AStudyOpensAsOthersHaveLeftItSinceItWasListed) {
    const test::PracticeArchive archive({.objects = {SaveAnnaAndBo()}});
    const test::ScriptedDialogs start({Press(platform::IDOK)});
    Run([&](DMLumedraApp& program, DMLumedraFrameWnd& workList) {
        app = &program;
        UseArchive(program, archive);
        ChoosePatient(workList, "Hansen, Anna");
        DMDicomTreeElement sameImage(level::Image);
        sameImage.SetAttribute(
            *program.GetDocument().GetWorkList().GetSelectedImages().front()->FindAttribute(tag::SOPInstanceUID));
        const auto other = std::make_shared<DMLumedraDocObserver>();
        other->StartOperation(OperationType::SetAttributes);
        DMPACSWorkflowProxy::Set(
            sameImage, tag::GraphAttribute, "N\r\nX 12 0 12 9", other,
            {program.GetDocument().GetArchiveLocations().GetMasterArchiveLocation(), nullptr, DMSelectionFilter()});
        other->WaitWhileRunning();

        workList.GetActions().Execute(command::ViewImages);
        WaitForImages();
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return GetView(0).GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationList().size() == 1; }));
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
