#include "ImageViewer/Views/DMFrameView.h"
#include "Integration/Dictation/DictationRecorder.h"
#include "Integration/Dictation/Speech.h"
#include "Integration/PacsConnect/DMCommandLineParser.h"
#include "Integration/PacsConnect/DMPCAGUI.h"
#include "Integration/PacsConnect/DMPCASpeechStarter.h"
#include "Lumedra/ProgramTest.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Images/DMImage.h"
#include "Support/FullDisk.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/SessionBus.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDialog>
#include <QDockWidget>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QShortcut>
#include <QTest>
#include <QTimer>
#include <dcmtk/dcmdata/dctk.h>

#include <filesystem>
#include <gmock/gmock.h>
#include <set>

using namespace testing;

// Information systems and barcodes open studies in the whole program.

namespace {

void SaveStudy(const std::string& patientId, int number, const std::string& accessionNumber,
               const std::filesystem::path& file,
               samples::Images (*make)(const samples::Examination&) = samples::CtThorax) {
    const samples::Examination examination{.patient = {.id = patientId, .name = patientId + "^Pat"},
                                           .number = number,
                                           .date = "2024010" + std::to_string(number),
                                           .matrix = 16,
                                           .images = 1};
    const auto image = make(examination).front()();
    image->putAndInsertString(DCM_AccessionNumber, accessionNumber.c_str());
    samples::Save(*image, file);
}

// A1, A2 and A3 are one patient's, A12 is another's. S1 is a number that two patients share. B7.1 is a part of an
// order. The study of DOE6 has two images.
const std::filesystem::path& StudyFolder() {
    static const std::filesystem::path folder = [] {
        const auto made = test::SandboxFolder() / "accession-numbers";
        std::filesystem::create_directory(made);
        for (const int number : {1, 2, 3})
            SaveStudy("DOE", number, "A" + std::to_string(number), made / std::to_string(number));
        SaveStudy("DOE1", 1, "A12", made / "other");
        SaveStudy("DOE5", 1, "M1", made / "ct");
        SaveStudy("DOE5", 2, "M2", made / "radiograph", samples::CrThorax);
        SaveStudy("DOE5", 3, "M3", made / "digital-radiograph", samples::DxThorax);
        SaveStudy("DOE4", 1, "B7.1", made / "part");
        SaveStudy("DOE2", 1, "S1", made / "shared");
        SaveStudy("DOE3", 1, "S1", made / "shared-too");
        const auto both = samples::CtThorax({.patient = {.id = "DOE6"}, .matrix = 16, .images = 2});
        samples::Save(*both.at(0)(), made / "first");
        samples::Save(*both.at(1)(), made / "second");
        return made;
    }();
    return folder;
}

std::string ReadUid(const std::string& file, const DcmTagKey& tag) {
    DcmFileFormat image;
    EXPECT_TRUE(image.loadFile((StudyFolder() / file).c_str()).good());
    OFString uid;
    image.getDataset()->findAndGetOFString(tag, uid);
    return uid.c_str();
}

// As an information system sends it, which may be wrong about the patient and the study.
std::string DescribeSelectedImage(const std::string& file, const std::string& patientId,
                                  const std::string& fileOfStudy = {}) {
    const auto getUid = [&](const DcmTagKey& tag) { return ReadUid(file, tag); };
    return "<SubDataSetPatient><Patient Selected=\"1\"><00100010>Roe^Jane</00100010><00100020>" + patientId +
           "</00100020></Patient><SubDataSetStudy><Study Selected=\"1\"><00080020>20991231</00080020><0020000d>" +
           ReadUid(fileOfStudy.empty() ? file : fileOfStudy, DCM_StudyInstanceUID) +
           "</0020000d></Study><SubDataSetSeries><Series Selected=\"1\"><0020000e>" + getUid(DCM_SeriesInstanceUID) +
           "</0020000e></Series><SubDataSetImage><Image Selected=\"1\"><00080018>" + getUid(DCM_SOPInstanceUID) +
           "</00080018><00100010>Roe^Jane</00100010></Image></SubDataSetImage>" +
           "</SubDataSetSeries></SubDataSetStudy></SubDataSetPatient>";
}

std::vector<std::string> GetSelectedNumbers(DMLumedraApp& app) {
    std::vector<std::string> numbers;
    for (const auto* const study : app.GetDocument().GetCurrentWorkList().GetSelectedStudies())
        numbers.push_back(study->GetAttributeValue(tag::AccessionNumber).value_or(""));
    return numbers;
}

class PacsConnectTest : public ProgramTest {
protected:
    void Run(const std::function<void(DMLumedraApp&)>& steps) {
        const test::ScriptedDialogs user({Press(platform::IDOK)});
        ProgramTest::Run([&](DMLumedraApp& app, DMLumedraFrameWnd&) {
            UseArchive(app, archive);
            steps(app);
            app.OnCmdMsg(command::ExitWithoutQuestion);
        });
    }

