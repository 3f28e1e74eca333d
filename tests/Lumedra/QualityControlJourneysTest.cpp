#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "Support/ForeignArchive.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "WorklistViewer/QualityControl/AskArchive.h"
#include "WorklistViewer/QualityControl/DialogSteps.h"
#include "WorklistViewer/QualityControl/LogIn.h"
#include "samples/SampleStudies.h"

#include <QLineEdit>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>
#include <dcmtk/dcmdata/dctk.h>

#include <csignal>
#include <gmock/gmock.h>

using namespace quality_control;
using namespace testing;
using platform::IDOK;
using test::ScriptedDialogs;
using test::ScriptedMessageBoxes;

namespace {

const samples::Patient anna{.id = "A1", .name = "Hansen^Anna", .birthDate = "19600315", .sex = "F"};
const samples::Patient bo{.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"};

const std::filesystem::path& StudyFolder() {
    static const auto folder = samples::Save({samples::CtThorax({.patient = anna, .matrix = 16, .images = 3}),
                                              samples::CrThorax({.patient = bo, .matrix = 16})},
                                             test::SandboxFolder() / "quality-control");
    return folder;
}

// From the work list through all dialogs to what the archive holds afterwards: while the archive fails on the way,
// after the login has expired, and without trouble.
class QualityControlJourneys : public ProgramTest {
protected:
    // An expert sees all patients.
    void Work(const std::function<void()>& steps) {
        const ScriptedDialogs user({Press(IDOK)});
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd& mainWindow) {
            window = &mainWindow;
            document = &app.GetDocument();
            UseArchive(app, archive);
            ClickProfile(*window, 1);
            Execute(command::PatientStudySeriesImageLayout);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(*window).GetRowCount() == 2; }));
            LogInAgain();
            steps();
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
    }

    // Which the first profile lists
    void WorkWithDisc(const std::string& folder, const std::function<void()>& steps) {
        DMArchiveLocation disc("Disc", folder, false);
        Work([&] {
            DMPACSProfile& profile = *document->GetPACSProfileManager().GetProfileAt(0);
            profile.SetArchiveLocation(&disc);
            profile.SetSearchFilter(nullptr);
            ClickProfile(*window, 0);
            steps();
            profile.SetArchiveLocation(document->GetArchiveLocations().GetMasterArchiveLocation());
        });
    }

    void LogInAgain() { LogIn(archive, *document->GetArchiveLocations().GetMasterArchiveLocation(), "Expert=Y"); }

    void Choose(const std::string& patient) {
        const auto isListed = [&] { return Matches(Contains(patient))(GetFirstColumn(GetList(*window))); };
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document->GetQueries().IsIdle() && isListed(); })) << patient;
        ClickRow(GetList(*window), patient);
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return document->GetQueries().IsIdle() && window->windowTitle().contains(QString::fromStdString(patient));
        }));
    }

    // All are chosen with the patient: then only these.
    void ChooseRows(int level, std::size_t count, const std::vector<int>& rows) {
        auto& list = GetList(*window, level);
        const auto waitFor = [&](std::size_t selected) {
            EXPECT_TRUE(test::ProcessEventsUntil(
                [&] { return document->GetWorkList().GetSelectedElementsOfLevel(level).size() == selected; }));
        };
        waitFor(count);
        for (const int row : rows)
            ClickRow(list, row, row == rows.front() ? Qt::NoModifier : Qt::ControlModifier);
        waitFor(rows.size());
    }

    void Execute(unsigned command) { window->GetActions().Execute(command); }

    // Ends when the study is selected that the archive has under this number.
    void LookUp(unsigned command, const std::string& number) {
        Execute(command);
        const auto fields = window->findChildren<QLineEdit*>();
        auto* const field = *std::ranges::find_if(
            fields, [this](const auto* edit) { return edit->isVisible() && edit->window() != window; });
        QTest::keyClicks(field, QString::fromStdString(number));
        QTest::keyClick(field, Qt::Key_Return);
        QApplication::processEvents(); // the former work list goes
        WaitForSelected(command == command::TypePatientId ? tag::PatientID : tag::AccessionNumber, number);
    }

    void WaitForSelected(std::uint32_t tag, const std::string& value) {
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            const auto studies = document->GetWorkList().GetSelectedStudies();
            return document->GetQueries().IsSelectionKnown() && studies.size() == 1 &&
                   studies.front()->GetAttributeValue(tag, Relatives::Ancestors) == value;
        })) << value;
    }

    // Answers what the user is told.
    std::vector<std::string> Order(unsigned command, const std::vector<Step>& steps,
                                   std::initializer_list<int> answers = {}) {
        EXPECT_TRUE(GetCommandState(*window, command).enabled);
        const ScriptedDialogs user(steps);
        const ScriptedMessageBoxes boxes(answers);
        Execute(command);
        QApplication::processEvents(); // the archive is asked anew
        return boxes.Texts();
    }

    void AddArchive(const test::PracticeArchive& other) {
        archive.Order("peer ARCHIVE " + other.Address());
        const DMArchiveLocation location("Other", "127.0.0.1", "ARCHIVE", other.Port(), ArchiveLocationType::Archive,
                                         "", false, 0);
        document->GetArchiveLocations().UpdateArchiveLocation(location, location);
    }

    // Answers what the user is asked or told.
    std::string CopyToArchive(
        int answer, const std::function<void()>& doMeanwhile = [] {}) {
        const ScriptedDialogs user({Click(IDOK)});
        const ScriptedMessageBoxes boxes{answer};
        Execute(command::CopyToArchive);
        doMeanwhile();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        return boxes.Texts().at(0);
    }

    // Nobody has corrected anything for a while.
    void LetLoginExpire() {
        const ScriptedMessageBoxes notice{IDOK};
        DWORD& duration = GetQualityControlConfiguration().inactivityDuration;
        const DWORD usual = std::exchange(duration, 1);
        GetQualityControlSession().RestartInactivityTimer();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !notice.Texts().empty(); }));
        EXPECT_THAT(notice.Texts(), ElementsAre("User anna is logged out"));
        duration = usual;
    }

    static std::string MakeDisc(const samples::Patient& patient = {.id = "OTHER", .name = "Hansen^A."}) {
        const auto disc =
            samples::Save({samples::CtThorax({.patient = patient, .images = 3})}, test::SandboxFolder() / "disc");
        EXPECT_EQ(test::ServerProcess({"dcmmkdir", "+r", "1", "2", "3", "4"}, disc).WaitForEnd(), 0);
        return disc;
    }

    static void CancelSecondTransaction(platform::Dialog& progress) {
        constexpr int transactionsLabel = 20614;
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (!platform::GetControlText(*progress.Control(transactionsLabel)).starts_with("Transactions: 1/"))
                return;
            user.stop();
            Click(platform::IDCANCEL)(progress);
        });
        user.start(10);
        WaitForEnd(progress);
    }

    std::vector<std::string> Ask(const std::string& queryLevel, const std::vector<std::uint32_t>& keys) const {
        return AskArchive(archive, queryLevel, keys);
    }

    test::PracticeArchive archive{{.objects = {StudyFolder()}}};
    DMLumedraFrameWnd* window = nullptr;
    DMLumedraDoc* document = nullptr;
};

} // namespace

