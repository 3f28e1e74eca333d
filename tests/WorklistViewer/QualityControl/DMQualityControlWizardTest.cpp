#include "WorklistViewer/QualityControl/DMQualityControlWizard.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/NativePath.h"
#include "Reporting/DMKODataset.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "Support/ForeignArchive.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionImport.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/Actions/PersonalData.h"
#include "WorklistViewer/QualityControl/Actions/UnfinishedChange.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/Dialogs/DMEditDialog.h"
#include "WorklistViewer/QualityControl/Dialogs/ElementTable.h"
#include "WorklistViewer/QualityControl/LogIn.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

#include <QDate>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QScrollBar>
#include <QTest>
#include <dcmtk/dcmdata/dctk.h>

#include <fstream>

using namespace quality_control;
using platform::Dialog;
using platform::GetControlText;
using platform::SetControlText;
using test::ScriptedDialogs;
using test::ScriptedMessageBoxes;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

int FindField(const DMQCActionEditExpert& edit, std::uint32_t tag) { // for the new value
    constexpr int rowsOfPage = 14;
    const auto& offered = edit.GetEditableAttributes();
    const auto row = static_cast<int>(std::ranges::find(offered, tag, &DMDicomTag::tag) - offered.begin());
    return newPatientId + row % rowsOfPage + row / rowsOfPage * 1000;
}

// An expert is logged in.
class DMQualityControlWizardTest : public QualityControlTest {
protected:
    DMQualityControlWizardTest() {
        document.OnNewDocument();
        auto& locations = document.GetArchiveLocations(); // the work list asks anew after each change
        locations.UpdateArchiveLocation(*locations[0], location);
        auto& profiles = document.GetPACSProfileManager();
        profiles.SelectProfile(profiles.GetProfileByName("Local All Archive"));
        LogIn(archive, location, "Expert=Y");
    }

    void Run(DMQCAction& action, std::vector<Step> steps) {
        const ScriptedDialogs user(std::move(steps));
        DMQualityControlWizard(action, document).Execute();
        EXPECT_FALSE(document.IsWorkListInUse());
    }

    // After a change the work list asks the archive anew. What a device sends again meanwhile would be missing there.
    void WaitForWorkList() {
        QCoreApplication::processEvents();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetQueries().IsIdle(); }));
    }

    const EmptySettings settings;
    DMLumedraDoc document;
};

struct Order {
    std::string patientId, sex, accessionNumber, referringPhysician;
};

// Planned for another day than that of the study.
void WriteOrder(const Order& order, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    DcmFileFormat file;
    DcmDataset& entry = *file.getDataset();
    entry.putAndInsertString(DCM_PatientID, order.patientId.c_str());
    entry.putAndInsertString(DCM_PatientName, "LATZ^LOLA");
    entry.putAndInsertString(DCM_PatientSex, order.sex.c_str());
    entry.putAndInsertString(DCM_AccessionNumber, order.accessionNumber.c_str());
    entry.putAndInsertString(DCM_ReferringPhysicianName, order.referringPhysician.c_str());
    DcmItem* step = nullptr;
    entry.findOrCreateSequenceItem(DCM_ScheduledProcedureStepSequence, step);
    step->putAndInsertString(DCM_ScheduledProcedureStepStartDate, "20240120");
    file.saveFile((folder / "entry").c_str(), EXS_LittleEndianExplicit);
}

// In the dialog that looks for the target
Step Find(const std::string& patientId) {
    return [=](Dialog& dialog) {
        SetControlText(*dialog.Control(patientIdToFind), patientId);
        QTest::keyClick(dialog.Control(patientIdToFind), Qt::Key_Return); // asks, and does not end the dialog
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
        EXPECT_TRUE(dialog.Control<ElementTable>(matches)->GetCurrent());
        Click(platform::IDOK)(dialog);
    };
}

samples::ImageMaker Comment(const samples::ImageMaker& makeImage, const std::string& text) {
    return [=] {
        const auto image = CreateTreeElement(std::make_unique<DMDataset>(makeImage()));
        DMKODataset comment(*image);
        comment.SetDocumentContent(text, "", -1);
        comment.Create();
        return std::make_unique<DcmDataset>(*comment.GetDcmDataset());
    };
}

// Waits for nothing.
class ImpatientUser : QTimer {
public:
    ImpatientUser() {
        callOnTimeout([] {
            if (auto* const window = QApplication::activeModalWidget(); window && window->findChild<QProgressBar*>())
                window->close();
        });
        start(20);
    }
};

} // namespace

TEST_F(DMQualityControlWizardTest, AMisspeltNameIsSeenOldAndNewBeforeItIsCorrected) {
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Patient);
    const auto check = [&](Dialog& dialog) {
        EXPECT_EQ(GetControlText(*dialog.Control(firstOriginal)), "Hansen^Anna"); // what changes comes first
        EXPECT_EQ(GetControlText(*dialog.Control(newPatientId)), "Hansen^Anne");
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)), HasSubstr("6 images in 4 series of 2 studies"));
        EXPECT_TRUE(document.IsWorkListInUse());
        EXPECT_THROW(DMQualityControlWizard(edit, document).Execute(), DMException);
        Click(writeButton)(dialog);
    };
    Run(edit, {Enter(newPatientName, "Hansen^Anne", nextButton), check, WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientName}), ElementsAre("Berg^Bo", "Hansen^Anne", "Hansen^Anne"));
}

TEST_F(DMQualityControlWizardTest, WhoHasReadAStudyIsToBeToldOfWhatIsCorrectedOrDeletedInIt) {
    DMImage& image = *GetImages("B1")[0];
    DMDicomTreeElement& study = *image.GetAncestor(level::Study);
    document.MarkDiagnosed(study, true);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetOperations().GetAttributeWriter().IsIdle(); }));
    study.SetAttributeValue(tag::Diagnosed, "N"); // as it was listed before
    const auto expect = [](const testing::Matcher<const std::string&>& text) {
        return [=](Dialog& dialog) {
            EXPECT_THAT(GetControlText(*dialog.Control(commandText)), text);
            Click(platform::IDCANCEL)(dialog);
        };
    };
    const auto reading = HasSubstr("The study has been marked as diagnosed");
    DMQCActionEditExpert correction("", location, image, level::Patient);
    Run(correction, {Enter(newPatientName, "Berg^Bob", nextButton), expect(testing::Not(reading))});
    DMQCActionMove move("", location, image, level::Study, false);
    Run(move, {Find("A1"), Click(nextButton), expect(reading)});
    DMQCActionEditExpert sides("", location, DMQCAction::Images{&image});
    Run(sides, {Enter(newPatientOrientation, "R\\F", nextButton), expect(reading)});
    DMQCActionEditExpert description("", location, image, level::Study);
    Run(description, {Enter(newStudyDescription, "Left knee", nextButton), expect(reading)});
    DMQCActionDelete deletion("", location, DMQCAction::Images{&image});
    Run(deletion, {expect(reading)});
}