    test::PracticeArchive archive{{.objects = {StudyFolder()}}};
};

} // namespace

TEST(PacsConnectCommand, IsDividedAtBlanksBeforeMinusSigns) {
    EXPECT_THAT(SplitPacsConnectCommand(""), IsEmpty());
    EXPECT_THAT(SplitPacsConnectCommand("-aA 1-2 -v  -w"), ElementsAre("-aA 1-2", "-v ", "-w"));
    EXPECT_THAT(SplitPacsConnectCommand(" -v -w"), ElementsAre(" -v -w"));
    EXPECT_THAT(SplitPacsConnectCommand("-z<a>Thorax -e</a> -v"), ElementsAre("-z<a>Thorax -e</a>", "-v"));
}

TEST_F(PacsConnectTest, EachCommandHasItsResultAndShowsExactlyWhatItNames) {
    struct Case {
        std::string command;
        int result;
        std::vector<std::string> opened; // accession numbers, whose images are shown
        bool warns = false;
    };
    std::string tooMany;
    for (int number = 0; number < 101; ++number)
        tooMany += "-aA1 ";
    const std::vector<std::string> nothing, first{"A1"};
    const std::vector<Case> cases{
        {"-aA1", 100, first},
        // In its form refused, which changes nothing.
        {"", 52, first},
        {"A1", 53, first},
        {" -aA12", 53, first},
        {"-", 51, first},
        {"-A12", 51, first},
        {"-l", 51, first},
        {"-aA12 -q", 51, first},
        {"-h", 50, first},
        {"-aA12 -a", 54, first},
        {"-p", 55, first},
        {"-z", 55, first},
        {tooMany, 56, first},
        {"-pDOE1 -pDOE", 57, first},
        {"-v", 100, first},
        {"-t", 60, first},
        {"-m", 58, first},
        {"-aA12 -r", 59, first},
        {"-pDOE1 -m", 61, first},
        // Opened, added, or not found.
        {"-m -aA2", 100, {"A1", "A2"}},
        {"-m -aA2", 100, {"A1", "A2"}, true},
        {"-m -aA12", 6, {"A1", "A2"}, true},
        {"-pDOE -r", 100, {"A3"}},
        {"-pDOE", 100, {"A1", "A2", "A3"}},
        {"-aA12", 100, {"A12"}},
        {"-aA1 -aA12", 6, first, true},
        {"-aA3 -v", 100, {"A2", "A3"}},
        {"-aA1 -pDOE", 100, first},
        {"-aX -aA2 -s", 6, {"A2"}},
        {"-aA", 6, {"A2"}, true}, // who is read stays
        {"-pDO", 6, {"A2"}, true},
        {"-pDO -s", 6, nothing},  // and nobody is told
        {"-m -aA2", 100, {"A2"}}, // as nothing is open
        // Somebody else's, or of two people.
        {"-aA12 -pDOE", 8, nothing, true},
        {"-aS1", 30, nothing, true},
        {"-pDOE -m", 61, nothing}, // the list has both
        {"-z<nothing/>", 30, nothing, true},
        {"-z" + DescribeSelectedImage("1", "DOE") + DescribeSelectedImage("other", "DOE1"), 30, nothing, true},
        {"-z" + DescribeSelectedImage("1", "DOE1"), 8, nothing, true},
        {"-s -z" + DescribeSelectedImage("1", "DOE1"), 8, nothing},
        {"-z" + DescribeSelectedImage("other", "DOE", "1"), 8, nothing, true},
        {"-z<SubDataSetPatient><SubDataSetStudy><Study Selected=\"1\"><0020000d>1.2</0020000d></Study>"
         "</SubDataSetStudy></SubDataSetPatient>",
         6, nothing, true},
    };
    // The last study before one belongs to it.
    DMEasyPersist::WriteDWORD("RelevantStudy\\Criteria1\\DicomAttribute1", "Tag", tag::Modality, false);
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        for (const Case& current : cases) {
            SCOPED_TRACE(current.command.substr(0, 30));
            const auto boxes =
                current.warns ? test::ScriptedMessageBoxes{platform::IDOK} : test::ScriptedMessageBoxes{};
            EXPECT_EQ(PacsConnectCommand(current.command, document), current.result);
            const bool isAnyShown =
                QTest::qWaitFor([&] { return document.AreImagesShown(); }, current.opened.empty() ? 100 : 10000);
            EXPECT_EQ(isAnyShown, !current.opened.empty());
            if (isAnyShown) {
                EXPECT_THAT(GetSelectedNumbers(app), UnorderedElementsAreArray(current.opened));
            }
        }
    });
}

