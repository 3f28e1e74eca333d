#include "Integration/Dictation/Speech.h"

#include "Integration/Dictation/CSpeechDlg.h"
#include "Integration/Dictation/DMSelectionLindmoor.h"
#include "Integration/Dictation/DictationRecorder.h"
#include "Integration/Dictation/DictationSystems.h"
#include "Integration/Dictation/DictationTest.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"

#include <QApplication>
#include <QPushButton>
#include <QTimer>

#include <semaphore>

// What dictation systems are told, and what follows from what they tell.

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;

namespace {

constexpr int OK = platform::IDOK, Yes = platform::IDYES, No = platform::IDNO;

struct Product {
    const char* name;
    const char* type; // as it is configured
    DictationRecorder::Classes classes;
    std::vector<std::string> start; // its calls
    int completed = 0;              // the code that tells it
};

void PrintTo(const Product& product, std::ostream* output) {
    *output << product.name;
}

const Product testSystem{
    "Test", "TEST", {{"{0FF70BFB-33F8-4A8E-89CD-C4B00B347B11}", "test"}}, {"new test", "test 7 '100' 'Pappas^Maria'"}};
const Product ins{"INS",
                  "INS",
                  {{"{6BBF39DF-FA78-482C-9309-436191554C3A}", "bridge"}},
                  {"new bridge", "bridge 8 '100' 'Pappas^Maria'"}};
const Product dictaphone{"Dictaphone",
                         "DICTAPHONE",
                         {{"{1BCF8B98-3CD3-11D6-BB0F-0010A4ED4949}", "link"}},
                         {"new link", "link 7 '100' 'Pappas^Maria'"},
                         1};
const Product g2Version2{
    "G2Version2", "G2", {{"{7576D634-0689-4AF4-8815-90B3E20F58BD}", "g2"}}, {"new g2", "g2 7 '100' 'Pappas^Maria'"}};
const Product g2Version3{"G2Version3",
                         "G2",
                         {{"{7576D634-0689-4AF4-8815-90B3E20F58BD}", "g2"},
                          {"{3F136325-8B0D-41C9-8651-97B55315C2F1}", "request"},
                          {"{6F2CC679-BD84-4504-924F-DCCF23351A89}", "examination"},
                          {"{FE1FA954-E1A3-48D2-A994-A3DB4B06DCE7}", "patient"},
                          {"{9F468892-E42C-4BAF-B997-38B54E43D982}", "examinations"}},
                         {"new g2", "new request", "new examination", "new patient", "new examinations", "request 8 ''",
                          "request 12 'Gregor^Anna'", "request 10 '20240328'", "examination 8 '100'",
                          "examination 10 'CT'", "examinations 7 examination", "patient 10 '4711'",
                          "patient 8 'Pappas^Maria'", "patient 12 '19610417'", "patient 14 'F'", "examination 12 ''",
                          "examination 14 ''", "g2 8 request examinations patient"}};

class SpeechTest : public DictationTest {
protected:
    ~SpeechTest() override { DeleteSpeech(); }

    void Configure(const char* type, int behaviour = 0) {
        DMEasyPersist::WriteString("SPEECH", "TYPE", type, false);
        DMEasyPersist::WriteDWORD("SPEECH", "BEHAVIOUR", static_cast<DWORD>(behaviour), false);
    }
    bool Start(const std::string& command = "") { return SpeechStartDictation(document, command); }
    void Finish(const std::string& accessionNumber, int resultCode = 0) {
        SpeechDictationFinished(document, accessionNumber, resultCode);
        platform::RunPostedWork();
    }
    std::size_t CountDiagnosed() { return document.GetOperations().GetAttributeWriter().DescribeWaiting().size(); }
};

} // namespace

class DictationSystemTest : public SpeechTest, public testing::WithParamInterface<Product> {
protected:
    DictationSystemTest() {
        study.SetAttributeValue(tag::Modality, "CT");
        study.SetAttributeValue(tag::RequestingPhysician, "Gregor^Anna");
        if (product.classes.size() == 1)
            WriteMachineString("Versie", "update", "SOFTWARE\\G2Speech\\g2flow\\", "2.2");
        Configure(product.type);
    }

    DMDicomTreeElement& AddStudy() {
        AddStudies({{"100"}});
        return *patient.GetChildren().front();
    }

    DMDicomTreeElement& study = AddStudy();
    const Product& product = GetParam();
    std::optional<DictationRecorder> recorder{product.classes};
};
INSTANTIATE_TEST_SUITE_P(, DictationSystemTest, testing::Values(testSystem, ins, dictaphone, g2Version2, g2Version3),
                         [](const auto& info) { return info.param.name; });