TEST_F(QualityControlJourneys, AMisspeltNameIsCorrected) {
    const std::vector<Step> correct{Enter(newPatientName, "Hansen^Anne", nextButton), Click(writeButton), WaitForEnd};
    Work([&] {
        Choose("Hansen, Anna");
        archive.Order("fault set status 0x0110");
        const std::vector<Step> tryOnce{correct[0], correct[1], correct[2], Click(platform::IDCANCEL)};
        EXPECT_THAT(Order(command::EditPatient, tryOnce, {IDOK}), ElementsAre(HasSubstr("confirmed 0 of 1")));
        archive.Order("clear");
        Choose("Hansen, Anna");
        LetLoginExpire();
        EXPECT_FALSE(GetCommandState(*window, command::EditPatient).enabled);
        LogInAgain();
        Order(command::EditPatient, correct);
        Choose("Hansen, Anne");
    });
    EXPECT_THAT(Ask("STUDY", {tag::PatientID, tag::PatientName}), ElementsAre("A1 Hansen^Anne", "B1 Berg^Bo"));
}

TEST_F(QualityControlJourneys, WhoWasLookedUpByAWrongNumberIsShownWithTheRightOne) {
    Work([&] {
        LookUp(command::TypePatientId, "A1");
        Order(command::EditPatient, {Enter(newPatientId, "X7", nextButton), Click(writeButton), WaitForEnd});
        WaitForSelected(tag::PatientID, "X7");
        const auto study = document->GetWorkList().GetSelectedStudies().at(0);
        LookUp(command::TypeAccessionNumber, study->GetAttributeValue(tag::AccessionNumber).value());
        Order(command::EditStudy, {Enter(newAccessionNumber, "", nextButton), Click(writeButton), WaitForEnd});
        WaitForSelected(tag::AccessionNumber, "");
        Execute(command::Refresh);
        QApplication::processEvents();
        WaitForSelected(tag::AccessionNumber, "");
        LookUp(command::TypePatientId, "X7");
        Order(command::MoveStudy,
              {Click(platform::IDCANCEL), Enter(newPatientId, "Y8", nextButton), Click(writeButton), WaitForEnd});
        WaitForSelected(tag::PatientID, "Y8");
        LookUp(command::TypePatientId, "Y8");
        Order(command::DeleteStudy, {Click(IDOK), WaitForEnd});
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document->GetQueries().IsIdle(); }));
        EXPECT_THAT(document->GetWorkList().GetPatients(), IsEmpty());

        const auto secondStudy =
            samples::Save({samples::CrThorax({.patient = bo, .number = 2, .date = "20190501", .matrix = 16})},
                          test::SandboxFolder() / "second");
        test::ServerProcess sender({"storescu", "+sd", "+r", "-aec", archive.AeTitle(), "127.0.0.1",
                                    std::to_string(archive.Port()), secondStudy.string()});
        EXPECT_EQ(sender.WaitForEnd(), 0) << sender.Output();
        LookUp(command::TypePatientId, "B1");
        EXPECT_THAT(Order(command::MoveStudy, {Click(platform::IDCANCEL), Enter(newPatientId, "Z9", nextButton),
                                               Click(writeButton), WaitForEnd}),
                    IsEmpty());
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            const auto patients = document->GetWorkList().GetPatients();
            return document->GetQueries().IsIdle() && patients.size() == 1 && patients[0]->GetChildren().size() == 1 &&
                   patients[0]->GetAttributeValue(tag::PatientID) == "B1";
        })) << "whose other study is still there";
    });
}

