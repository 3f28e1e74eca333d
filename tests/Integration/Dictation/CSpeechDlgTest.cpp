#include "Integration/Dictation/DMQvarnSpeechDlg.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QTest>
#include <QTreeWidget>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

DMSpeechPatient MakePatient(bool isNewestDiagnosed) {
    DMSpeechPatient patient;
    patient.person.name = "Παππάς^Μαρία";
    patient.AddStudy({.accessionNumber = "100", .modality = "CT", .studyDate = "20240311", .diagnosedStatus = "r"});
    patient.AddStudy({.accessionNumber = "101",
                      .bodyPart = "CHEST",
                      .studyDate = "20240311",
                      .studyTime = "101500",
                      .studyStatusId = "VERIFIED",
                      .diagnosedStatus = "R",
                      .isDiagnosed = isNewestDiagnosed});
    return patient;
}

std::vector<std::string> GetTexts(const QTreeWidgetItem& row) {
    std::vector<std::string> texts;
    for (int column = 0; column < row.columnCount(); ++column)
        texts.push_back(row.text(column).toStdString());
    return texts;
}

QTreeWidget& GetList(const platform::Dialog& dialog) {
    return *dialog.Control<QTreeWidget>(10502);
}

} // namespace

TEST(CSpeechDlg, TheKeyboardChoosesTheStudy) {
    for (const bool isNewestDiagnosed : {false, true}) {
        CSpeechDlg dialog(MakePatient(isNewestDiagnosed));
        dialog.show();
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        EXPECT_FALSE(dialog.isVisible());
        EXPECT_EQ(dialog.GetChosenStudy().accessionNumber, isNewestDiagnosed ? "100" : "101");
    }
}

TEST(CSpeechDlg, WithoutAChoiceItStaysOpen) {
    CSpeechDlg dialog(MakePatient(false));
    GetList(dialog).clearSelection();
    dialog.show();
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    QTest::keyClick(&dialog, Qt::Key_Return);
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("No studies are selected for dictation.")));
    EXPECT_TRUE(dialog.isVisible());
}

TEST(CSpeechDlg, TellsWhatIsKnownOfTheStudies) {
    const CSpeechDlg dialog(MakePatient(false));
    EXPECT_THAT(GetTexts(*GetList(dialog).topLevelItem(0)),
                ElementsAre("", "CHEST", "101", HasSubstr("10:15:00"), "R"));
    const DMQvarnSpeechDlg siteDialog(MakePatient(false));
    const auto& list = GetList(siteDialog);
    EXPECT_THAT(GetTexts(*list.topLevelItem(0)),
                ElementsAre("", "CHEST", "101", HasSubstr("10:15:00"), "VERIFIED", "Ready authorized (R)"));
    EXPECT_EQ(list.topLevelItem(1)->text(5), "ready unauthorized (r)");
    EXPECT_EQ(list.headerItem()->text(4), "Study Status ID");
}