TEST_F(DMQualityControlWizardTest, WhoCorrectsSeveralViewsHearsThatTheyLoseWhatTellsThemApart) {
    const auto warning = HasSubstr("The images differ in PatientOrientation");
    const auto correct = [&](const Images& views, const std::string& originals, const auto& expected) {
        DMQCActionEditExpert edit("", location, views);
        const auto check = [&](Dialog& dialog) {
            EXPECT_EQ(GetControlText(*dialog.Control(firstOriginal)), originals);
            EXPECT_THAT(GetControlText(*dialog.Control(commandText)), expected);
            Click(platform::IDCANCEL)(dialog);
        };
        Run(edit, {Enter(newPatientOrientation, "R\\F", nextButton), check});
    };
    const auto views = GetImages("B1");
    correct(views, "L\\F, P\\F", warning);
    correct({views[0]}, "L\\F", testing::Not(warning));
}

TEST_F(DMQualityControlWizardTest, OfSeveralPeopleWithoutAnIdTheLastStepNamesTheStudyOfTheOneWhoGetsIt) {
    const samples::Patient unknown{.id = "NONE", .name = "Unknown"};
    for (const int number : {1, 2})
        Store(samples::CrThorax(
                  {.patient = unknown, .number = number, .time = "10" + std::to_string(number) + "000", .matrix = 16}),
              {{tag::PatientID, ""}});
    QueryWorkList();
    DMImage& image = *GetImages("", 1)[0];
    const std::string minute = GetStoredValue(image, tag::StudyTime).substr(2, 2);
    DMQCActionEditExpert edit("", location, image, level::Patient);
    const auto check = [&](Dialog& dialog) {
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)),
                    HasSubstr("Unknown, study of 11-03-2024 10:" + minute));
        Click(platform::IDCANCEL)(dialog);
    };
    Run(edit, {Enter(newPatientId, "C1", nextButton), check});
}

TEST_F(DMQualityControlWizardTest, WhoMovesAStudyOfTodayIsToldThatItMayNotBeComplete) {
    const std::string today = QDate::currentDate().toString("yyyyMMdd").toStdString();
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Today^Tim"}, .date = today, .matrix = 16}));
    QueryWorkList();
    document.MarkDiagnosed(*GetImages("C1")[0]->GetAncestor(level::Study), true);
    for (const std::string id : {"B1", "C1"}) {
        DMQCActionMove move("", location, *GetImages(id)[0], level::Study, false);
        const auto check = [&](Dialog& dialog) {
            const auto& text = dynamic_cast<const QPlainTextEdit&>(*dialog.Control(commandText));
            EXPECT_EQ(GetControlText(text).find("still to come") != std::string::npos, id == "C1");
            EXPECT_EQ(text.verticalScrollBar()->maximum(), 0) << "not all is seen: " << GetControlText(text);
            Click(platform::IDCANCEL)(dialog);
        };
        Run(move, {Find("A1"), Click(nextButton), check});
    }
}

TEST_F(DMQualityControlWizardTest, WhoNamesAnEmergencyOfTodayIsToldThatTheNextImagesDoNotKnowIt) {
    for (const std::string id : {"", "TEMP1"}) {
        const QDate date = QDate::currentDate().addDays(id.empty() ? 0 : 1); // the clock of one device is wrong
        Store(samples::CrThorax({.patient = {.id = "NONE" + id, .name = "Unknown"},
                                 .date = date.toString("yyyyMMdd").toStdString(),
                                 .matrix = 16}),
              {{tag::PatientID, id}});
    }
    QueryWorkList();
    for (const std::string id : {"", "TEMP1", "B1"}) {
        DMQCActionEditExpert edit("", location, *GetImages(id)[0], level::Patient);
        const auto check = [&](Dialog& dialog) {
            const std::string text = GetControlText(*dialog.Control(commandText));
            EXPECT_EQ(text.find("still to come") != text.npos, id != "B1") << id << ": " << text;
            Click(platform::IDCANCEL)(dialog);
        };
        Run(edit, {Enter(newPatientId, "C1", nextButton), check});
    }
    DMQCActionEditExpert edit("", location, *GetImages("TEMP1")[0], level::Patient);
    const auto check = [](Dialog& dialog) {
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)), HasSubstr("have the former data"));
        Click(platform::IDCANCEL)(dialog);
    };
    Run(edit, {Enter(FindField(edit, tag::PatientBirthDate), "01-02-1980", nextButton), check});
}

TEST_F(DMQualityControlWizardTest, ANameThatIsCorrectedInAStudyChangesInAllAndThatIsSaid) {
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Study);
    const auto check = [](Dialog& dialog) {
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)), HasSubstr("all that the archive has of the patient"));
        Click(writeButton)(dialog);
    };
    Run(edit, {Enter(newPatientName, "Hansen^Anne", nextButton), check, WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientName}), ElementsAre("Berg^Bo", "Hansen^Anne", "Hansen^Anne"));
}

TEST_F(DMQualityControlWizardTest, WhatWasTypedIsThereAgainAfterARefusalAndOnTheWayBack) {
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Patient);
    const auto expectName = [](const std::string& name, const Step& next) {
        return [=](Dialog& dialog) {
            EXPECT_EQ(GetControlText(*dialog.Control(newPatientName)), name);
            next(dialog);
        };
    };
    const ScriptedMessageBoxes refusal{platform::IDOK};
    const auto typeAnew = [](Dialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "Hansen^Anne");
        Click(nextButton)(dialog);
    };
    Run(edit, {Enter(newPatientName, "Hansen^*", nextButton), expectName("Hansen^*", typeAnew), Click(backButton),
               expectName("Hansen^Anne", Click(platform::IDCANCEL))});
    EXPECT_THAT(refusal.Texts(), ElementsAre(HasSubstr("wildcard")));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientName}), ElementsAre("Berg^Bo", "Hansen^Anna", "Hansen^Anna"));
}

TEST_F(DMQualityControlWizardTest, EndsWhenTheProgramEndsAndClosesTheDialog) {
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Patient);
    const ScriptedMessageBoxes refusal{platform::IDOK};
    const auto endProgram = [](Dialog& dialog) { dialog.EndDialog(platform::IDCANCEL); };
    Run(edit, {Enter(newPatientName, "Hansen^*", nextButton), endProgram});
    EXPECT_THAT(refusal.Texts(), testing::SizeIs(1)) << "after which the dialog came again";

    archive.Order("fault delete delay 200");
    DMQCActionDelete deletion("", location, GetImages("A1"));
    Run(deletion, {Click(platform::IDOK), endProgram});
    const ScriptedMessageBoxes nextStart{platform::IDOK};
    TellUnfinishedChanges();
    TellUnfinishedChanges();
    EXPECT_THAT(nextStart.Texts(), ElementsAre(AllOf(HasSubstr("Hansen, Anna"), HasSubstr("4 images"))));
}