TEST_F(PacsConnectTest, OfTwoPatientsWithOneNumberTheOneWhomTheCommandNamesIsOpened) {
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        for (const std::string id : {"DOE2", "DOE3"}) {
            SCOPED_TRACE(id);
            EXPECT_EQ(PacsConnectCommand("-aS1 -p" + id, document), 100);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.AreImagesShown(); }));
            const auto studies = document.GetWorkList().GetSelectedStudies();
            ASSERT_THAT(studies, SizeIs(1));
            EXPECT_EQ(studies[0]->GetAttributeValue(tag::PatientID, Relatives::Ancestors), id);
            const test::ScriptedMessageBoxes alreadyOpen{platform::IDOK};
            EXPECT_EQ(PacsConnectCommand("-m -aS1 -p" + id, document), 100);
        }
    });
}

TEST_F(PacsConnectTest, WhatACommandOpensIsListedOnce) {
    for (const auto& command : {std::string("-aA12"), "-z" + DescribeSelectedImage("1", "DOE")})
        Run([&](DMLumedraApp& app) {
            archive.Order("forget");
            EXPECT_EQ(PacsConnectCommand(command, app.GetDocument()), 100);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
            const auto listsImages = [](const auto& request) { return request["00080052"] == "IMAGE"; };
            EXPECT_EQ(std::ranges::count_if(archive.Seen("request"), listsImages), 1) << command;
        });
}

TEST_F(PacsConnectTest, AStudyThatOnlyTheWorkListLacksIsNotCalledMissingInTheArchive) {
    Run([&](DMLumedraApp& app) {
        EXPECT_EQ(PacsConnectCommand("-aA1", app.GetDocument()), 100);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        EXPECT_EQ(PacsConnectCommand("-m -aA12", app.GetDocument()), 6);
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("A12 is not in the work list")));
    });
}

TEST_F(PacsConnectTest, TheWarningOfAWrongPatientHasTheKeyboardAndNotTheListWithHim) {
    Run([&](DMLumedraApp& app) {
        auto* const presenter = platform::SetMessageBoxPresenter(nullptr); // the box itself is wanted
        EXPECT_EQ(PacsConnectCommand("-aA12 -pDOE", app.GetDocument()), 8);
        platform::SetMessageBoxPresenter(presenter);
        EXPECT_TRUE(QTest::qWaitFor([] { return qobject_cast<QMessageBox*>(QApplication::activeWindow()); }, 1000));
    });
}

TEST_F(PacsConnectTest, ImagesThatAreToldInACommandBearTheNameAndDateThatTheArchiveKnows) {
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        for (const char* const told : {"DOE", ""}) {
            EXPECT_EQ(PacsConnectCommand("-z" + DescribeSelectedImage("1", told), document), 100);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.AreImagesShown(); }));
            EXPECT_EQ(document.GetTitle(), "Doe, Pat");
            const auto images = document.GetWorkList().GetSelectedImages();
            ASSERT_THAT(images, SizeIs(1));
            EXPECT_TRUE(images[0]->IsLoaded());
            EXPECT_EQ(images[0]->GetAttributeValue(tag::PatientName, Relatives::Ancestors), "Doe, Pat");
            EXPECT_EQ(images[0]->GetAttributeValue(tag::PatientID, Relatives::Ancestors), "DOE");
            EXPECT_EQ(images[0]->GetAttributeValue(tag::StudyDate, Relatives::Ancestors), "2024-01-01");
        }
    });
}

TEST_F(PacsConnectTest, ImagesThatACommandLeavesOutAreNotCalledNewBeforeTheStudyIsDiagnosed) {
    Run([&](DMLumedraApp& app) {
        EXPECT_EQ(PacsConnectCommand("-z" + DescribeSelectedImage("first", "DOE6"), app.GetDocument()), 100);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        auto& window = *app.GetViewerManager().GetFirstVisibleImageViewer();
        const test::ScriptedMessageBoxes noQuestion;
        window.GetActions().Execute(command::MarkDiagnosed);
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return platform::GetCommandState(window, command::MarkDiagnosed).checked.value_or(false); }));
    });
}