TEST_P(DictationSystemTest, IsToldOfEachDictationAndTellsItsEnd) {
    EXPECT_TRUE(Start());
    EXPECT_EQ(recorder->TakeCalls(), product.start);
    EXPECT_FALSE(IsDictationCommandEnabled());
    EXPECT_EQ(SpeechGetDictationPatient()->id, "4711");

    const int cancelled = 1 - product.completed;
    Finish("100", cancelled);
    EXPECT_EQ(CountDiagnosed(), 0u);
    EXPECT_FALSE(SpeechGetDictationPatient());
    EXPECT_TRUE(Start());
    const bool isKept = product.type == std::string("INS");
    EXPECT_EQ(recorder->TakeCalls(), isKept ? std::vector{product.start.back()} : product.start);
    Finish("100", product.completed);
    EXPECT_EQ(CountDiagnosed(), 1u);
    EXPECT_TRUE(IsDictationCommandEnabled());

    study.SetAttributeValue(tag::Diagnosed, "Y");
    const test::ScriptedMessageBoxes addendum{Yes};
    EXPECT_TRUE(Start());
    EXPECT_EQ(recorder->TakeCalls().back(), product.start.back());
}

// In each case the next attempt succeeds.
TEST_P(DictationSystemTest, FailsWithoutConsequences) {
    const struct {
        std::function<std::int32_t()> start;
        const char* text;
    } failures[] = {
        {[] { return dictation::isBusy; }, "A dictation is already in progress"},
        {[] { return 0; }, "could not start for unforseen reasons"},
        {[]() -> std::int32_t { throw std::runtime_error("The connection is broken."); }, "Could not connect"},
    };
    for (const auto& failure : failures) {
        recorder->start = failure.start;
        const test::ScriptedMessageBoxes boxes{OK};
        EXPECT_FALSE(Start());
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr(failure.text)));
        EXPECT_FALSE(SpeechGetDictationPatient());
        EXPECT_TRUE(IsDictationCommandEnabled());
    }
    recorder.reset(); // the product has been removed
    {
        const test::ScriptedMessageBoxes boxes{OK};
        EXPECT_FALSE(Start());
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("Could not connect")));
    }
    recorder.emplace(product.classes);
    EXPECT_TRUE(Start());
    EXPECT_EQ(recorder->TakeCalls(), product.start);
    EXPECT_EQ(CountDiagnosed(), 0u);
}

TEST_F(SpeechTest, G2GetsWhatTheInformationSystemSaysOrNothing) {
    AddStudies({{"100"}});
    DMSelectionLindmoor selection(document);
    const auto system = std::make_shared<DMSpeechSystemG2Version3>(selection, document);
    {
        DictationRecorder recorder(g2Version3.classes);
        EXPECT_TRUE(system->StartDictation("-a100 -cstat -dby phone"));
        const auto calls = recorder.TakeCalls();
        EXPECT_THAT(calls, IsSupersetOf({"examination 12 'stat'", "examination 14 'by phone'"}));
        system->GiveUpDictation();
    }
    auto classes = g2Version3.classes;
    classes.pop_back(); // the list of examinations
    DictationRecorder recorder(classes);
    const test::ScriptedMessageBoxes boxes{OK};
    EXPECT_FALSE(system->StartDictation("-a100"));
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("Could not connect")));
    EXPECT_THAT(recorder.TakeCalls(), Not(Contains(StartsWith("g2"))));
}

// A dictation belongs to one patient, whatever goes wrong.

TEST_F(SpeechTest, ADictationWhoseEndIsNeverToldCanBeGivenUp) {
    AddStudies({{"100"}});
    Configure("TEST");
    DictationRecorder recorder(testSystem.classes);
    EXPECT_TRUE(Start());
    EXPECT_TRUE(CanStartDictation());
    {
        const test::ScriptedMessageBoxes boxes{No, Yes};
        EXPECT_FALSE(Start());
        EXPECT_EQ(SpeechGetDictationPatient()->name, "Pappas^Maria");
        EXPECT_TRUE(Start());
        EXPECT_THAT(boxes.Texts(), Each(HasSubstr("Pappas, Maria (4711)")));
        EXPECT_TRUE(boxes.Requests().front().defaultIsNo);
    }
    EXPECT_THAT(recorder.TakeCalls(), SizeIs(4));
    EXPECT_EQ(CountDiagnosed(), 0u);
}

TEST_F(SpeechTest, TheEndOfAnotherDictationLeavesTheOneInProgress) {
    AddStudies({{"100"}});
    Configure("TEST");
    DictationRecorder recorder(testSystem.classes);
    const test::ScriptedMessageBoxes boxes{OK, OK};
    Finish("100"); // of which the program before this one knew
    EXPECT_TRUE(Start());
    Finish("99");
    EXPECT_THAT(boxes.Texts(), Each(HasSubstr("was not started by Lumedra Suite")));
    EXPECT_TRUE(SpeechGetDictationPatient());
    EXPECT_EQ(CountDiagnosed(), 0u);
    Finish("100");
    EXPECT_FALSE(SpeechGetDictationPatient());
    EXPECT_EQ(CountDiagnosed(), 1u);
}