TEST_F(DMQualityControlWizardTest, ASeriesGoesToThePatientThatTheUserHasFound) {
    DMQCActionMove move("", location, *GetImages("A1", 1)[0], level::Series, false);
    const auto check = [](Dialog& dialog) {
        for (const auto* const label : dialog.findChildren<QLabel*>())
            EXPECT_NE(label->text(), "(not known)") << "the image tells what the archive's answers do not have";
        Click(writeButton)(dialog);
    };
    Run(move, {Find("B1"), Click(nextButton), check, WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID}), ElementsAre("A1", "A1", "B1", "B1"));
}

// Such as that of a stay, or of an order for several examinations.
TEST_F(DMQualityControlWizardTest, StudiesOfTwoDaysBecomeOneOnlyWhenTheUserHasFoundTheTarget) {
    const std::string number = GetStoredValue(*GetImages("B1")[0], tag::AccessionNumber);
    const auto moveToBo = [&](const std::string& ownNumber, const Step& find, const Step& check) {
        Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .date = "20240111", .matrix = 16}),
              {{tag::AccessionNumber, ownNumber}});
        QueryWorkList();
        DMQCActionMove move("", location, *GetImages("C1")[0], level::Study, false);
        Run(move, {find, Click(nextButton), check, WaitForEnd});
        WaitForWorkList();
        return AskArchive("STUDY", {tag::PatientID}).size();
    };
    const auto findStudy = [&](Dialog& dialog) {
        Click(studyToFind)(dialog);
        Enter(accessionNumberToFind, number, searchByAccessionNumber)(dialog);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
        Click(platform::IDOK)(dialog);
    };
    const auto expectDateOfTarget = [](Dialog& dialog) {
        std::set<std::string> changes;
        for (const auto* const label : dialog.findChildren<QLabel*>())
            if (label->font().bold())
                changes.insert(label->text().toStdString());
        EXPECT_THAT(changes, Contains("20240311"));
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)), HasSubstr("The target study has"));
        Click(writeButton)(dialog);
    };
    const auto studies = AskArchive("STUDY", {tag::PatientID}).size();
    EXPECT_EQ(moveToBo("OTHER", findStudy, expectDateOfTarget), studies);
    EXPECT_EQ(moveToBo(number, Find("B1"), Click(writeButton)), studies + 1);
}

// Its device was still sending when the user gave the first ones to the order.
TEST_F(DMQualityControlWizardTest, TheRestOfAnExaminationFollowsTheOthers) {
    const auto images = samples::CrThorax({.patient = {.id = "C1", .name = "Wrong^Wilma"}, .matrix = 16});
    const auto studies = AskArchive("STUDY", {tag::PatientID}).size();
    for (const auto& image : images) {
        Store({image});
        QueryWorkList();
        DMQCActionMove move("", location, *GetImages("C1")[0], level::Study, false);
        Run(move, {Find("B1"), Click(nextButton), Click(writeButton), WaitForEnd});
        WaitForWorkList();
        EXPECT_EQ(AskArchive("STUDY", {tag::PatientID}).size(), studies + 1);
    }
}

TEST_F(DMQualityControlWizardTest, WhoDoesNotWaitForAnImageOfThePatientGetsWhatTheArchiveHasAnsweredAndWhatHeHasTyped) {
    DMQCActionMove move("", location, *GetImages("A1")[0], level::Study, false);
    const auto findBo = [&](Dialog& dialog) {
        Enter(patientIdToFind, "B1", searchByPatientId)(dialog);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
        archive.Order("fault image silence");
        const ImpatientUser user;
        Click(platform::IDOK)(dialog);
    };
    const auto type = [&](Dialog& dialog) {
        QTest::keyClicks(dialog.Control(newStudyDescription), " of Bo");
        const ScriptedDialogs search({findBo});
        Click(findButton)(dialog);
        EXPECT_EQ(GetControlText(*dialog.Control(newPatientName)), "Berg^Bo");
        EXPECT_THAT(GetControlText(*dialog.Control(newStudyDescription)), testing::EndsWith(" of Bo"));
        Click(platform::IDCANCEL)(dialog);
    };
    Run(move, {Click(platform::IDCANCEL), type});
}

TEST_F(DMQualityControlWizardTest, WhoDoesNotWaitForTheLastStepGoesBackToWhatHeHasTyped) {
    DMQCActionEditExpert edit("", location, GetImages("B1"));
    std::optional<ImpatientUser> user;
    const auto type = [&](Dialog& dialog) {
        archive.Order("fault image silence");
        user.emplace();
        Enter(newPatientOrientation, "R\\F", nextButton)(dialog);
    };
    const auto expectTyped = [](Dialog& dialog) {
        EXPECT_EQ(GetControlText(*dialog.Control(newPatientOrientation)), "R\\F");
        Click(platform::IDCANCEL)(dialog);
    };
    Run(edit, {type, expectTyped});
}

TEST_F(DMQualityControlWizardTest, ANameOfWhichTheArchiveLacksLettersDoesNotReplaceThatOfTheImages) {
    for (const samples::Patient& patient : {samples::Patient{.id = "C1", .name = "Dvoák^Jií"}, {"C2", "^"}})
        Store(samples::CrThorax({.patient = patient, .matrix = 16}));
    Store(samples::CrThorax(
        {.patient = {.id = "CD", .name = "Dvořák^Jiří", .characterSet = "ISO_IR 192"}, .matrix = 16}));
    QueryWorkList();
    for (const std::string id : {"C1", "C2"}) {
        DMQCActionImport import("", location, GetImages("CD"));
        const auto takeOver = [&](Dialog& dialog) {
            const ScriptedDialogs search({Find(id)});
            Click(findButton)(dialog);
            EXPECT_EQ(GetControlText(*dialog.Control(newPatientId)), id);
            EXPECT_EQ(GetControlText(*dialog.Control(newPatientName)), "Dvořák^Jiří");
            Click(platform::IDCANCEL)(dialog);
        };
        Run(import, {takeOver});
    }
}