TEST_F(PacsConnectTest, AStudyOfAnotherKindIsSeenBesideThoseThatAreOpen) {
    const auto findSeen = [] {
        std::set<std::string> seen;
        for (QWidget* const widget : QApplication::allWidgets())
            if (const auto* const viewport = dynamic_cast<DMFrameView*>(widget);
                viewport && viewport->GetCurrentImage())
                seen.insert(
                    viewport->GetCurrentImage()->GetAttributeValue(tag::Modality, Relatives::Ancestors).value());
        return seen;
    };
    const std::pair<std::vector<const char*>, std::set<std::string>> cases[] = {
        {{"-aM1", "-m -aM2"}, {"CR", "CT"}}, {{"-aM3", "-m -aM2", "-m -aM1"}, {"CR", "CT", "DX"}}};
    Run([&](DMLumedraApp& app) {
        for (const auto& [commands, expected] : cases) {
            for (const char* const command : commands) {
                EXPECT_EQ(PacsConnectCommand(command, app.GetDocument()), 100);
                EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
            }
            EXPECT_EQ(findSeen(), expected);
        }
    });
}

TEST_F(PacsConnectTest, LocksTheWorkstationToTheImagesThatItOpens) {
    Run([&](DMLumedraApp& app) {
        DMViewerManager& viewerManager = app.GetViewerManager();
        EXPECT_EQ(PacsConnectCommand("-lt", app.GetDocument()), 100);
        EXPECT_FALSE(viewerManager.GetMainWorklistViewer()->isVisible());
        EXPECT_EQ(PacsConnectCommand("-aA1", app.GetDocument()), 100);
        EXPECT_TRUE(viewerManager.HasVisibleImageViewer());
        const auto* const profiles = viewerManager.GetFirstVisibleImageViewer()->findChild<QDockWidget*>("59454");
        EXPECT_FALSE(profiles->isVisible()) << "with which others could be opened";
        app.OnCmdMsg(command::MinimiseWorkList); // as after a dictation
        EXPECT_FALSE(viewerManager.GetMainWorklistViewer()->isVisible());
        EXPECT_EQ(PacsConnectCommand("-lf", app.GetDocument()), 100);
        EXPECT_TRUE(viewerManager.GetMainWorklistViewer()->isVisible());
    });
}

TEST_F(PacsConnectTest, TellsWhenImagesHaveNotCome) {
    Run([&](DMLumedraApp& app) {
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        archive.Order("fault image status 0x0110");
        EXPECT_EQ(PacsConnectCommand("-aA1", app.GetDocument()), 100) << "they are on their way";
        EXPECT_EQ(PacsConnectCommand("-b", app.GetDocument()), 62);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        EXPECT_EQ(PacsConnectCommand("-b", app.GetDocument()), 30);
    });
}

TEST_F(PacsConnectTest, AnswersThatTheArchiveWasNotThere) {
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        EXPECT_EQ(PacsConnectCommand("-aA1", document), 100);
        for (const char* const command : {"-aA12", "-pDOE1", "-m -aA2"}) {
            SCOPED_TRACE(command);
            const test::ScriptedMessageBoxes boxes{platform::IDOK};
            archive.Order("fault find status 0xA700");
            EXPECT_EQ(PacsConnectCommand(command, document), 30);
            archive.Order("clear");
            EXPECT_THAT(boxes.Texts(), SizeIs(1));
            QTest::qWait(50);
            EXPECT_THAT(boxes.Texts(), SizeIs(1)) << "told once";
            EXPECT_EQ(PacsConnectCommand("-aA1 -s", document), 100);
        }
    });
}

TEST_F(PacsConnectTest, DictatesTheStudyThatItOpensAndLeavesItUntilTheEnd) {
    DictationRecorder recorder(DictationRecorder::Classes{{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}});
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        {
            const test::ScriptedMessageBoxes boxes{platform::IDOK};
            EXPECT_EQ(PacsConnectCommand("-aA1 -t", document), 30) << "there is no dictation system";
        }
        DMSpeechConfiguration configuration{.type = "TEST"};
        ASSERT_TRUE(DMSpeechSetting(configuration).Save());
        EXPECT_EQ(PacsConnectCommand("-aA2 -aA1 -t", document), 60);
        EXPECT_EQ(PacsConnectCommand("-aX -t -s", document), 6);
        EXPECT_THAT(recorder.TakeCalls(), IsEmpty());

        EXPECT_EQ(PacsConnectCommand("-aA1 -t", document), 100);
        EXPECT_THAT(recorder.TakeCalls(), ElementsAre("new test", "test 7 'A1' 'DOE^Pat'"));
        for (const int answer : {platform::IDNO, platform::IDYES}) { // to give it up
            const test::ScriptedMessageBoxes boxes{answer};
            EXPECT_EQ(PacsConnectCommand("-aA12 -t", document), 30);
            EXPECT_THAT(boxes.Texts(), IsEmpty()) << "the information system does not wait for the user";
            EXPECT_THAT(GetSelectedNumbers(app), ElementsAre("A1"));
            EXPECT_TRUE(SpeechGetDictationPatient());
            QTest::qWait(50);
            EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("Doe, Pat (DOE)")));
        }
        EXPECT_EQ(PacsConnectCommand("-aA12 -t", document), 100);
        EXPECT_THAT(recorder.TakeCalls(), ElementsAre("new test", "test 7 'A12' 'DOE1^Pat'"));
        DictationFinished("A12", 1, document);
        QTest::qWait(50);
    });
}