TEST_F(QualityControlJourneys, TheNextOrderIsNeverAboutSomebodyElse) {
    const auto getSelected = [&] {
        const auto isFilled = [&] {
            return document->GetQueries().IsIdle() &&
                   window->centralWidget()->findChild<CReportCtrl*>()->GetRowCount() > 0;
        };
        EXPECT_TRUE(test::ProcessEventsUntil(isFilled));
        QApplication::processEvents(); // the lists may choose somebody
        EXPECT_TRUE(test::ProcessEventsUntil(isFilled));
        std::vector<std::string> patients;
        for (const auto* const study : document->GetWorkList().GetSelectedStudies())
            patients.push_back(study->GetAttributeValue(tag::PatientID, Relatives::Ancestors).value_or(""));
        return patients;
    };
    Work([&] {
        Choose("Hansen, Anna");
        Order(command::EditPatient, {Enter(newPatientId, "A2", nextButton), Click(writeButton), WaitForEnd});
        EXPECT_THAT(getSelected(), ElementsAre("A2"));
        Execute(command::StudyHistoryLayout);
        Order(command::DeleteStudy, {Click(IDOK), WaitForEnd});
        EXPECT_THAT(getSelected(), IsEmpty());
        EXPECT_FALSE(GetCommandState(*window, command::DeleteStudy).enabled);
        Execute(command::Refresh);
        EXPECT_THAT(getSelected(), IsEmpty());
        Execute(command::NextPatient);
        EXPECT_THAT(getSelected(), ElementsAre("B1"));
    });
}

TEST_F(QualityControlJourneys, OneSeriesIsMovedToAnotherPatient) {
    const Step findBo = [](platform::Dialog& dialog) {
        platform::SetControlText(*dialog.Control(patientIdToFind), "B1");
        QTest::keyClick(dialog.Control(patientIdToFind), Qt::Key_Return);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return dialog.Control(IDOK)->isEnabled(); }));
        Click(IDOK)(dialog);
    };
    const std::vector<Step> moveAtSecondTry{
        findBo, Click(nextButton), Click(writeButton), WaitForEnd, Click(nextButton), Click(writeButton), WaitForEnd};
    const auto homes = [&] { return Ask("SERIES", {tag::Modality, tag::PatientID, tag::PatientName}); };
    Work([&] {
        Choose("Hansen, Anna");
        ChooseRows(level::Series, 2, {1});
        LetLoginExpire();
        EXPECT_FALSE(GetCommandState(*window, command::MoveSeries).enabled);
        LogInAgain();
        archive.Order("fault modify status 519 times 1");
        EXPECT_THAT(Order(command::MoveSeries, moveAtSecondTry, {IDOK}), ElementsAre(HasSubstr("confirmed 0 of 1")));
    });
    EXPECT_THAT(homes(), IsSupersetOf({"CT A1 Hansen^Anna", "CT B1 Berg^Bo"}));
}