TEST_F(DMQualityControlWizardTest, ImagesOfADiscGetAllLettersOfANameThatTheArchiveCannotTell) {
    const samples::Patient known{.id = "CZ1", .name = "Dvořák^Jiří", .characterSet = "ISO_IR 192"};
    const auto folder =
        samples::Save({samples::CrThorax({.patient = known, .matrix = 16})}, test::SandboxFolder() / "cz");
    const int port = test::FreePort();
    InitDicomNetwork(port, "WS");
    const test::ForeignArchive orthanc(test::ForeignArchive::Maker::Orthanc, {{"WS", port}}, folder);
    const DMArchiveLocation master("Master", "127.0.0.1", orthanc.AeTitle(), orthanc.Port(),
                                   ArchiveLocationType::Archive, "", true, 0);
    Store(samples::CrThorax({.patient = {.id = "FOREIGN8", .name = "DVORAK^JIRI"}, .number = 2, .matrix = 16}));
    QueryWorkList();
    DMQCActionImport import("", master, GetImages("FOREIGN8"));
    const auto find = [](Dialog& dialog) {
        Enter(patientIdToFind, "CZ1", searchByPatientId)(dialog);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
        Click(platform::IDOK)(dialog);
    };
    const auto takeOver = [&](Dialog& dialog) {
        const ScriptedDialogs search({find});
        Click(findButton)(dialog);
        Click(nextButton)(dialog);
    };
    const ScriptedDialogs user({takeOver});
    DMEditDialog edit(import, document.GetDicomNetwork().GetMwlServerLocation());
    edit.DoModal();
    import.SetModifiedAttributes(edit.GetNewValues());
    EXPECT_TRUE(import.IsValid()) << import.GetHint();
    EXPECT_EQ(import.GetModifiedAttributes().FindAttribute(tag::PatientName)->GetValue(), "Dvořák^Jiří");
    DMDicomTasking::DestroyInstance(); // Orthanc waits for the end of connections
}

TEST_F(DMQualityControlWizardTest, AnEmergencyOfADiscGetsNoIdThatTheDirectoryOfTheDiscHasInvented) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Unbekannt"}, .matrix = 16}), {{tag::PatientID, ""}});
    QueryWorkList();
    const auto images = GetImages("");
    DMQCActionImport import("", location, images);
    import.LoadValues(images);
    images.front()->GetAncestor(level::Patient)->SetAttributeValue(tag::PatientID, "DCMTKPAT000000");
    const auto expectNone = [](Dialog& dialog) {
        EXPECT_EQ(GetControlText(*dialog.Control(newPatientId)), "");
        Click(nextButton)(dialog);
    };
    const ScriptedMessageBoxes refusal{platform::IDOK};
    Run(import, {expectNone, Click(platform::IDCANCEL)});
    EXPECT_THAT(refusal.Texts(), ElementsAre(HasSubstr("no patient ID")));
}

TEST_F(DMQualityControlWizardTest, OfThePatientsStudiesTheOneWithTheNumberIsChosen) {
    const DMImage& there = *GetImages("A1", 1)[0];
    const auto number = GetStoredValue(there, tag::AccessionNumber);
    document.MarkDiagnosed(*there.GetAncestor(level::Study), true);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.GetOperations().GetAttributeWriter().IsIdle(); }));
    DMQCActionMove move("", location, *GetImages("B1")[0], level::Series, false);
    const auto findStudy = [&](Dialog& dialog) {
        Click(studyToFind)(dialog);
        SetControlText(*dialog.Control(accessionNumberToFind), number);
        Click(searchByAccessionNumber)(dialog);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
        auto* const table = dialog.Control<ElementTable>(matches);
        ASSERT_EQ(table->topLevelItemCount(), 2);
        EXPECT_EQ(GetStoredValue(*table->GetCurrent(), tag::AccessionNumber), number);
        Click(platform::IDOK)(dialog);
    };
    const auto check = [&](Dialog& dialog) {
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)),
                    AllOf(testing::ContainsRegex("The target study has .* of 1 study already: .*Hansen, Anna"),
                          HasSubstr("It has been marked as diagnosed"), HasSubstr("Archive: " + location.GetName())));
        Click(platform::IDCANCEL)(dialog);
    };
    Run(move, {findStudy, Click(nextButton), check});
}

TEST_F(DMQualityControlWizardTest, NobodyIsChosenWhoseNumberOnlyBeginsAsTyped) {
    const auto number = GetStoredValue(*GetImages("A1", 1)[0], tag::AccessionNumber);
    const auto beginning = number.substr(0, number.size() - 1);
    DMQCActionMove move("", location, *GetImages("B1")[0], level::Study, false);
    const auto find = [&](Dialog& dialog) {
        const auto* const table = dialog.Control<ElementTable>(matches);
        for (const auto& [edit, typed, button, isFound] :
             {std::tuple(patientIdToFind, std::string("A"), searchByPatientId, false),
              {patientIdToFind, "A1", searchByPatientId, true},
              {accessionNumberToFind, beginning, searchByAccessionNumber, false},
              {accessionNumberToFind, number, searchByAccessionNumber, true}}) {
            Enter(edit, typed, button)(dialog);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return table->topLevelItemCount() == 1; }));
            EXPECT_EQ(table->GetCurrent() != nullptr, isFound) << typed;
        }
        Click(platform::IDCANCEL)(dialog);
    };
    Run(move, {find, Click(platform::IDCANCEL)});
}

TEST_F(DMQualityControlWizardTest, AStudyThatComesToItsOrderKeepsItsDayAndWhatTheOrderDoesNotTell) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola", .birthDate = "", .sex = "F"},
                             .date = "20240115",
                             .matrix = 16}),
          {{tag::ReferringPhysicianName, "Referrer^Robin"}});
    const auto folder = test::SandboxFolder() / "orders";
    const test::PracticeArchive server({.worklist = folder, .aeTitle = "WORKLIST"});
    document.GetDicomNetwork().SetMwlServerLocation(
        {"", "localhost", "WORKLIST", server.Port(), ArchiveLocationType::WorklistServer, "", false, 0});
    std::string patientId = "C1";
    const auto giveTo = [&](const Order& order) {
        WriteOrder(order, folder);
        QueryWorkList();
        DMQCActionMove move("", location, *GetImages(patientId)[0], level::Study, false);
        const auto find = [&](Dialog& dialog) {
            Click(workListServer)(dialog);
            Enter(patientIdToFind, order.patientId, searchByPatientId)(dialog);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(platform::IDOK)->isEnabled(); }));
            Click(platform::IDOK)(dialog);
        };
        Run(move, {find, Click(nextButton), Click(writeButton), WaitForEnd});
        patientId = order.patientId;
        return AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::StudyDate, tag::AccessionNumber,
                                    tag::ReferringPhysicianName, tag::PatientSex});
    };
    EXPECT_THAT(giveTo({"C1", "F", "ORDER1", ""}), Contains("C1 Latz^Lola 20240115 ORDER1 Referrer^Robin F"));
    EXPECT_THAT(giveTo({"C1", "F", "ORDER2", "Order^Olga"}), Contains("C1 Latz^Lola 20240115 ORDER2 Order^Olga F"));
    EXPECT_THAT(giveTo({"C2", "", "", ""}), Contains("C2 LATZ^LOLA 20240115   "))
        << "sex and doctor were another patient's";
}