TEST_F(PacsConnectTest, OpensTheNextStudyBesideANoticeOfTheDictationSystem) {
    DMSpeechConfiguration configuration{.type = "NONE"};
    Run([&](DMLumedraApp& app) {
        ASSERT_TRUE(DMSpeechSetting(configuration).Save());
        auto* const presenter = platform::SetMessageBoxPresenter(nullptr);
        const auto isNoticeShown = [] {
            return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
                return qobject_cast<const QMessageBox*>(window) && window->isVisible();
            });
        };
        QTimer::singleShot(3000, [] { // else it would wait for the user
            if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
                box->reject();
        });
        DictationFinished("OTHER", 0, app.GetDocument());
        EXPECT_TRUE(test::ProcessEventsUntil(isNoticeShown)) << "that it was not started here";
        EXPECT_EQ(PacsConnectCommand("-aA1", app.GetDocument()), 100);
        EXPECT_FALSE(isNoticeShown());
        platform::SetMessageBoxPresenter(presenter);
    });
}

// As the session bus does while the first command waits for the archive.
TEST_F(PacsConnectTest, RefusesWhatWouldReplaceImagesThatAreNeeded) {
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        archive.Order("fault find delay 300 times 1");
        int second = 0;
        QTimer::singleShot(50, [&] { second = PacsConnectCommand("-aA12", document); });
        EXPECT_EQ(PacsConnectCommand("-aA1", document), 100);
        EXPECT_EQ(second, 30);
        EXPECT_THAT(GetSelectedNumbers(app), ElementsAre("A1"));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return document.AreImagesShown(); }));

        std::vector<int> results;
        QDialog dialog; // of the user
        QTimer::singleShot(0, &dialog, [&] {
            for (const char* const command : {"-aA12", "-z<WorkList/>", "-x"})
                results.push_back(PacsConnectCommand(command, document));
            dialog.reject();
        });
        dialog.exec();
        EXPECT_THAT(results, ElementsAre(30, 30, 100));
        EXPECT_THAT(GetSelectedNumbers(app), ElementsAre("A1"));

        document.SetWorkListInUse(true);
        EXPECT_EQ(PacsConnectCommand("-aA12", document), 30);
        EXPECT_EQ(PacsConnectCommand("-i", document), 30);
        EXPECT_EQ(PacsConnectCommand("-n", document), 100) << "the images stay";
        document.SetWorkListInUse(false);

        archive.Order("fault find delay 100"); // also for what is still asked about the shown images
        int question = 0;
        QTimer::singleShot(50, [&] { question = PacsConnectCommand("-b", document); });
        EXPECT_EQ(PacsConnectCommand("-m -aA2", document), 100);
        EXPECT_EQ(question, 100) << "the images of the first study are there";
    });
}

TEST(PacsConnectWindowActions, OfSeveralTheMostImportantIsCarriedOut) {
    DMPCAGUI actions;
    EXPECT_EQ(actions.Execute(), DMErrorCodePacsConnect::LumedraUnknown);
    unsigned expected[] = {command::CloseImages,   command::RestoreImageViewers, command::MinimiseImageViewers,
                           command::EndLockedMode, command::StartLockedMode,     command::ExitWithoutQuestion};
    void (DMPCAGUI::*requests[])() = {&DMPCAGUI::RequestHideViewers, &DMPCAGUI::RequestRestore,
                                      &DMPCAGUI::RequestMinimise,    &DMPCAGUI::RequestUnlock,
                                      &DMPCAGUI::RequestLock,        &DMPCAGUI::RequestExit};
    for (std::size_t i = 0; i < std::size(requests); ++i) {
        (actions.*requests[i])();
        EXPECT_EQ(actions.GetCommand(), expected[i]);
    }
}

// Barcodes