TEST_F(QualityControlJourneys, BothPartsOfASplitStudyAreSelectedAndThenTheOneThatGoesToANewPatient) {
    Work([&] {
        Choose("Hansen, Anna");
        ChooseRows(level::Series, 2, {1});
        Order(command::MoveSeries, {Click(platform::IDCANCEL), Enter(newAccessionNumber, "SPLIT", nextButton),
                                    Click(writeButton), WaitForEnd});
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return document->GetQueries().IsSelectionKnown() &&
                   document->GetWorkList().GetSelectedStudies().size() == 2;
        }));
        ChooseRows(level::Study, 2, {1});
        Order(command::MoveStudy,
              {Click(platform::IDCANCEL), Enter(newPatientId, "NEW", nextButton), Click(writeButton), WaitForEnd});
        WaitForSelected(tag::PatientID, "NEW");
    });
}

TEST_F(QualityControlJourneys, TwoImagesOfAStudyAreDeleted) {
    const auto chooseImages = [&](std::size_t count, const std::vector<int>& rows) {
        Choose("Hansen, Anna");
        ChooseRows(level::Image, count, rows);
    };
    const std::vector<Step> confirm{Click(IDOK), WaitForEnd};
    Work([&] {
        const auto countImages = [&] {
            return Ask("STUDY", {tag::PatientID, tag::NumberOfStudyRelatedInstances}).at(0);
        };
        chooseImages(4, {0, 1});
        archive.Order("fault delete status 0x0124 after 1");
        EXPECT_THAT(Order(command::DeleteSelectedImages, confirm, {IDOK}),
                    ElementsAre(AllOf(HasSubstr("login may have expired"), HasSubstr("confirmed 1 of 2"))));
        archive.Order("clear");
        EXPECT_EQ(countImages(), "A1 3");
        chooseImages(3, {0});
        LetLoginExpire();
        EXPECT_FALSE(GetCommandState(*window, command::DeleteSelectedImages).enabled);
        LogInAgain();
        Order(command::DeleteSelectedImages, confirm);
        EXPECT_EQ(countImages(), "A1 2");
    });
}

TEST_F(QualityControlJourneys, ImagesThatWereClosedAreNotDeletedWithTheOneThatIsShown) {
    Work([&] {
        const DMFrameSelection& selection = document->GetFrameSelection();
        const auto open = [&]() -> DMFrameView& {
            Execute(command::ViewImages);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return document->AreImagesShown(); }));
            for (platform::View* const each : document->GetViews())
                if (auto* const view = dynamic_cast<DMFrameView*>(each); view && view->GetCurrentImage())
                    return *view;
            throw std::out_of_range("no image is shown");
        };
        Choose("Hansen, Anna");
        ChooseRows(level::Image, 4, {1, 2});
        open().OnCmdMsg(command::SelectAll, 0, {});
        EXPECT_EQ(selection.GetCount(), 2);
        ClickHangingProtocol(*window, "2 X 2");
        open();
        EXPECT_EQ(selection.GetCount(), 2) << "they only hang elsewhere";

        ChooseRows(level::Image, 2, {2});
        DMFrameView& shown = open();
        EXPECT_THAT(selection.GetSelectedImages(), ElementsAre(shown.GetCurrentImage()));
        std::vector<int> listed;
        const ScriptedDialogs user(std::vector<Step>(2, [&](platform::Dialog& dialog) {
            listed.push_back(dialog.Control<QTreeWidget>(listOfDeleted)->topLevelItemCount());
            Click(platform::IDCANCEL)(dialog);
        }));
        const ScriptedMessageBoxes boxes{}; // the slice that was never opened is not awaited
        shown.OnCmdMsg(command::DeleteSelectedImages, 0, {});
        shown.OnCmdMsg(command::DeleteLoadedImages, 0, {});
        EXPECT_THAT(listed, ElementsAre(1, 1));
    });
}

