#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Errors/MissedMessages.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "Reporting/DMDicomStructuredReport.h"
#include "Reporting/ImageDocument.h"
#include "Reporting/MammoTechReport.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/Desktop.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QAbstractButton>
#include <QLabel>
#include <QTest>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>

using platform::Dialog;
using testing::HasSubstr;
using testing::Not;

namespace {

void Click(const Dialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id)->click();
}

// A mammography on the screen, and the archive that is to keep its reports
class ReportCommandsTest : public testing::Test {
protected:
    explicit ReportCommandsTest(std::vector<std::string> orders = {},
                                samples::Images mammograms = samples::Mammography({.matrix = 64}))
        : images(std::move(mammograms)),
          archive({.objects = {samples::Save({images}, test::SandboxFolder() / "mammography")},
                   .orders = std::move(orders)}) {
        image = station.Show(images).front();
        station.document.SetImagesShown(true);
        station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(&location);
    }
    ~ReportCommandsTest() override {
        station.document.GetPACSProfileManager().GetSelectedProfile()->SetArchiveLocation(nullptr);
    }

    const DMImage& GetReport() const {
        const DMDicomTreeElement& study = *image->GetAncestor(level::Study);
        return dynamic_cast<DMImage&>(*study.GetChildren().back()->GetChildren().front());
    }

    const samples::Images images;
    const test::PracticeArchive archive;
    DMArchiveLocation location{
        "Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0};
    ViewingStation station;
    const DMImage* image;
};

class RefusedReportTest : public ReportCommandsTest {
protected:
    RefusedReportTest() : ReportCommandsTest({"fault store status 0xA700 times 1"}) {}
};

} // namespace

