#include "Integration/Dictation/DMSelection.h"

#include "Integration/Dictation/DMSelectionLindmoor.h"
#include "Integration/Dictation/DMSelectionOstvale.h"
#include "Integration/Dictation/DMSelectionQvarn.h"
#include "Integration/Dictation/DMSelectionRefreshWorkListOption.h"
#include "Integration/Dictation/DictationTest.h"
#include "Integration/Dictation/Speech.h"
#include "Integration/Dictation/SpeechState.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Support/ScriptedDialogs.h"

#include <QPushButton>
#include <QTreeWidget>

// Which studies are dictated, at each kind of site: what is chosen, what is refused, and what is asked.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

constexpr int OK = platform::IDOK, Cancel = platform::IDCANCEL, Yes = platform::IDYES, No = platform::IDNO;

struct Box {
    std::string text; // a part of it
    int answer = OK;
};

// Takes the user's place at message boxes, which have to come in this order.
class Answers : public platform::MessageBoxPresenter {
public:
    explicit Answers(std::vector<Box> boxes) : boxes(std::move(boxes)) {}
    ~Answers() override {
        platform::SetMessageBoxPresenter(previous);
        EXPECT_EQ(next, boxes.size()) << "Fewer boxes than expected.";
    }
    int Show(const platform::MessageBoxRequest& request) override {
        if (next < boxes.size()) {
            EXPECT_THAT(request.text, HasSubstr(boxes[next].text));
            return boxes[next++].answer;
        }
        ADD_FAILURE() << "Unexpected: " << request.text;
        return Cancel;
    }

private:
    const std::vector<Box> boxes;
    std::size_t next = 0;
    MessageBoxPresenter* const previous = platform::SetMessageBoxPresenter(this);
};

class DMSelectionTest : public DictationTest {
protected:
    struct Case {
        const char* why;
        std::vector<Study> studies;
        std::string command;
        std::vector<Box> boxes;
        std::optional<int> pickedRow;      // of the dialog, if there is one; -1: Cancel
        std::vector<std::string> dictated; // accession numbers; none: nothing starts
        std::string handedOver = {};       // to the dictation system, if it is not the first of these
    };

    template <class Selection>
    void Check(const std::vector<Case>& cases) {
        Selection selection(document);
        for (const Case& expected : cases) {
            SCOPED_TRACE(expected.why);
            patient.RemoveAllChildren();
            AddStudies(expected.studies);
            const Answers answers(expected.boxes);
            const test::ScriptedDialogs dialogs = PickRow(expected.pickedRow);
            ASSERT_EQ(selection.Prepare(expected.command), !expected.dictated.empty());
            if (expected.dictated.empty()) {
                EXPECT_THAT(selection.GetPatient().person.id, IsEmpty());
                continue;
            }
            EXPECT_EQ(selection.GetAccessionNumber(),
                      expected.handedOver.empty() ? expected.dictated.front() : expected.handedOver);
            selection.Commit();
            EXPECT_EQ(GetNumbers(selection.GetPatient().dictatedStudies), expected.dictated);
            EXPECT_TRUE(selection.IsOwnDictation(selection.GetAccessionNumber()));
            selection.Reset();
        }
    }

private:
    static test::ScriptedDialogs PickRow(std::optional<int> row) {
        if (!row)
            return test::ScriptedDialogs();
        return test::ScriptedDialogs({[=](platform::Dialog& dialog) {
            auto& list = *dialog.Control<QTreeWidget>(10502);
            list.setCurrentItem(list.topLevelItem(*row));
            dialog.Control<QPushButton>(*row < 0 ? Cancel : OK)->click();
        }});
    }
};

} // namespace