TEST_F(QualityControlJourneys, AStudyThatIsHalfDeletedWhenTheProgramEndsIsNamedAtTheNextStart) {
    Work([&] {
        Choose("Hansen, Anna");
        archive.Order("fault delete delay 200");
        const auto endProgram = [](platform::Dialog& dialog) {
            std::raise(SIGTERM);
            dialog.EndDialog(platform::IDCANCEL); // as all dialogs then
        };
        Order(command::DeleteStudy, {Click(IDOK), endProgram});
    });
    const ScriptedMessageBoxes told{IDOK};
    for (int start = 0; start < 2; ++start) {
        const ScriptedDialogs user({Press(IDOK)});
        Run([&](DMLumedraApp& app, DMLumedraFrameWnd&) { app.OnCmdMsg(command::ExitWithoutQuestion); });
    }
    EXPECT_THAT(told.Texts(),
                ElementsAre(AllOf(HasSubstr("Delete the study"), HasSubstr("Hansen, Anna"), HasSubstr("4 images"))));
}

TEST_F(QualityControlJourneys, ADiscsStudyIsImportedUnderANewPatientID) {
    DMArchiveLocation location("Disc", MakeDisc(), false);
    const auto chooseDisc = [&] {
        ClickProfile(*window, 0);
        Choose("Hansen, A.");
    };
    const std::vector<Step> import{Enter(newPatientId, "A2", nextButton), Click(writeButton), WaitForEnd};
    const auto imported = [&] {
        auto images = Ask("IMAGE", {tag::PatientID, tag::PatientName});
        std::erase_if(images, [](const std::string& image) { return !image.starts_with("A2"); });
        return images;
    };
    Work([&] {
        DMPACSProfile& profile = *document->GetPACSProfileManager().GetProfileAt(0);
        profile.SetArchiveLocation(&location);
        profile.SetSearchFilter(nullptr);
        chooseDisc();
        archive.Order("fault store status 0xA700 after 1");
        const Step tryAgain = [&](platform::Dialog& dialog) {
            archive.Order("clear");
            EXPECT_THAT(imported(), SizeIs(1));
            archive.Order("fault store delay 300");
            Click(nextButton)(dialog);
        };
        EXPECT_THAT(
            Order(command::ImportSelectedImages,
                  {import[0], import[1], import[2], tryAgain, import[1], CancelSecondTransaction}, {IDOK, IDOK}),
            ElementsAre(HasSubstr("confirmed 1 of 4"), AllOf(HasSubstr("confirmed 2 of 4"), Not(HasSubstr("failed")))));
        archive.Order("clear");
        chooseDisc();
        LetLoginExpire();
        EXPECT_THAT(GetCommandState(*window, command::ImportSelectedImages).text, Optional(HasSubstr("log in first")));
        LogInAgain();
        EXPECT_THAT(Order(command::ImportSelectedImages, import, {IDOK}),
                    ElementsAre(AllOf(StartsWith("2 of 4 images were in the archive already, for Hansen, A."),
                                      HasSubstr(", ID A2. These were left as they are"),
                                      EndsWith("The others are there now, too."))));
        profile.SetArchiveLocation(document->GetArchiveLocations().GetMasterArchiveLocation());
    });
    EXPECT_THAT(imported(), ElementsAre("A2 Hansen^A.", "A2 Hansen^A.", "A2 Hansen^A.", "A2 Hansen^A."));
}

TEST_F(QualityControlJourneys, WhoPutsInTheNextDiscFindsItsPatientSelected) {
    WorkWithDisc(MakeDisc(), [&] {
        Choose("Hansen, A.");
        ClickProfile(*window, 1);
        Choose("Berg, Bo");
        std::filesystem::remove_all(test::SandboxFolder() / "disc");
        MakeDisc({.id = "NEXT", .name = "Next^Nora"});
        ClickProfile(*window, 0);
        WaitForSelected(tag::PatientID, "NEXT");
    });
}