TEST_F(SpeechTest, TheUserHearsWhatIsDictatedButNotMarkedAsDiagnosed) {
    AddStudies({{""}});
    Configure("NONE");
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) { dialog.Control<QPushButton>(OK)->click(); }});
    const test::ScriptedMessageBoxes boxes{OK, OK};
    EXPECT_TRUE(Start());
    Finish("");
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("do not have accession numbers"),
                                           AllOf(HasSubstr("Pappas, Maria"), HasSubstr("was not marked"))));
    EXPECT_FALSE(SpeechGetDictationPatient());
}

// Some products tell the end before their start has returned.
TEST_F(SpeechTest, TheEndMayBeToldDuringTheStart) {
    AddStudies({{"100"}});
    Configure("TEST");
    DictationRecorder recorder(testSystem.classes);
    std::binary_semaphore isTold(0);
    recorder.start = [&] {
        isTold.acquire();
        return dictation::started;
    };
    QTimer::singleShot(0, qApp, [&] {
        SpeechDictationFinished(document, "100", 0);
        isTold.release();
    });
    EXPECT_TRUE(Start());
    EXPECT_EQ(CountDiagnosed(), 0u);
    platform::RunPostedWork();
    EXPECT_EQ(CountDiagnosed(), 1u);
}

// As after a dictation that was given up.
TEST_F(SpeechTest, AnEndThatIsToldBeforeTheDictationSystemIsCalledIsNotThisOnes) {
    AddStudies({{"100"}});
    Configure("NONE");
    const test::ScriptedMessageBoxes boxes{OK};
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        Finish("100");
        dialog.Control<QPushButton>(OK)->click();
    }});
    EXPECT_TRUE(Start("SET_SELECTION"));
    platform::RunPostedWork();
    EXPECT_TRUE(SpeechGetDictationPatient());
    EXPECT_EQ(CountDiagnosed(), 0u);
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("was not started by Lumedra Suite")));
}

TEST_F(SpeechTest, ADialogKeepsTheImagesThatItIsAbout) {
    AddStudies({{"100"}});
    Configure("NONE");
    const auto dictate = [&] {
        workstation.commands.clear();
        EXPECT_TRUE(Start());
        Finish("100");
        return workstation.commands;
    };
    EXPECT_THAT(dictate(), Contains(command::ClearImageDisplay));
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        EXPECT_THAT(dictate(), IsEmpty());
        dialog.EndDialog(OK);
    }});
    CSpeechDlg({}).DoModal();
}

TEST_F(SpeechTest, TheUserMayGiveUpWaitingForASilentSystem) {
    AddStudies({{"100"}});
    Configure("TEST");
    DictationRecorder recorder(testSystem.classes);
    std::binary_semaphore isAwake(0);
    recorder.start = [&] {
        isAwake.acquire();
        return dictation::started;
    };
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [] {
        if (auto* const dialog = QApplication::activeModalWidget())
            dialog->findChild<QPushButton*>()->click();
    });
    user.start(10);
    EXPECT_FALSE(Start());
    EXPECT_FALSE(SpeechGetDictationPatient());
    {
        const test::ScriptedMessageBoxes boxes{OK};
        EXPECT_FALSE(Start()) << "it has not answered yet";
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("Could not connect")));
    }
    const test::ScriptedMessageBoxes boxes{OK};
    isAwake.release();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
    EXPECT_THAT(boxes.Texts(), ElementsAre(AllOf(HasSubstr("Pappas, Maria"), HasSubstr("given up"))));
    recorder.start = [] { return dictation::started; };
    EXPECT_TRUE(Start());
}

TEST_F(SpeechTest, TheSystemIsTheConfiguredOne) {
    AddStudies({{"100"}});
    const auto start = [&](const char* type, int behaviour = 0) {
        Configure(type, behaviour);
        return Start();
    };
    EXPECT_TRUE(start("NONE"));
    Finish("");
    EXPECT_FALSE(start("NO_SPEECH_SYSTEM"));
    EXPECT_FALSE(CanStartDictation());
    const test::ScriptedMessageBoxes boxes{OK, OK};
    EXPECT_FALSE(start("g2"));
    EXPECT_FALSE(start("DICTAPHONE", 2)) << "only the information system starts it";
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("without a dictation system"), HasSubstr("should use the RIS")));
    EXPECT_TRUE(Start("-a100"));
    Finish("");
    EXPECT_EQ(CountDiagnosed(), 0u) << "without a number it belongs to no study";
    EXPECT_FALSE(SpeechGetDictationPatient());
}