TEST_F(DMSelectionTest, WhatIsNotDiagnosedYetIsDictated) {
    const std::string different = "different accession numbers", diagnosed = "already diagnosed",
                      without = "do not have accession numbers";
    Check<DMSelection>({
        {"one", {{"100"}}, "", {}, {}, {"100"}},
        {"diagnosed ones are left out", {{"102", "Y"}, {"101"}, {"100", "Y"}}, "", {}, {}, {"101"}},
        {"parts of one order", {{"100"}, {"100"}}, "", {}, {}, {"100", "100"}},
        {"the question names what is dictated",
         {{"100"}, {"101"}},
         "",
         {{"accession number: 100 (28-03-2024)"}},
         {},
         {"100"}},
        {"or leads to the dialog", {{"100"}, {"101"}}, "", {{different, Cancel}}, 1, {"101"}},
        {"which may be left", {{"100"}, {"101"}}, "", {{different, Cancel}}, -1, {}},
        {"again", {{"102", "Y"}, {"101", "Y"}}, "", {{diagnosed, Yes}}, {}, {"102"}},
        {"not again", {{"102", "Y"}, {"101", "Y"}}, "", {{diagnosed, No}}, {}, {}},
        {"no number", {{"101"}, {""}}, "", {{without, Cancel}}, {}, {}},
        {"a study that has one", {{"101"}, {""}}, "", {{without, OK}}, 0, {"101"}},
        {"the user wants to choose", {{"101"}, {"101"}}, "SET_SELECTION", {}, 1, {"101"}},
        {"the study that the information system names",
         {{"101"}, {"100", "Y"}},
         "-a100",
         {{diagnosed, Yes}},
         {},
         {"100"}},
        {"which is not displayed",
         {{"1001"}},
         "-a100",
         {{"study: 1001\r\ndoes not correspond with the RIS accession number: 100."}},
         {},
         {}},
    });
}

TEST_F(DMSelectionTest, OnlyStudiesOfTheDisplayedPatientAreDictated) {
    AddStudies({{"100"}});
    const auto addNamesake = [&]() -> DMDicomTreeElement& { // with the same ID
        auto& other = Add(document.GetWorkList(), {{tag::PatientID, "4711"}, {tag::PatientName, "Zuse^Zoe"}});
        Add(other, {{tag::StudyInstanceUID, "1.3"}, {tag::AccessionNumber, "100"}});
        return other;
    };
    auto& other = addNamesake();
    DMSelection selection(document);
    EXPECT_TRUE(selection.Prepare(""));
    EXPECT_EQ(selection.GetPatient().person.name, "Pappas^Maria");
    EXPECT_EQ(selection.GetPatient().person.birthDate, "19610417");
    EXPECT_EQ(selection.GetPatient().person.sex, "F");
    EXPECT_THAT(GetNumbers(selection.GetPatient().GetStudies()), ElementsAre("100"));

    const auto expectRefusal = [&](const char* reason) {
        const Answers answers({{reason}});
        EXPECT_FALSE(selection.Prepare(""));
    };
    other.SetSelected(true, true, true);
    expectRefusal("There is no displayed patient.");
    document.GetQueries().ClearSelection();
    expectRefusal("There is no displayed patient.");
    Add(document.GetWorkList()).SetSelected(true, true, true);
    expectRefusal("No studies available for this patient.");
    auto& nameless = *document.GetWorkList().GetSelectedPatient();
    Add(nameless, {{tag::AccessionNumber, "7"}});
    expectRefusal("Please select a patient from the work list first.");
}

// Two people may have got into one row of the work list.
TEST_F(DMSelectionTest, TheDictatedStudyTellsWhoseItIs) {
    AddStudies({{"100"}, {"101"}});
    patient.GetChildren()[1]->SetAttributeValue(tag::PatientName, "Pappas^Eleni");
    DMSelection selection(document);
    for (const auto& [number, name] : {std::pair("-a100", "Pappas^Maria"), {"-a101", "Pappas^Eleni"}}) {
        EXPECT_TRUE(selection.Prepare(number));
        EXPECT_EQ(selection.GetPatient().person.name, name);
        EXPECT_EQ(selection.GetFirstChosenStudy().person.name, name);
    }
}