TEST_F(QualityControlJourneys, ADiscsImagesComeUnderTheConfirmedPatientWhateverTheyTellThemselves) {
    const std::string disc = MakeDisc();
    ASSERT_EQ(test::ServerProcess({"dcmodify", "-nb", "-m", "PatientName=Berg^Bo", "-m", "PatientID=B1", "-i",
                                   "IssuerOfPatientID=Clinic", "-ea", "PatientBirthDate", "1"},
                                  disc)
                  .WaitForEnd(),
              0);
    const std::vector<Step> import{Click(nextButton), Click(writeButton), WaitForEnd};
    WorkWithDisc(disc, [&] {
        Choose("Hansen, A.");
        const auto question = ElementsAre(AllOf(HasSubstr("Berg, Bo"), HasSubstr("Hansen, A.")));
        EXPECT_THAT(Order(command::ImportSelectedImages, {}, {platform::IDNO}), question);
        EXPECT_THAT(Order(command::ImportSelectedImages, import, {platform::IDYES}), question);
    });
    constexpr std::uint32_t issuerOfPatientId = 0x00100021; // which is another one for a new ID
    auto images = Ask("IMAGE", {tag::PatientID, issuerOfPatientId, tag::PatientName, tag::PatientBirthDate});
    std::erase_if(images, [](const std::string& image) { return !image.starts_with("OTHER"); });
    const std::string complete = "OTHER  Hansen^A. 19610417"; // but for the first one, which does not tell the date
    EXPECT_THAT(images, UnorderedElementsAre("OTHER  Hansen^A. ", complete, complete, complete));
}

TEST_F(QualityControlJourneys, NamesakesWhomADiscTakesForOneDoNotBecomeOneUnseen) {
    const std::string disc = MakeDisc({.name = "Novak^Eva", .birthDate = "19650505"});
    for (const auto& command : {std::vector<std::string>{"dcmodify", "-nb", "-m", "PatientID=", "1", "2", "3", "4"},
                                {"dcmodify", "-nb", "-m", "PatientBirthDate=19910909", "-m", "StudyInstanceUID=1.2.3",
                                 "-m", "SeriesInstanceUID=1.2.3.1", "2"},
                                {"dcmmkdir", "+r", "+I", "1", "2", "3", "4"}})
        ASSERT_EQ(test::ServerProcess(command, disc).WaitForEnd(), 0);
    WorkWithDisc(disc, [&] {
        Choose("Novak, Eva");
        ChooseRows(level::Study, 2, {0, 1});
        const auto readAndCancel = [](platform::Dialog& dialog) {
            EXPECT_THAT(platform::GetControlText(*dialog.Control(commandText)),
                        AllOf(HasSubstr("The images differ in Patients BirthDate"), HasSubstr("several people")));
            Click(platform::IDCANCEL)(dialog);
        };
        Order(command::ImportSelectedImages, {Enter(newPatientId, "N1", nextButton), readAndCancel});
    });
}

TEST_F(QualityControlJourneys, WhoImportsADiscHearsWhatOfItStaysOut) {
    const std::string disc = MakeDisc();
    for (const auto& command : {std::vector<std::string>{"dcmodify", "-m", "SOPClassUID=1.2.840.10008.5.1.4.1.1.9.1.1",
                                                         "-m", "Modality=ECG", "-m", "SeriesDescription=12 leads", "-m",
                                                         "ContentDate=20261229", "-m", "ContentTime=0800", "1"},
                                {"dcmodify", "-m", "StudyInstanceUID=1.2.3", "-m", "SeriesInstanceUID=1.2.3.1", "-m",
                                 "StudyDate=20230105", "2"},
                                {"dcmmkdir", "+r", "1", "2", "3", "4"}})
        ASSERT_EQ(test::ServerProcess(command, disc).WaitForEnd(), 0);
    WorkWithDisc(disc, [&] {
        Choose("Hansen, A.");
        const auto readAndCancel = [](platform::Dialog& dialog) {
            EXPECT_THAT(
                platform::GetControlText(*dialog.Control(commandText)),
                AllOf(HasSubstr("The disc has more studies of this patient, which are not selected: 05-01-2023."),
                      HasSubstr("nothing that can be imported: ECG.")));
            Click(platform::IDCANCEL)(dialog);
        };
        Order(command::ImportSelectedImages, {Click(nextButton), readAndCancel});
    });
}

// As from a device that has begun its numbers anew.
TEST_F(QualityControlJourneys, OfADiscsImagesWithTheSameUidEachStudyHasItsOwn) {
    const std::string disc = MakeDisc();
    std::filesystem::copy(disc + "/1", disc + "/5");
    for (const auto& command :
         {std::vector<std::string>{"dcmodify", "-nb", "-m", "StudyInstanceUID=1.2.3", "-m", "SeriesInstanceUID=1.2.3.1",
                                   "-m", "StudyDate=20230105", "-m", "AccessionNumber=OLD", "5"},
          {"dcmmkdir", "+r", "1", "2", "3", "4", "5"}})
        ASSERT_EQ(test::ServerProcess(command, disc).WaitForEnd(), 0);
    const auto import = [&](int study, std::size_t images, std::initializer_list<int> answers) {
        ClickProfile(*window, 0);
        Choose("Hansen, A.");
        ChooseRows(level::Study, 1, {study});
        EXPECT_TRUE(test::ProcessEventsUntil([&] {
            return document->GetQueries().IsIdle() && document->GetWorkList().GetSelectedImages().size() == images;
        }));
        return Order(command::ImportSelectedImages, {Click(nextButton), Click(writeButton), WaitForEnd}, answers);
    };
    WorkWithDisc(disc, [&] {
        EXPECT_THAT(import(0, 1, {}), ElementsAre());
        EXPECT_THAT(Ask("STUDY", {tag::PatientID, tag::StudyDate}), Contains("OTHER 20230105"));
        EXPECT_THAT(import(1, 4, {IDOK}),
                    ElementsAre(AllOf(StartsWith("1 of 4 images"), HasSubstr("1 of them in another study"))));
    });
}