namespace {

void WriteOrder(const std::filesystem::path& folder, const std::string& accessionNumber, const char* patientId,
                const char* name = "") {
    std::filesystem::create_directories(folder);
    DcmFileFormat entry;
    if (*name)
        entry.getDataset()->putAndInsertString(DCM_PatientName, name);
    entry.getDataset()->putAndInsertString(DCM_PatientID, patientId);
    entry.getDataset()->putAndInsertString(DCM_AccessionNumber, accessionNumber.c_str());
    entry.saveFile((folder / accessionNumber).c_str(), EXS_LittleEndianExplicit);
}

void UseWorkListServer(DMLumedraApp& app, const test::PracticeArchive& server) {
    app.GetDocument().GetDicomNetwork().SetMwlServerLocation(
        {"", "127.0.0.1", "WORKLIST", server.Port(), ArchiveLocationType::WorklistServer, "", false, 0});
}

void Scan(QWidget& window, const std::string& code) {
    QTest::keyClick(&window, Qt::Key_Space);
    QTest::keyClick(&window, Qt::Key_Backspace);
    QTest::keyClicks(&window, QString::fromStdString(code));
    QTest::keyClick(&window, Qt::Key_Space);
    QTest::keyClick(&window, Qt::Key_Backspace);
}

void Configure(DMBarcodeReaderConfiguration configuration) {
    ASSERT_TRUE(DMBarcodeReaderSetting(configuration).Save());
}

} // namespace

TEST_F(PacsConnectTest, AScannedCodeOpensItsStudyWhateverWindowHasTheFocus) {
    Run([&](DMLumedraApp& app) {
        const auto opens = [&](const std::string& number) {
            return test::ProcessEventsUntil(
                [&] { return app.GetDocument().AreImagesShown() && GetSelectedNumbers(app) == std::vector{number}; });
        };
        Configure({.showWorkListViewer = false, .startupSpeech = false});
        Scan(*app.GetViewerManager().GetMainWorklistViewer(), "A12");
        EXPECT_TRUE(opens("A12"));
        Configure({.showWorkListViewer = false,
                   .startupSpeech = false,
                   .barcodeUse = BarcodeUse::LastCharacters,
                   .numberOfCharacters = 2});
        Scan(*app.GetViewerManager().GetFirstVisibleImageViewer(), "XYA1");
        EXPECT_TRUE(opens("A1"));

        QLineEdit field;
        field.show();
        const auto focus = [&] {
            field.activateWindow();
            field.setFocus();
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return field.hasFocus(); }));
        };
        focus();
        Scan(field, "A3");
        EXPECT_TRUE(opens("A3"));
        field.setEchoMode(QLineEdit::Password);
        focus();
        Scan(field, "A1");
        QTest::qWait(100);
        EXPECT_TRUE(opens("A3")) << "what is typed there is nobody's business";

        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        field.setEchoMode(QLineEdit::Normal);
        QTest::keyClick(&field, Qt::Key_Space);
        QTest::keyClick(&field, Qt::Key_Backspace);
        QTest::keyClicks(&field, "A1#");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        EXPECT_THAT(boxes.Texts(), ElementsAre("The barcode scan was not accepted: A1#"));
    });
}

TEST_F(PacsConnectTest, AScannedPatientIdStartsTheDictationOfTheStudyThatItOpens) {
    DictationRecorder recorder(DictationRecorder::Classes{{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}});
    DMSpeechConfiguration configuration{.type = "TEST"};
    ASSERT_TRUE(DMSpeechSetting(configuration).Save());
    DMBarcodeReaderConfiguration reader{.showWorkListViewer = false, .startupSpeech = true};
    reader.queryTag = tag::PatientID;
    Configure(reader);
    Run([&](DMLumedraApp& app) {
        Scan(*app.GetViewerManager().GetMainWorklistViewer(), "DOE1");
        EXPECT_TRUE(test::ProcessEventsUntil([] { return SpeechGetDictationPatient().has_value(); }));
        EXPECT_THAT(recorder.TakeCalls(), ElementsAre("new test", "test 7 'A12' 'DOE1^Pat'"));
        DictationFinished("A12", 1, app.GetDocument());
        QTest::qWait(50);
    });
}

TEST_F(PacsConnectTest, AScannedPatientIdShowsTheImagesAndNothingElseWithoutADictationSystem) {
    DMBarcodeReaderConfiguration reader{.showWorkListViewer = false, .startupSpeech = true};
    reader.queryTag = tag::PatientID;
    Configure(reader);
    Run([&](DMLumedraApp& app) {
        Scan(*app.GetViewerManager().GetMainWorklistViewer(), "DOE1");
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return QApplication::activeWindow() == app.GetViewerManager().GetFirstVisibleImageViewer(); }));
    });
}