TEST_F(ReportCommandsTest, ARadiologistClassifiesBothBreasts) {
    const test::ScriptedDialogs user({[this](Dialog& dialog) {
        const auto subject = QString::fromStdString(DescribeStudy(*image, station.document.GetDisplaySets()));
        EXPECT_THAT(dialog.findChildren<QLabel*>(), testing::Contains(testing::Property(&QLabel::text, subject)));
        Click(dialog, 5593);
        Click(dialog, platform::IDOK);
        EXPECT_EQ(test::GetFieldNote(dialog), "Choose a classification for the right breast");
        Click(dialog, 5600);
        Click(dialog, 5502);
        QTest::keyClicks(dialog.Control(5748), "<b>Both</b>");
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
    const std::string page = DMDicomStructuredReport(*GetReport().GetDataset()).RenderHtml();
    for (const char* part : {"MAMMOGRAPHY REPORT", "Highly suggestive of malignancy", "Probably benign",
                             "Suspicions, forward to biopsis", "&lt;b&gt;Both&lt;/b&gt;"})
        EXPECT_THAT(page, HasSubstr(part));
}

TEST_F(ReportCommandsTest, ABreastThatIsGoneIsNotClassified) {
    const test::ScriptedDialogs user({[](Dialog& dialog) {
        Click(dialog, 5594); // of the left breast
        Click(dialog, 5602);
        test::SavePicture(dialog, "mammography-report");
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
    const std::string page = DMDicomStructuredReport(*GetReport().GetDataset()).RenderHtml();
    EXPECT_THAT(page, testing::AllOf(HasSubstr("Suspicious abnormality"), HasSubstr("Not examined"),
                                     Not(HasSubstr("Negative"))));
}

TEST_F(ReportCommandsTest, WhoClassifiesABreastOfWhichThereIsNoImageIsAsked) {
    for (DMDicomTreeElement* const mammogram : image->GetAncestor(level::Study)->GetDescendants(level::Image))
        mammogram->SetAttributeValue(tag::ImageLaterality, "L");
    const test::ScriptedDialogs user({[](Dialog& dialog) {
        Click(dialog, 5594); // of the left breast
        Click(dialog, 5599); // of the right one
        const test::ScriptedMessageBoxes questions{platform::IDNO};
        Click(dialog, platform::IDOK);
        EXPECT_THAT(questions.Texts(), testing::ElementsAre(HasSubstr("no image of the right breast")));
        ASSERT_TRUE(dialog.isVisible());
        Click(dialog, 5602);
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
    EXPECT_TRUE(GetReport().GetDataset());
}

TEST_F(ReportCommandsTest, AReportThatTheEndOfTheProgramInterruptsTellsWhichBreastItIsAbout) {
    const test::ScriptedDialogs user({[](Dialog& dialog) {
        Click(dialog, 5594); // of the left breast
        QTest::keyClicks(dialog.Control(5623), "Spiculated");
        dialog.OnInterrupted();
        const test::ScriptedMessageBoxes discards{platform::IDYES};
        Click(dialog, platform::IDCANCEL);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
    const test::ScriptedMessageBoxes nextStarts{platform::IDCANCEL,
                                                platform::IDOK}; // it has ended before he has read it
    for (int start = 0; start < 3; ++start)
        ShowMissedMessages();
    EXPECT_THAT(nextStarts.Texts(),
                testing::Each(testing::AllOf(HasSubstr("CLASSIFICATION LEFT BREAST:\nSuspicious abnormality\n"),
                                             HasSubstr("COMMENTS:\nSpiculated\n"), Not(HasSubstr("RIGHT BREAST")))));
}

TEST(ReportCommands, AReportIsNotWrittenForThePriorStudyByMistake) {
    ViewingStation station;
    const auto take = [](int examination, const char* date) {
        return samples::Images{samples::Mammography({.number = examination, .date = date, .matrix = 64}).front()};
    };
    station.Show(Join(take(1, "20240311"), take(2, "20230311")), 1, 2);
    const test::ScriptedMessageBoxes questions{platform::IDNO, platform::IDNO};
    for (const unsigned report : {command::MammographyRadiologistsReport, command::MammographyTechniciansReport})
        EXPECT_TRUE(station.GetView(1).OnCmdMsg(report, 0, {}));
    EXPECT_THAT(questions.Texts(), testing::Each(HasSubstr("prior study of 11-03-2023")));

    const test::ScriptedDialogs user({[](Dialog& dialog) { Click(dialog, platform::IDCANCEL); }});
    EXPECT_TRUE(station.GetView(0).OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
}

TEST_F(ReportCommandsTest, ASurgeonReportsTheMeasuredHips) {
    DMFrameView& view = station.GetView();
    EXPECT_FALSE(platform::GetCommandState(view, command::HipReport).enabled) << "nothing is measured";
    const TotalHipLandmarks landmarks{{0, 10}, {60, 10}, {10, 20}, {50, 20}, {10, 50}, {50, 50}};
    dynamic_cast<DMAnnotationsOverlay&>(*view.GetState().GetOverlay(OverlayType::Annotations))
        .AddAnnotation(std::make_unique<DMTotalHipMeasurementAnnotation>(landmarks, DMCalibrationInfo(1, 1)));

    const test::ScriptedDialogs user({[](Dialog& dialog) {
        platform::SetControlText(*dialog.Control(5623), "Short neck");
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(view.OnCmdMsg(command::HipReport, 0, {}));
    const std::string page = DMDicomStructuredReport(*GetReport().GetDataset()).RenderHtml();
    for (const char* part : {"Preoperative Total Hip measurements", "Leg Length - Acetabular Component:", "10 mm",
                             "Total Leg Length Difference:", "0 mm", "Short neck"})
        EXPECT_THAT(page, HasSubstr(part));

    dynamic_cast<DMAnnotationsOverlay&>(*view.GetState().GetOverlay(OverlayType::Annotations))
        .AddAnnotation(std::make_unique<DMTotalHipMeasurementAnnotation>(landmarks, DMCalibrationInfo(1, 1)));
    const test::ScriptedMessageBoxes refusal({platform::IDOK});
    EXPECT_TRUE(view.OnCmdMsg(command::HipReport, 0, {}));
    EXPECT_THAT(refusal.Texts(), testing::ElementsAre(HasSubstr("more than one such measurement")));
}

TEST(ReportCommands, HipsThatWereMeasuredBeforeTheirImagesSidesWereCorrectedAreNotReported) {
    auto pelvis = samples::DxPelvis({.matrix = 64});
    pelvis.front() = [make = pelvis.front()] {
        auto image = make();
        image->putAndInsertString(DCM_PatientOrientation, "R\\F");
        return image;
    };
    ViewingStation station;
    station.Show(pelvis);
    DMFrameView& view = station.GetView();
    const TotalHipLandmarks landmarks{{0, 10}, {60, 10}, {10, 20}, {50, 20}, {10, 50}, {50, 50}};
    dynamic_cast<DMAnnotationsOverlay&>(*view.GetState().GetOverlay(OverlayType::Annotations))
        .AddAnnotation(std::make_unique<DMTotalHipMeasurementAnnotation>(landmarks, DMCalibrationInfo(1, 1)));
    const test::ScriptedMessageBoxes refusal{platform::IDOK};
    EXPECT_TRUE(view.OnCmdMsg(command::HipReport, 0, {}));
    EXPECT_THAT(refusal.Texts(), testing::ElementsAre(HasSubstr("right and left would be exchanged")));
}

TEST_F(RefusedReportTest, TheUserIsToldWhichReportIsNotStored) {
    const test::ScriptedDialogs user({[](Dialog& dialog) {
        Click(dialog, 5593);
        Click(dialog, 5600);
        const test::ScriptedMessageBoxes refusal({platform::IDOK});
        Click(dialog, platform::IDOK);
        EXPECT_THAT(refusal.Texts(), testing::ElementsAre(testing::AllOf(
                                         HasSubstr("Mammography Radiologists report could not be stored"),
                                         testing::Not(HasSubstr("unavailable")))));
        EXPECT_TRUE(dialog.isVisible());
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyRadiologistsReport, 0, {}));
    EXPECT_TRUE(GetReport().GetDataset());
}

TEST_F(RefusedReportTest, ATechniciansReportIsNotLost) {
    const auto choose = [](int type) {
        return [=](Dialog& dialog) {
            Click(dialog, platform::IDOK);
            EXPECT_TRUE(dialog.isVisible()) << "nothing is chosen";
            Click(dialog, type);
            Click(dialog, platform::IDOK);
        };
    };
    const test::ScriptedDialogs user({[&](Dialog& dialog) {
        Click(dialog, platform::IDOK);
        EXPECT_EQ(test::GetFieldNote(dialog), "Please enter report data, or press cancel.");
        Click(dialog, 5582);

        QWidget& drawing = *dialog.Control(5895);
        const auto click = [&](Qt::MouseButton button, int x, int y) {
            QTest::mouseClick(&drawing, button, {}, {drawing.width() * x / 100 + 1, drawing.height() * y / 100 + 1});
        };
        const test::ScriptedDialogs types({choose(5842), choose(5736)});
        click(Qt::LeftButton, 30, 70);
        click(Qt::LeftButton, 60, 20);
        click(Qt::RightButton, 60, 20);
        const test::ScriptedMessageBoxes refusal({platform::IDOK});
        Click(dialog, platform::IDOK);
        EXPECT_THAT(refusal.Texts(), testing::ElementsAre(HasSubstr("could not be stored")));
        Click(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::MammographyTechniciansReport, 0, {}));
    EXPECT_TRUE(GetReport().IsMammoTechnicianReport());
    const auto report = MammoTechReport::Parse(GetReport().GetAttributeValue(tag::TextValue).value_or(""));
    ASSERT_TRUE(report);
    EXPECT_TRUE(report->findings[0].isRight);
    EXPECT_EQ(report->markers, (std::vector<DMMammoMarker>{{30, 70, 'S'}}));
}