// The archive does not know whose an order is before there are images. A wrong ID alone makes nobody another person.
TEST_F(DMQualityControlWizardTest, WhoGivesAStudyTheOrderOfAnotherPatientReadsIt) {
    const auto folder = test::SandboxFolder() / "orders";
    WriteOrder({"C1", "F", "ORDER1", ""}, folder); // of Lola Latz
    const test::PracticeArchive server({.worklist = folder, .aeTitle = "WORKLIST"});
    document.GetDicomNetwork().SetMwlServerLocation(
        {"", "localhost", "WORKLIST", server.Port(), ArchiveLocationType::WorklistServer, "", false, 0});
    const auto takeOrder = [](Dialog& dialog) {
        const auto find = [](Dialog& search) {
            Click(workListServer)(search);
            Find("C1")(search);
        };
        const ScriptedDialogs search({find});
        Click(findButton)(dialog);
        Click(nextButton)(dialog);
    };
    const auto edit = [&](const std::string& id, const std::string& name, std::vector<Step> steps) {
        Store(samples::CrThorax({.patient = {.id = id, .name = name, .birthDate = "", .sex = "F"}, .matrix = 16}));
        QueryWorkList();
        DMQCActionEditExpert action("", location, *GetImages(id)[0], level::Study);
        Run(action, std::move(steps));
    };
    const auto expect = [](const testing::Matcher<const std::string&>& text) {
        return [=](Dialog& dialog) {
            EXPECT_THAT(GetControlText(*dialog.Control(commandText)), text);
            Click(platform::IDCANCEL)(dialog);
        };
    };
    edit("C2", "Latz^Lola", {takeOrder, expect(testing::Not(HasSubstr("another patient")))});
    edit("C3", "Wrong^Wilma",
         {takeOrder, expect(AllOf(HasSubstr("that of another patient: Latz, Lola"), HasSubstr("with Wrong, Wilma")))});
}

// The scanner may have taken the right number under the wrong patient, and a referrer sends many.
TEST_F(DMQualityControlWizardTest, AMovedSeriesKeepsNumberAndReferrerOnlyWhenTheUserHasChosenTheSameAgain) {
    Store(
        samples::CtThorax({.patient = {.id = "C1", .name = "Wrong^Wilma", .birthDate = "", .sex = "F"}, .matrix = 16}),
        {{tag::AccessionNumber, "ORDER1"}, {tag::ReferringPhysicianName, "Referrer^Robin"}});
    QueryWorkList();
    const auto folder = test::SandboxFolder() / "orders";
    WriteOrder({"C2", "F", "ORDER1", "Referrer^Robin"}, folder);
    const test::PracticeArchive server({.worklist = folder, .aeTitle = "WORKLIST"});
    document.GetDicomNetwork().SetMwlServerLocation(
        {"", "localhost", "WORKLIST", server.Port(), ArchiveLocationType::WorklistServer, "", false, 0});

    const auto findOrder = [](int level) {
        return [=](Dialog& dialog) {
            Click(workListServer)(dialog);
            Click(level)(dialog);
            Find("C2")(dialog);
        };
    };
    const auto type = [](int field, const char* text) {
        return [=](Dialog& dialog) {
            auto* const edit = dialog.Control<QLineEdit>(field);
            edit->selectAll();
            QTest::keyClicks(edit, text);
        };
    };
    constexpr int originalReferrer = firstOriginal + newStudyDescription + 1 - newPatientId;
    const struct {
        Step find;
        std::vector<Step> edit;
        bool keepsNumber, keepsReferrer;
    } cases[] = {
        {findOrder(patientToFind), {}, false, false},
        {Click(platform::IDCANCEL), {type(newPatientId, "C2")}, false, false},
        {Click(platform::IDCANCEL), {type(newPatientId, "C2"), type(newAccessionNumber, "ORDER1")}, true, false},
        {Click(platform::IDCANCEL),
         {type(newPatientId, "C2"), Click(originalReferrer), Click(transferOriginal)},
         false,
         true},
        {findOrder(studyToFind), {}, true, true},
    };
    DMImage& image = *GetImages("C1").back();
    for (const auto& [find, edit, keepsNumber, keepsReferrer] : cases) {
        DMQCActionMove move("", location, image, level::Series, true);
        const auto editAll = [&](Dialog& dialog) {
            for (const Step& step : edit)
                step(dialog);
            Click(nextButton)(dialog);
        };
        Run(move, {find, editAll, Click(platform::IDCANCEL)});
        EXPECT_EQ(move.IsModified(tag::AccessionNumber), !keepsNumber);
        EXPECT_EQ(move.IsModified(tag::ReferringPhysicianName), !keepsReferrer);
    }
    DMQCActionMove move("", location, image, level::Series, true);
    Run(move, {findOrder(studyToFind), Click(nextButton), Click(writeButton), WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::AccessionNumber, tag::ReferringPhysicianName}),
                Contains("C2 ORDER1 Referrer^Robin"));
}

TEST_F(DMQualityControlWizardTest, AnOrderStandsForItsStudyUnlessTheUserWantsOnlyThePatient) {
    document.GetDicomNetwork().SetMwlServerLocation(
        {"", "localhost", "WORKLIST", 104, ArchiveLocationType::WorklistServer, "", false, 0});
    DMQCActionMove change("", location, *GetImages("B1")[0], level::Study, true);
    const auto choose = [](Dialog& dialog) {
        const auto isChosen = [&](int button) { return dialog.Control<QAbstractButton>(button)->isChecked(); };
        EXPECT_TRUE(isChosen(workListServer) && isChosen(studyToFind));
        Click(archiveToSearch)(dialog);
        EXPECT_TRUE(isChosen(patientToFind));
        Click(patientToFind)(dialog);
        Click(workListServer)(dialog);
        EXPECT_TRUE(isChosen(patientToFind)) << "the user has said so";
        Click(platform::IDCANCEL)(dialog);
    };
    Run(change, {choose, Click(platform::IDCANCEL)});

    DMQCActionImport import("", location, GetImages("B1"));
    const auto expectPatient = [](Dialog& dialog) {
        EXPECT_TRUE(dialog.Control<QAbstractButton>(patientToFind)->isChecked())
            << "the order of today is not that of a disc from elsewhere";
        Click(platform::IDCANCEL)(dialog);
    };
    const auto find = [&](Dialog& dialog) {
        const ScriptedDialogs search({expectPatient});
        Click(findButton)(dialog);
        Click(platform::IDCANCEL)(dialog);
    };
    Run(import, {find});
}