TEST_F(PacsConnectTest, ACodeThatIsCutIsTheBeginningOfANumberUnlessThereIsOneLikeIt) {
    struct Case {
        const char* code;
        int characters;
        std::vector<std::string> opened;
        bool warns = false;
    };
    const std::vector<Case> cases{
        {"B7002", 2, {"B7.1"}}, {"A1999", 2, {"A1"}}, {"B7", 2, {"A1"}, true}, {"A12", 1, {}, true}};
    Run([&](DMLumedraApp& app) {
        DMLumedraDoc& document = app.GetDocument();
        for (const Case& current : cases) {
            SCOPED_TRACE(current.code);
            Configure({.showWorkListViewer = false,
                       .startupSpeech = false,
                       .barcodeUse = BarcodeUse::FirstCharacters,
                       .numberOfCharacters = current.characters});
            const auto boxes =
                current.warns ? test::ScriptedMessageBoxes{platform::IDOK} : test::ScriptedMessageBoxes{};
            Scan(*app.GetViewerManager().GetMainWorklistViewer(), current.code);
            EXPECT_TRUE(test::ProcessEventsUntil([&] {
                return current.warns ? !boxes.Texts().empty()
                                     : document.AreImagesShown() && GetSelectedNumbers(app) == current.opened;
            }));
            EXPECT_EQ(document.AreImagesShown(), !current.opened.empty());
        }
    });
}

TEST_F(PacsConnectTest, AScanPressesNoButton) {
    Configure({.showWorkListViewer = false, .startupSpeech = false});
    Run([&](DMLumedraApp&) {
        QPushButton button("&Yes");
        int count = 0;
        QObject::connect(&button, &QPushButton::clicked, [&] { ++count; });
        button.show();
        button.activateWindow();
        button.setFocus();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return button.hasFocus(); }));
        QShortcut letter(QKeySequence("Y"), &button, [&] { ++count; });
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        Scan(button, "Y");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); })) << "it is no study";
        QTest::qWait(200);
        EXPECT_EQ(count, 0);
        EXPECT_FALSE(button.isDown());
        QTest::keyClick(&button, Qt::Key_Space);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return count == 1; })) << "somebody's finger, or a remote desktop";
        QTest::keyClick(&button, Qt::Key_Y);
        EXPECT_EQ(count, 2);
    });
}

TEST_F(PacsConnectTest, AScanStandsInTheTextOfWhoIsWriting) {
    Configure({.showWorkListViewer = false, .startupSpeech = false});
    Run([&](DMLumedraApp& app) {
        app.GetDocument().SetWorkListInUse(true);
        QPushButton button;
        QLineEdit field("finger");
        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
        for (QWidget* const widget : std::initializer_list<QWidget*>{&button, &field}) {
            const auto former = boxes.Texts().size();
            widget->show();
            widget->activateWindow();
            widget->setFocus();
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return widget->hasFocus(); }));
            Scan(*widget, "A1");
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() > former; }));
        }
        EXPECT_EQ(field.text(), "fingerA1");
        EXPECT_THAT(boxes.Texts(), Each(EndsWith("then scan again.")));
        app.GetDocument().SetWorkListInUse(false);
    });
}

TEST_F(PacsConnectTest, AWorkListServerKnowsWhoseScannedNumberItIs) {
    const auto folder = test::SandboxFolder() / "worklist";
    for (const char* const order : {"ORDER7", "A2", "A3"})
        WriteOrder(folder, order, "DOE");
    WriteOrder(folder, "ORDER8", "DOE", "Roe^Jane"); // whose ID a device has given to somebody else
    const test::PracticeArchive server({.worklist = folder, .aeTitle = "WORKLIST"});
    Configure({.showWorkListViewer = false,
               .showRelevantStudies = true,
               .startupSpeech = false,
               .queryWorklistServer = true});
    DMEasyPersist::WriteDWORD("RelevantStudy\\Criteria1\\DicomAttribute1", "Tag", tag::Modality, false);
    Run([&](DMLumedraApp& app) {
        UseWorkListServer(app, server);
        QWidget& window = *app.GetViewerManager().GetMainWorklistViewer();
        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK, platform::IDOK, platform::IDOK};
        Scan(window, "A3");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        Scan(window, "ORDER7");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        EXPECT_THAT(GetSelectedNumbers(app), UnorderedElementsAre("A2", "A3")) << "the last study and an earlier one";
        Scan(window, "A2");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 2; }));

        Scan(window, "ORDER8");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 3; }));
        Scan(window, "ORDER");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == 4; }));
        EXPECT_THAT(boxes.Texts(),
                    ElementsAre(HasSubstr("not the one with the scanned accession number ORDER7, which may"),
                                HasSubstr("not the one with the scanned accession number A2, which is an earlier one"),
                                AllOf(HasSubstr("somebody else"), HasSubstr("ORDER8 is for:\nRoe, Jane")),
                                "Could not find patient ID for the scanned accession number"));
    });
}