TEST_F(DMSelectionTest, ADictationLastsFromItsStartToItsEnd) {
    AddStudies({{"100"}});
    DMSelection selection(document);
    ASSERT_TRUE(selection.Prepare(""));
    EXPECT_TRUE(IsDictationCommandEnabled());
    selection.Commit();
    EXPECT_FALSE(IsDictationCommandEnabled());
    EXPECT_TRUE(IsDictationInProgress());
    {
        const Answers answers(
            {{"for accession number 200\r\nbecause a dictation is in progress for accession number: 100."},
             {"same accession number: 100, has already been started"},
             {"The accession number (if supplied) is: 10."}});
        EXPECT_FALSE(selection.Prepare("-a200"));
        EXPECT_FALSE(selection.Prepare("-a100"));
        EXPECT_FALSE(selection.IsOwnDictation("10"));
        EXPECT_FALSE(selection.IsOwnDictation(""));
        EXPECT_FALSE(selection.IsOwnDictation("0"));
    }
    EXPECT_TRUE(selection.IsOwnDictation("100"));
    EXPECT_TRUE(selection.IsFinishedStudyDisplayed());
    document.GetQueries().ClearSelection();
    EXPECT_FALSE(selection.IsFinishedStudyDisplayed());
    Add(patient, {{tag::StudyInstanceUID, "1.3"}}).SetSelected(true, true, true);
    {
        const Answers answers({{"number 100, is finished while another study of this patient is displayed."}});
        EXPECT_FALSE(selection.IsFinishedStudyDisplayed());
    }
    document.GetQueries().ClearSelection();
    Add(Add(document.GetWorkList(), {{tag::PatientID, "4711"}, {tag::PatientName, "Zuse^Zoe"}}))
        .SetSelected(true, true, true);
    {
        const Answers answers({{"The dictation of patient Pappas, Maria (4711) is finished while patient Zuse, Zoe "
                                "(4711) is displayed."}});
        EXPECT_FALSE(selection.IsFinishedStudyDisplayed());
    }
    selection.Reset();
    EXPECT_TRUE(IsDictationCommandEnabled());
    EXPECT_FALSE(IsDictationInProgress());
    EXPECT_THAT(selection.GetPatient().person.id, IsEmpty());
    const Answers answers({{"was not started by Lumedra Suite"}});
    EXPECT_FALSE(selection.IsOwnDictation("100"));
}

// A dictation system tells late, or twice, that a dictation has ended. The next one may be on its way by then.
TEST_F(DMSelectionTest, TheEndOfAFormerDictationDoesNotTouchTheNextOne) {
    AddStudies({{"100"}, {"101"}});
    DMSelection selection(document);
    const test::ScriptedDialogs dialogs({[&](platform::Dialog& dialog) {
        selection.Reset();
        EXPECT_FALSE(selection.Prepare("")) << "the user has a question to answer";
        dialog.Control<QPushButton>(OK)->click();
    }});
    ASSERT_TRUE(selection.Prepare("SET_SELECTION"));
    selection.Commit();
    EXPECT_EQ(selection.GetPatient().person.id, "4711");
    EXPECT_TRUE(IsDictationInProgress());
    selection.Reset();
}

TEST_F(DMSelectionTest, AtLindmoorTheInformationSystemStartsDictations) {
    const std::string mismatch = "does not correspond with the RIS accession number: 123.";
    Check<DMSelectionLindmoor>({
        {"the study that it names", {{"1234"}, {"123"}}, "-a123 -cXY -dfree text", {}, {}, {"123"}},
        {"part of another number", {{"1234"}}, "-a123", {{"displayed study: 1234\r\n" + mismatch}}, {}, {}},
        {"no numbers", {{""}}, "-a123", {{"The supplied accession number 123 is not displayed."}}, {}, {}},
        {"no -a", {{"123"}}, "SET_SELECTION", {{"You should use the RIS"}}, {}, {}},
        {"again", {{"123", "Y"}}, "-a123", {{"already diagnosed", Yes}}, {}, {"123"}},
        {"not again", {{"123", "Y"}}, "-a123", {{"already diagnosed", No}}, {}, {}},
        {"an option within a number", {{"7-a-c-d"}}, "-a7-a-c-d", {}, {}, {"7-a-c-d"}},
        {"a blank within a number", {{"12 3"}, {"12"}}, "-a12 3 -cX", {}, {}, {"12 3"}},
    });
    EXPECT_EQ(GetDictationTextC(), "X");
    EXPECT_EQ(GetDictationTextD(), "");
    EXPECT_FALSE(IsDictationCommandEnabled());
    EXPECT_TRUE(IsWorkListCommandEnabled());

    DMSelectionLindmoor selection(document);
    ASSERT_TRUE(selection.Prepare("-a12 -c -dfree text -c"));
    EXPECT_EQ(GetDictationTextC(), "");
    EXPECT_EQ(GetDictationTextD(), "free text -c");
    workstation.commands.clear();
    selection.Commit();
    EXPECT_FALSE(IsWorkListCommandEnabled());
    EXPECT_THAT(workstation.commands, ElementsAre(command::HideWorkList));
    const Answers answers({{"will not be set to diagnosed in the PACS archive"}});
    EXPECT_FALSE(selection.IsOwnDictation("12 3"));
    selection.Reset();
    EXPECT_THAT(workstation.commands, ElementsAre(command::HideWorkList, command::MinimiseWorkList));
    SetDictationCommandFlag(true);
}