TEST_F(DMQualityControlWizardTest, TellsWhatANewPatientDoesNotTakeOver) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .matrix = 16}),
          {{tag::Allergies, "Latex"}, {tag::MedicalAlerts, "MRSA"}, {tag::PatientComments, "Pacemaker"}});
    QueryWorkList();
    DMQCActionMove move("", location, *GetImages("C1")[0], level::Series, false);
    const auto enter = [](Dialog& dialog) {
        SetControlText(*dialog.Control(newPatientId), "N1");
        Enter(newPatientName, "New^Nora", nextButton)(dialog);
    };
    const auto check = [](Dialog& dialog) {
        std::vector<std::string> texts;
        for (const auto* const label : dialog.findChildren<QLabel*>())
            if (label->font().bold())
                texts.push_back(label->text().toStdString());
        EXPECT_THAT(texts, testing::IsSupersetOf({"Contrast Allergies", "Latex", "(none)", "Accession Number", "(none)",
                                                  "Medical Alerts", "MRSA", "(none)", "Pacemaker", "(none)"}));
        Click(platform::IDCANCEL)(dialog);
    };
    Run(move, {Click(platform::IDCANCEL), enter, check});
}

TEST_F(DMQualityControlWizardTest, TellsWhatGoesAlongToAnotherPatient) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .matrix = 16}),
          {{tag::Allergies, "Latex"}, {tag::MedicalAlerts, "MRSA"}});
    Store(samples::CrThorax({.patient = {.id = "C2", .name = "Berg^Berta"}, .matrix = 16}));
    QueryWorkList();
    for (const auto& [id, expected] : {std::pair("C2", true), {"C3", false}}) { // a new ID is a correction
        DMQCActionEditExpert edit("", location, *GetImages("C1")[0], level::Patient);
        const auto enter = [id](Dialog& dialog) {
            SetControlText(*dialog.Control(newPatientId), id);
            Enter(newPatientName, "Berg^Berta", nextButton)(dialog);
        };
        const auto check = [expected](Dialog& dialog) {
            const std::string text = GetControlText(*dialog.Control(commandText));
            EXPECT_EQ(text.find("Contrast Allergies \"Latex\", Medical Alerts \"MRSA\"") != text.npos, expected)
                << text;
            Click(platform::IDCANCEL)(dialog);
        };
        Run(edit, {enter, check});
    }
}

TEST_F(DMQualityControlWizardTest, TheLastStepNamesAllWhoShareAPatientID) {
    Store(samples::CrThorax({.patient = {.id = "A1", .name = "Olsen^Olga"}, .number = 3, .matrix = 16}));
    const auto check = [](Dialog& dialog) {
        EXPECT_THAT(GetControlText(*dialog.Control(commandText)),
                    AllOf(HasSubstr("several people"), HasSubstr("Hansen, Anna"), HasSubstr("Olsen, Olga")));
        Click(platform::IDCANCEL)(dialog);
    };
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Patient);
    Run(edit, {Enter(newPatientName, "Hansen^Anne", nextButton), check});
    DMQCActionDelete deletion("", location, *GetImages("A1")[0], level::Patient);
    Run(deletion, {check});
}

TEST_F(DMQualityControlWizardTest, WhoMovesOrDeletesAStudyHearsOfImagesThatHaveComeMeanwhile) {
    const auto send = [&](const std::string& patientId, int images) {
        Store(samples::CtThorax({.patient = {.id = patientId, .name = "Latz^Lola"}, .matrix = 16, .images = images}));
    };
    const auto sendOneMore = [&](const std::string& patientId, int button) {
        return [=](Dialog& dialog) {
            send(patientId, 2);
            Click(button)(dialog);
        };
    };
    send("C1", 1);
    send("C2", 1);
    QueryWorkList();
    DMQCActionMove move("", location, *GetImages("C1")[0], level::Study, false);
    DMQCActionDelete deletion("", location, *GetImages("C2")[0], level::Study);
    const ScriptedMessageBoxes reports{platform::IDOK, platform::IDOK};
    Run(move,
        {Click(platform::IDCANCEL), Enter(newPatientId, "C3", nextButton), sendOneMore("C1", writeButton), WaitForEnd});
    Run(deletion, {sendOneMore("C2", platform::IDOK), WaitForEnd});
    EXPECT_THAT(reports.Texts(), ElementsAre(HasSubstr("1 more image"), HasSubstr("1 more image")));
}

TEST_F(DMQualityControlWizardTest, NothingIsWrittenWhenAnotherWorkstationHasMadeItSomebodyElses) {
    const auto changeElsewhere = [&](const std::string& patientId, const std::string& newId) {
        return [=, this](Dialog& dialog) {
            DMQCActionEditExpert other("", location, *GetImages(patientId)[0], level::Patient);
            other.SetModifiedAttributes(Edit(other, {{tag::PatientID, newId}}));
            EXPECT_EQ(CarryOut(other), 0);
            Click(dialog.Control(writeButton) ? int{writeButton} : int{platform::IDOK})(dialog);
        };
    };
    const ScriptedMessageBoxes reports{platform::IDOK, platform::IDOK, platform::IDOK};
    DMQCActionMove move("", location, *GetImages("A1", 1)[0], level::Series, false);
    Run(move, {Find("B1"), Click(nextButton), changeElsewhere("B1", "B2"), Click(platform::IDCANCEL)});
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Study);
    Run(edit, {Enter(newStudyDescription, "Thorax", nextButton), changeElsewhere("A1", "A2")});
    QueryWorkList();
    DMQCActionDelete deletion("", location, *GetImages("A2")[0], level::Study);
    Run(deletion, {changeElsewhere("A2", "A3")});
    EXPECT_THAT(reports.Texts(), testing::SizeIs(3));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::StudyDescription}),
                ElementsAre("A3 CT thorax with contrast", "A3 Thorax PA and lateral", "B2 Thorax PA and lateral"));
}

TEST_F(DMQualityControlWizardTest, AnOldWorkListDoesNotBringBackWhatAnotherWorkstationHasCorrected) {
    DMQCActionEditExpert other("", location, *GetImages("A1")[0], level::Patient);
    other.SetModifiedAttributes(Edit(other, {{tag::PatientName, "Hansen^Anne"}}));
    ASSERT_EQ(CarryOut(other), 0);

    const ScriptedMessageBoxes report{platform::IDOK};
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Patient);
    Run(edit, {});
    EXPECT_THAT(report.Texts(), ElementsAre(HasSubstr("select them there and begin again")));

    QueryWorkList();
    DMQCActionEditExpert again("", location, *GetImages("A1")[0], level::Patient);
    Run(again, {Enter(newPatientId, "A2", nextButton), Click(writeButton), WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName}),
                ElementsAre("A2 Hansen^Anne", "A2 Hansen^Anne", "B1 Berg^Bo"));
}