TEST_F(QualityControlJourneys, ADiscsImagesThatAreCompressedDoNotPassForDamagedOnes) {
    const std::string disc = MakeDisc();
    for (const char* const file : {"1", "2", "3", "4"})
        ASSERT_EQ(test::ServerProcess({"dcmcjpeg", file, file}, disc).WaitForEnd(), 0);
    WorkWithDisc(disc, [&] {
        Choose("Hansen, A.");
        EXPECT_THAT(Order(command::ImportSelectedImages, {}, {IDOK}),
                    ElementsAre(AllOf(StartsWith("4 of the 4 selected images"), HasSubstr("compressed as JPEG"))));
    });
}

TEST_F(QualityControlJourneys, ADiscsPatientKeepsHerLettersThoughTheDirectoryDoesNotTellWhichTheyAre) {
    const std::string disc = MakeDisc({.id = "OTHER", .name = "Иванова^Анна", .characterSet = "ISO_IR 144"});
    const auto run = [&](const std::vector<std::string>& command) {
        EXPECT_EQ(test::ServerProcess(command, disc).WaitForEnd(), 0);
    };
    run({"dcmodify", "-nb", "-ea", "SpecificCharacterSet", "1", "2", "3", "4"});
    run({"dcmmkdir", "+r", "1", "2", "3", "4"});
    run({"dcmodify", "-nb", "-i", "SpecificCharacterSet=ISO_IR 144", "1", "2", "3", "4"});
    WorkWithDisc(disc, [&] {
        const auto isIdle = [&] { return document->GetQueries().IsIdle() && GetList(*window).GetRowCount() == 1; };
        EXPECT_TRUE(test::ProcessEventsUntil(isIdle));
        ClickRow(GetList(*window), 0, Qt::NoModifier);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return isIdle() && document->GetWorkList().HasSelectedImages(); }));
        EXPECT_THAT(Order(command::ImportSelectedImages, {Click(nextButton), Click(writeButton), WaitForEnd}),
                    ElementsAre());
    });
    EXPECT_THAT(Ask("STUDY", {tag::PatientID, tag::PatientName}), Contains("OTHER Иванова^Анна"));
}

TEST_F(QualityControlJourneys, ImagesAreCopiedUnderAnIdThatIsSomebodyElsesThereOnlyOnRequest) {
    const samples::Patient olga{.id = "A1", .name = "Olsen^Olga", .birthDate = "19800101"};
    test::PracticeArchive other(
        {.objects = {samples::Save({samples::CrThorax({.patient = olga, .number = 2, .matrix = 16})},
                                   test::SandboxFolder() / "olga")}});
    const auto list = [&](std::uint32_t tag, const std::string& value) {
        document->GetWorkList().GetSelectedStudies().at(0)->SetAttributeValue(tag, value);
    };
    Work([&] {
        AddArchive(other);
        Choose("Berg, Bo");
        EXPECT_THAT(CopyToArchive(IDOK), HasSubstr("2 of 2 images copied."));
        EXPECT_THAT(CopyToArchive(IDOK), HasSubstr("2 of 2 images copied.")) << "the same patient";
        list(tag::PatientBirthDate, "20010203");
        EXPECT_THAT(CopyToArchive(platform::IDNO), HasSubstr("somebody else:\nBerg, Bo, born 02-04-1971"));
        Choose("Hansen, Anna");
        EXPECT_THAT(CopyToArchive(platform::IDNO), HasSubstr("somebody else:\nOlsen, Olga"));
        list(tag::PatientName, "^"); // as archives do that cannot write her letters
        EXPECT_THAT(CopyToArchive(platform::IDNO), HasSubstr("Olsen, Olga"));
        other.Order("fault find status 0xC000");
        EXPECT_THAT(CopyToArchive(IDOK), HasSubstr("does not answer"));
        other.Stop();
        EXPECT_THAT(CopyToArchive(IDOK), HasSubstr("does not answer"));
        other.Restart();
    });
    EXPECT_THAT(AskArchive(other, "STUDY", {tag::PatientID, tag::PatientName}),
                UnorderedElementsAre("A1 Olsen^Olga", "B1 Berg^Bo"));
}