TEST_F(PacsConnectTest, AScanOpensNobodyElseWhereAWorkListServerAnswersWithAllItsOrders) {
    const auto folder = test::SandboxFolder() / "all-orders";
    for (const auto& [patientId, order] : {std::pair("DOE", "A3"), {"DOE1", "A12"}})
        WriteOrder(folder, order, patientId);
    const test::PracticeArchive server({.worklist = folder, .orders = {"extra-keys ignore"}, .aeTitle = "WORKLIST"});
    Configure({.showWorkListViewer = false, .startupSpeech = false, .queryWorklistServer = true});
    Run([&](DMLumedraApp& app) {
        UseWorkListServer(app, server);
        QWidget& window = *app.GetViewerManager().GetMainWorklistViewer();
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        Scan(window, "A12");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        std::filesystem::remove(folder / "A12");
        Scan(window, "A12");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        EXPECT_THAT(boxes.Texts(), ElementsAre("Could not find patient ID for the scanned accession number"));
        EXPECT_THAT(GetSelectedNumbers(app), ElementsAre("A12"));
    });
}

TEST_F(PacsConnectTest, TheScannedOrderIsDictatedAndNoOther) {
    const auto folder = test::SandboxFolder() / "two-of-a-day";
    const auto orders = folder / "worklist";
    std::filesystem::create_directories(orders);
    std::filesystem::copy_file(StudyFolder() / "2", folder / "earlier");
    const auto run = [&](const std::vector<std::string>& command) {
        EXPECT_EQ(test::ServerProcess(command, folder).WaitForEnd(), 0);
    };
    run({"dcmodify", "-nb", "-m", "StudyDate=20240103", "earlier"}); // as that of A3
    run({"storescu", "-aec", archive.AeTitle(), "127.0.0.1", std::to_string(archive.Port()), "earlier"});
    for (const char* const order : {"A2", "ORDER7"})
        WriteOrder(orders, order, "DOE");
    const test::PracticeArchive server({.worklist = orders, .aeTitle = "WORKLIST"});
    DictationRecorder recorder(DictationRecorder::Classes{{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}});
    DMSpeechConfiguration dictation{.type = "TEST"};
    ASSERT_TRUE(DMSpeechSetting(dictation).Save());
    Configure({.showWorkListViewer = false, .startupSpeech = true, .queryWorklistServer = true});
    Run([&](DMLumedraApp& app) {
        UseWorkListServer(app, server);
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        Scan(*app.GetViewerManager().GetMainWorklistViewer(), "ORDER7");
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
        EXPECT_THAT(boxes.Texts(), ElementsAre(AllOf(HasSubstr("still be to come"), HasSubstr("was not started"))));
        EXPECT_THAT(recorder.TakeCalls(), IsEmpty());
        Scan(*app.GetViewerManager().GetMainWorklistViewer(), "A2");
        EXPECT_TRUE(test::ProcessEventsUntil([] { return SpeechGetDictationPatient().has_value(); }));
        EXPECT_THAT(recorder.TakeCalls(), ElementsAre("new test", "test 7 'A2' 'DOE^Pat'"));
        DictationFinished("A2", 1, app.GetDocument());
        QTest::qWait(50);
    });
}

TEST_F(PacsConnectTest, CallersAreRefusedWhileTheEndAsksTheUserAndAfterItTheBusMayStartAnother) {
    const test::SessionBus bus;
    struct User : test::ScriptedMessageBoxes {
        using ScriptedMessageBoxes::ScriptedMessageBoxes;
        int Show(const platform::MessageBoxRequest& request) override {
            QProcess caller;
            caller.start("dbus-send",
                         {"--print-reply=literal", "--dest=org.lumedra.Workstation", "/org/lumedra/Workstation",
                          "org.lumedra.Workstation.PCACommand", "string:-aA1"});
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return caller.state() == QProcess::NotRunning; }));
            answer = caller.readAll().trimmed().toStdString();
            return ScriptedMessageBoxes::Show(request);
        }
        std::string answer;
    } user{platform::IDCANCEL};
    std::optional<test::FullDisk> disk;
    Run([&](DMLumedraApp& app) {
        app.GetDocument().SaveSettings();
        disk.emplace();
    });
    disk.reset();
    EXPECT_THAT(user.Texts(), ElementsAre(HasSubstr("Not all settings could be saved.")));
    EXPECT_EQ(user.answer, "int32 30");
    EXPECT_FALSE(QDBusConnection::sessionBus().interface()->isServiceRegistered("org.lumedra.Workstation").value());
}