TEST_F(DMQualityControlWizardTest, WhoIsBeingCopiedToAnotherArchiveIsNotChangedMeanwhile) {
    archive.Order("fault move delay 3000");
    const auto copying = document.GetOperations().CreateObserver();
    copying->EnablePosting(false);
    const auto images = GetImages("A1");
    DMLumedraWorkflow(copying).CopyTo({images.begin(), images.end()},
                                      *document.GetPACSProfileManager().GetSelectedProfile(), location);
    const auto begin = [&](const std::string& patient, const std::vector<Step>& steps) {
        DMQCActionDelete deletion("", location, *GetImages(patient)[0], level::Study);
        Run(deletion, steps);
    };
    for (int time = 0; time < 2; ++time) {
        const ScriptedMessageBoxes refusal{platform::IDOK};
        begin("A1", {});
        EXPECT_THAT(refusal.Texts(), ElementsAre(HasSubstr("being copied")));
        begin("B1", {Click(platform::IDCANCEL)});
        QueryWorkList(); // which forgets the images
    }
    copying->Cancel();
    begin("A1", {Click(platform::IDCANCEL)});
}

TEST_F(DMQualityControlWizardTest, AnEnterKeyThatIsStillHeldDownDoesNotConfirmAnything) {
    const auto holdEnter = [](int confirm) {
        return [=](Dialog& dialog) {
            for (QWidget* const control : {dialog.focusWidget(), dialog.Control(confirm)}) {
                QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r", true);
                QApplication::sendEvent(control, &key);
                EXPECT_TRUE(dialog.isVisible());
            }
            Click(platform::IDCANCEL)(dialog);
        };
    };
    DMQCActionDelete deletion("", location, *GetImages("B1")[0], level::Patient);
    Run(deletion, {holdEnter(platform::IDOK)});
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Patient);
    Run(edit, {Enter(newPatientName, "Berg^Bob", nextButton), holdEnter(writeButton)});
}

TEST_F(DMQualityControlWizardTest, BoldIsWhatChangesWhereAnImageHasAnotherName) {
    const auto images = samples::CrThorax({.patient = {.id = "C1", .name = "Found^Frida"}, .matrix = 16});
    Store({images.front()});
    Store({images.back()}, {{tag::PatientName, "Unknown"}});
    QueryWorkList();
    DMQCActionEditExpert edit("", location, *GetImages("C1")[0], level::Patient);
    const auto check = [](Dialog& dialog) {
        std::vector<std::string> changes;
        for (const auto* const label : dialog.findChildren<QLabel*>())
            if (label->font().bold())
                changes.push_back(label->text().toStdString());
        EXPECT_THAT(changes, testing::SizeIs(3)) << "the name alone: " << testing::PrintToString(changes);
        Click(platform::IDCANCEL)(dialog);
    };
    Run(edit, {Click(nextButton), check});
    EXPECT_TRUE(edit.IsModified(tag::PatientSex)) << "all that tells who it is gets written";
}

TEST_F(DMQualityControlWizardTest, NothingIsChangedWhenThereIsNoRoomToNoteIt) {
    const std::filesystem::path notes = platform::NativePath("C:\\Unfinished");
    std::filesystem::remove_all(notes);
    std::filesystem::create_directories(notes.parent_path());
    std::ofstream(notes) << "no folder";
    DMQCActionDelete deletion("", location, GetImages("A1"));
    const ScriptedMessageBoxes report{platform::IDOK};
    Run(deletion, {Click(platform::IDOK)});
    std::filesystem::remove(notes);
    EXPECT_THAT(report.Texts(), ElementsAre(testing::StartsWith("Nothing was changed")));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID}), testing::SizeIs(3));
    EXPECT_THAT(archive.Seen("delete"), testing::IsEmpty());
}

TEST_F(DMQualityControlWizardTest, WhenTheArchiveFailsHalfWayTheUserHearsWhatIsDone) {
    archive.Order("fault delete status 0x0110 after 1");
    DMQCActionDelete deletion("", location, GetImages("A1"));
    const ScriptedMessageBoxes report{platform::IDOK};
    const auto confirm = [&](Dialog& dialog) {
        EXPECT_EQ(dialog.Control<ElementTable>(20500)->topLevelItemCount(), 4);
        Click(platform::IDOK)(dialog);
    };
    Run(deletion, {confirm, WaitForEnd});
    EXPECT_THAT(report.Texts(), ElementsAre(AllOf(HasSubstr("3 out of 4"), HasSubstr("confirmed 1 of 4"))));
}

TEST_F(DMQualityControlWizardTest, WhoHasConfirmedWhenTheArchiveFailsHearsThatNothingWasChangedAndKeepsWhatHeHasTyped) {
    const auto confirm = [&](int button) {
        return [=, this](Dialog& dialog) {
            archive.Order("fault find status 0xA700");
            Click(button)(dialog);
        };
    };
    const auto goOn = [&](Dialog& dialog) {
        EXPECT_EQ(GetControlText(*dialog.Control(newStudyDescription)), "Thorax");
        archive.Order("clear");
        Click(platform::IDCANCEL)(dialog);
    };
    const ScriptedMessageBoxes reports{platform::IDOK, platform::IDOK};
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Study);
    Run(edit, {Enter(newStudyDescription, "Thorax", nextButton), confirm(writeButton), goOn});
    DMQCActionDelete deletion("", location, *GetImages("B1")[0], level::Patient);
    Run(deletion, {confirm(platform::IDOK)});
    EXPECT_THAT(reports.Texts(),
                ElementsAre(testing::StartsWith("Nothing was changed."), testing::StartsWith("Nothing was changed.")));
}

TEST_F(DMQualityControlWizardTest, WhatTheArchiveRefusesCanBeWrittenAgainWithoutTypingIt) {
    const ScriptedMessageBoxes reports{platform::IDOK, platform::IDOK};
    for (const std::string fault : {"status 0xA700", "drop 0"}) {
        archive.Order("fault set " + fault + " times 1");
        DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Patient);
        Run(edit, {Enter(newPatientName, "Berg^" + fault.substr(0, 4), nextButton), Click(writeButton), WaitForEnd,
                   Click(nextButton), Click(writeButton), WaitForEnd});
        EXPECT_THAT(AskArchive("STUDY", {tag::PatientName}), Contains("Berg^" + fault.substr(0, 4)));
        QueryWorkList();
    }
    EXPECT_THAT(reports.Texts(), testing::Each(AllOf(HasSubstr("confirmed 0 of 1"), HasSubstr("write it again"))));
}

TEST_F(DMQualityControlWizardTest, WhoTypesWhileAnotherWorkstationCorrectsThePatientHearsHowToGoOn) {
    const auto correctElsewhere = [&](Dialog& dialog) {
        DMQCActionEditExpert other("", location, *GetImages("B1")[0], level::Patient);
        other.SetModifiedAttributes(Edit(other, {{tag::PatientSex, "O"}}));
        EXPECT_EQ(CarryOut(other), 0);
        Click(writeButton)(dialog);
    };
    const ScriptedMessageBoxes report{platform::IDOK};
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Patient);
    Run(edit, {Enter(newPatientName, "Berg^Bob", nextButton), correctElsewhere});
    EXPECT_THAT(report.Texts(), ElementsAre(HasSubstr("select them there and begin again")));
}