TEST_F(DMSelectionTest, AtOstvaleTheNumberIsScanned) {
    const std::string differs = "do not correspond with the scanned number: ";
    Check<DMSelectionOstvale>({
        {"its study", {{"654321"}, {"123456A"}}, "*123456*", {}, {}, {"123456A"}, "123456"},
        {"that of the patient before is forgotten", {{"654321"}}, "", {}, {}, {"654321"}},
        {"six characters count", {{"1234567"}, {"1234568"}}, "", {}, {}, {"1234567", "1234568"}, "123456"},
        {"a part", {{"123456"}}, "-a2345", {{differs + "2345", Yes}}, {}, {"123456"}},
        {"a part, refused", {{"123456"}}, "-a2345", {{differs + "2345", No}}, {}, {}},
        {"another patient's", {{"123456"}}, "-a99", {{"The supplied accession number 99 is not displayed."}}, {}, {}},
        {"within another number", {{"9123456"}, {"123456"}}, "-a123456", {}, {}, {"123456"}},
        {"the user picks another study",
         {{"123456"}, {""}},
         "-a3",
         {{differs + "3", Yes}, {"do not have", OK}},
         0,
         {"123456"}},
    });
}

TEST_F(DMSelectionTest, AtQvarnAnOrderIsDictatedAsAWhole) {
    const std::string conflict = "conflicting diagnosed status", addendum = "add an addendum?",
                      replace = "replace this report?";
    Check<DMSelectionQvarn>({
        {"an order", {{"555.2"}, {"555.1"}}, "", {}, {}, {"555.2", "555.1"}, "555.1"},
        {"two orders", {{"555.2"}, {"556.2"}, {"556"}}, "", {}, 1, {"556.2", "556"}},
        {"the user wants to choose", {{"555.2"}, {"555.1"}}, "SET_SELECTION", {}, -1, {}},
        {"no number", {{""}}, "", {{"contain empty accession numbers"}}, {}, {}},
        {"not verified", {{"1", "", "completed"}}, "", {{"are not verified"}}, {}, {}},
        {"verified in part", {{"1.1", "", "COMPLETED"}, {"1.2"}}, "", {}, {}, {"1.1", "1.2"}},
        {"verification failed", {{"1", "", "FAILED"}}, "", {{"Verification of the selected"}}, {}, {}},
        {"authorised", {{"1.1", "R"}, {"1.2", "R "}}, "", {{addendum, Yes}}, {}, {"1.1", "1.2"}},
        {"authorised, no addendum", {{"1", "R"}}, "", {{addendum, No}}, {}, {}},
        {"in progress", {{"1", "i"}}, "", {{replace, Yes}}, {}, {"1"}},
        {"ready", {{"1", "r"}}, "", {{replace, No}}, {}, {}},
        {"one of two", {{"1.1", "R"}, {"1.2", "i"}}, "", {{conflict}}, {}, {}},
    });
}

TEST_F(DMSelectionTest, AtBrenmarkTheWorkListIsAskedForAgain) {
    AddStudies({{"100"}});
    DMSelectionRefreshWorkListOption selection(document);
    ASSERT_TRUE(selection.Prepare(""));
    selection.Commit();
    EXPECT_THAT(workstation.commands, IsEmpty());
    selection.Reset();
    EXPECT_THAT(workstation.commands, testing::Contains(command::ClearImageDisplay));
}