class CorrectedCopy : public QualityControlJourneys, public WithParamInterface<const char*> {};

// Also where the patient's ID alone was corrected
INSTANTIATE_TEST_SUITE_P(For, CorrectedCopy, Values("Vik", "Berg"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(CorrectedCopy, IsTakenBackOnlyOnRequest) {
    const std::string name = GetParam(), firstName = name == "Berg" ? "Bo" : "Per";
    const auto corrected =
        samples::Save({samples::CrThorax({.patient = bo, .matrix = 16})}, test::SandboxFolder() / "corrected");
    for (const auto& file : std::filesystem::directory_iterator(corrected))
        ASSERT_EQ(test::ServerProcess({"dcmodify", "-nb", "-m", "PatientName=" + name + "^" + firstName, "-m",
                                       "PatientID=P1", file.path().string()},
                                      corrected)
                      .WaitForEnd(),
                  0);
    test::PracticeArchive other({.objects = {corrected}});
    const auto owners = [&] { return AskArchive(other, "STUDY", {tag::PatientID, tag::PatientName}); };
    Work([&] {
        AddArchive(other);
        Choose("Berg, Bo");
        EXPECT_THAT(CopyToArchive(platform::IDNO), AllOf(HasSubstr(name + ", " + firstName), HasSubstr("P1")));
        EXPECT_THAT(owners(), ElementsAre("P1 " + name + "^" + firstName));

        const ScriptedDialogs user({Click(IDOK)});
        const ScriptedMessageBoxes boxes{platform::IDYES, IDOK};
        Execute(command::CopyToArchive);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 2; }));
        EXPECT_THAT(boxes.Texts().back(), HasSubstr("2 of 2 images copied."));
    });
}

TEST_F(QualityControlJourneys, WhoCopiesHearsWhoseTheImagesAreWhateverIsListedByThen) {
    test::PracticeArchive other;
    Work([&] {
        AddArchive(other);
        Choose("Hansen, Anna");
        archive.Order("fault move delay 200");
        EXPECT_THAT(CopyToArchive(IDOK, [&] { Execute(command::Refresh); }),
                    AllOf(StartsWith("Hansen, Anna (A1), study of"), HasSubstr("4 of 4 images copied.")));
    });
}

TEST_F(QualityControlJourneys, AnArchiveWithoutALoginTakesADiscsStudyAndAllowsNoChanges) {
    const test::ForeignArchive other(test::ForeignArchive::Maker::Orthanc, {{"XQZAE", 3000}});
    DMArchiveLocation location("Disc", MakeDisc(), false);
    Work([&] {
        auto& locations = document->GetArchiveLocations();
        DMArchiveLocation& master = *locations.GetMasterArchiveLocation();
        locations.UpdateArchiveLocation(master, {master.GetName(), "127.0.0.1", other.AeTitle(), other.Port(),
                                                 ArchiveLocationType::Archive, "", true, 0});
        DMPACSProfile& profile = *document->GetPACSProfileManager().GetProfileAt(0);
        profile.SetArchiveLocation(&location);
        profile.SetSearchFilter(nullptr);
        ClickProfile(*window, 0);
        Choose("Hansen, A.");
        EXPECT_TRUE(
            test::ProcessEventsUntil([&] { return GetCommandState(*window, command::ImportSelectedImages).enabled; }));
        const auto login = GetCommandState(*window, command::QualityControlLogin);
        EXPECT_FALSE(login.enabled);
        EXPECT_THAT(login.text.value_or(""), HasSubstr("allows no changes"));
        Order(command::ImportSelectedImages, {Enter(newPatientId, "A2", nextButton), Click(writeButton), WaitForEnd});

        profile.SetArchiveLocation(&master);
        ClickProfile(*window, 1);
        Choose("Hansen, A.");
        EXPECT_EQ(document->GetWorkList().GetImages().size(), 4u);
        EXPECT_FALSE(GetCommandState(*window, command::EditPatient).enabled);
    });
}