TEST_F(DMQualityControlWizardTest, TheLastStepShowsWhatAColleagueHasCorrectedSinceTheStudyWasListed) {
    const auto correct = [&](int level, std::uint32_t tag) {
        DMQCActionEditExpert colleague("", location, *GetImages("A1")[0], level);
        const std::string listed = GetStoredValue(colleague.GetFirstSource(), tag), corrected = listed + ", right";
        colleague.SetModifiedAttributes(Edit(colleague, {{tag, corrected}}));
        EXPECT_EQ(CarryOut(colleague), 0);
        return [=](Dialog& dialog) {
            std::vector<std::string> shown;
            for (const auto* const label : dialog.findChildren<QLabel*>())
                shown.push_back(GetControlText(*label));
            EXPECT_THAT(shown, AllOf(Contains(corrected).Times(2), testing::Not(Contains(listed))));
            Click(platform::IDCANCEL)(dialog);
        };
    };
    const auto checkStudy = correct(level::Study, tag::StudyDescription);
    DMQCActionEditExpert study("", location, *GetImages("A1")[0], level::Study);
    Run(study, {Enter(newAccessionNumber, "X1", nextButton), checkStudy});
    DMQCActionMove move("", location, *GetImages("A1")[0], level::Study, false);
    Run(move, {Find("B1"), Click(nextButton), checkStudy});
    QueryWorkList();
    const auto checkSeries = correct(level::Series, tag::SeriesDescription);
    DMQCActionEditExpert series("", location, *GetImages("A1")[0], level::Series);
    Run(series, {Enter(FindField(series, tag::BodyPartExamined), "ABDOMEN", nextButton), checkSeries});
}

TEST_F(DMQualityControlWizardTest, AChangeGoesOnWhenTheArchiveHasNoTimeForQuestions) {
    archive.Order("fault progress wrong-message times 2");
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Study);
    Run(edit, {Enter(newStudyDescription, "Thorax", nextButton), Click(writeButton), WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::StudyDescription}), Contains("Thorax"));
}

TEST_F(DMQualityControlWizardTest, AnArchiveThatWasStartedAnewDoesNotKnowWhatHasBecomeOfTheChange) {
    archive.Order("fault progress status 0x0112");
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Study);
    const ScriptedMessageBoxes report{platform::IDOK};
    Run(edit, {Enter(newStudyDescription, "Thorax", nextButton), Click(writeButton), WaitForEnd});
    EXPECT_THAT(report.Texts(), ElementsAre(AllOf(HasSubstr("started anew"), HasSubstr("only the archive knows"),
                                                  HasSubstr("confirmed 0 of 1"))));
}

TEST_F(DMQualityControlWizardTest, WhoDoesNotWaitHearsThatTheArchiveMayHaveDoneIt) {
    archive.Order("fault modify silence");
    DMQCActionEditExpert edit("", location, *GetImages("B1")[0], level::Study);
    const ScriptedMessageBoxes report{platform::IDOK};
    QTimer user; // no step gets its turn before the archive has answered
    QObject::connect(&user, &QTimer::timeout, [&] {
        const auto requests = archive.Seen("request");
        if (std::ranges::none_of(requests, [](const auto& request) { return request["service"] == "modify"; }))
            return;
        user.stop();
        for (int click = 0; click < 2; ++click)
            Click(platform::IDCANCEL)(dynamic_cast<Dialog&>(*QApplication::activeModalWidget()));
    });
    user.start(20);
    Run(edit,
        {Enter(newStudyDescription, "Thorax", nextButton), Click(writeButton), WaitForEnd, Click(platform::IDCANCEL)});
    EXPECT_THAT(report.Texts(), ElementsAre(AllOf(HasSubstr("You have not waited"), HasSubstr("It may have done"),
                                                  HasSubstr("confirmed 0 of 1"))));
}

TEST_F(DMQualityControlWizardTest, AnyNumberOfAttributesCanBeEdited) {
    GetQualityControlConfiguration().tags = DMPACSMetaModel::GetInstance().GetTags(level::Study);
    DMQCActionEditExpert edit("", location, *GetImages("A1")[0], level::Study);
    ASSERT_GT(edit.GetEditableAttributes().size(), 14u);
    Run(edit, {Enter(FindField(edit, tag::StudyDescription), "Thorax", nextButton), Click(writeButton), WaitForEnd});
    EXPECT_THAT(AskArchive("STUDY", {tag::StudyDescription}), Contains("Thorax"));
}

TEST_F(DMQualityControlWizardTest, CommentsAndReportsGoOnlyWithTheirWholeStudy) {
    const auto views = samples::CrThorax({.patient = {.id = "C1", .name = "Wrong^Wilma"}, .matrix = 16});
    Store({views[0], views[1], Comment(views[0], "Nodule")});
    const auto move = [&](int level, const auto& expected) {
        QueryWorkList();
        const auto images = GetImages("C1");
        DMImage& view = **std::ranges::find_if(
            images, [](const DMImage* image) { return GetStoredValue(*image, tag::Modality) == "CR"; });
        DMQCActionMove action("", location, view, level, false);
        const auto check = [&](Dialog& dialog) {
            EXPECT_THAT(GetControlText(*dialog.Control(commandText)), expected);
            Click(writeButton)(dialog);
        };
        Run(action, {Find("B1"), Click(nextButton), check, WaitForEnd});
        WaitForWorkList();
        return AskArchive("SERIES", {tag::PatientID, tag::Modality});
    };
    const auto stay = HasSubstr("Comments and reports stay");
    EXPECT_THAT(move(level::Series, stay), Contains("C1 KO"));
    EXPECT_THAT(move(level::Study, testing::Not(stay)), Contains("B1 KO"));
}

TEST_F(DMQualityControlWizardTest, WhoMovesAStudyToAPatientWhoGetsAnotherIdMeanwhileIsToldSo) {
    DMQCActionMove move("", location, *GetImages("A1").front(), level::Study, false);
    const auto correctTarget = [&](Dialog& dialog) {
        DMQCActionEditExpert correction("", location, *GetImages("B1").front(), level::Patient);
        correction.SetModifiedAttributes(Edit(correction, {{tag::PatientID, "B2"}}));
        EXPECT_EQ(CarryOut(correction), 0);
        Click(writeButton)(dialog);
    };
    const ScriptedMessageBoxes told{platform::IDOK};
    Run(move, {Find("B1"), Click(nextButton), correctTarget, Click(platform::IDCANCEL)});
    EXPECT_THAT(told.Texts(), ElementsAre(HasSubstr("The archive has changed since you looked")));
}
