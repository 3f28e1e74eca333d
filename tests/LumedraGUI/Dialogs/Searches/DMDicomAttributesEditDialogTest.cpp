#include "LumedraGUI/Dialogs/Searches/DMDicomAttributesEditDialog.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Dialogs/ControlText.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;
using platform::Dialog;

namespace {

constexpr int availableList = 5635, selectedList = 5636, addButton = 5517, removeButton = 5538;

using Attributes = std::vector<DMDicomAttribute>;

QListWidget& ListOf(const Dialog& dialog, int id) {
    return *dialog.Control<QListWidget>(id);
}

void Select(const Dialog& dialog, int list, const char* name) {
    platform::SetControlText(ListOf(dialog, list), name);
}

void Add(const Dialog& dialog, const char* name) {
    Select(dialog, availableList, name);
    QTest::mouseClick(dialog.Control(addButton), Qt::LeftButton);
}

void Type(const char* text) {
    QTest::keyClicks(QApplication::focusWidget(), text);
}

void Press(Qt::Key key) {
    QTest::keyClick(QApplication::focusWidget(), key);
    QCoreApplication::processEvents();
}

// The control that the user sees; each attribute has a form of its own.
template <class Widget>
Widget& Shown(const Dialog& dialog) {
    for (auto* const widget : dialog.Control(5959)->findChildren<Widget*>())
        if (widget->isVisible())
            return *widget;
    throw std::runtime_error("There is no such control.");
}

// What is left after the user has done this to the attributes.
Attributes Edit(const Attributes& attributes, const test::ScriptedDialogs::Step& edit) {
    const test::ScriptedDialogs user({edit});
    DMDicomAttributesEditDialog dialog("Custom Query", {"Filter", attributes});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    return dialog.GetCollection().GetAttributes();
}

} // namespace

TEST(DMDicomAttributesEditDialog, ANameIsTypedAtOnceAndEnterEndsTheDialog) {
    const Attributes typed = Edit({DMDicomAttribute(tag::PatientName)}, [](Dialog& dialog) {
        Type("Doe");
        test::SavePicture(dialog, "attributes-text");
        Press(Qt::Key_Return);
    });
    EXPECT_THAT(typed, ElementsAre(DMDicomAttribute(tag::PatientName, "Doe")));
}

TEST(DMDicomAttributesEditDialog, ValuesStayAsStored) {
    const Attributes stored{DMDicomAttribute(tag::SOPInstanceUID, "1.2"), // can't be chosen, and doesn't stay
                            DMDicomAttribute(tag::PatientName, "O\\X"),
                            DMDicomAttribute(tag::Modality, "CT\\MR"),
                            DMDicomAttribute(tag::StudyDate, "20260101-20260131"),
                            DMDicomAttribute(tag::StudyTime, "08:00:00-12:30:00"),
                            DMDicomAttribute(tag::PatientBirthDate, "19701224")};
    const auto accept = [](Dialog& dialog) {
        test::SavePicture(dialog, "attributes-list");
        QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
    };
    EXPECT_THAT(Edit(stored, accept), ElementsAre(stored[2], stored[3], stored[4], stored[1], stored[5]));

    const struct {
        std::uint32_t tag;
        const char* before;
        const char* after;
    } cases[] = {
        {tag::StudyDate, "TODAY", "TODAY"},
        {tag::StudyDate, "HOURS04", "HOURS04"},
        {tag::StudyDate, "DAYS30", "DAYS30"},
        {tag::StudyDate, "20260131", "20260131"},
        {tag::StudyDate, "20260131-", "20260131-21000101"},
        {tag::StudyDate, "-20260131", "18000101-20260131"},
        {tag::StudyDate, "yesterday", ""},
        {tag::StudyTime, "1430", "14:30:00"},
        {tag::StudyTime, "143015.5-", "14:30:15-23:59:59"},
    };
    for (const auto& [tag, before, after] : cases)
        EXPECT_THAT(Edit({DMDicomAttribute(tag, before)}, accept), ElementsAre(DMDicomAttribute(tag, after)));
}

TEST(DMDicomAttributesEditDialog, AttributesAreAddedAndRemoved) {
    const Attributes chosen = Edit({DMDicomAttribute(tag::PatientID, "17")}, [](Dialog& dialog) {
        Select(dialog, selectedList, "Patient ID");
        QTest::mouseClick(dialog.Control(removeButton), Qt::LeftButton);
        test::SavePicture(dialog, "attributes-none");
        EXPECT_FALSE(dialog.Control(removeButton)->isEnabled());
        EXPECT_EQ(ListOf(dialog, availableList).item(20)->text(), "Patient ID");

        Add(dialog, "Modality");
        Type("CT");
        Press(Qt::Key_Return);
        Add(dialog, "Accession Number");
        Type("A1");
        Add(dialog, "StudyDate");
        Select(dialog, selectedList, "Accession Number");
        EXPECT_EQ(Shown<QLineEdit>(dialog).text(), "A1");
        Select(dialog, selectedList, "StudyDate");
        test::SavePicture(dialog, "attributes-date");
        Add(dialog, "StudyTime");
        test::SavePicture(dialog, "attributes-time");
        QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
    });
    EXPECT_THAT(chosen,
                ElementsAre(DMDicomAttribute(tag::Modality, "CT"), DMDicomAttribute(tag::AccessionNumber, "A1"),
                            DMDicomAttribute(tag::StudyDate, "TODAY"), DMDicomAttribute(tag::StudyTime, "00:00:00")));
}

TEST(DMDicomAttributesEditDialog, ANumberIsTypedOverTheOneBefore) {
    const struct {
        const char *before, *typed, *after;
    } cases[] = {{"DAYS30", "7", "DAYS7"}, {"HOURS04", "12", "HOURS12"}};
    for (const auto& [before, typed, after] : cases) {
        const auto type = [text = typed](Dialog& dialog) {
            Type(text);
            QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
        };
        EXPECT_THAT(Edit({DMDicomAttribute(tag::StudyDate, before)}, type),
                    ElementsAre(DMDicomAttribute(tag::StudyDate, after)));
    }
}

TEST(DMDicomAttributesEditDialog, ABirthDateIsTypedWithItsSeparatorsAndWhole) {
    const Attributes typed = Edit({DMDicomAttribute(tag::PatientBirthDate, "19701224")}, [](Dialog& dialog) {
        Type("06-02");
        Press(Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr("whole date"));
        Type("06-02-2015"); // over the other one
        Press(Qt::Key_Return);
    });
    EXPECT_THAT(typed, ElementsAre(DMDicomAttribute(tag::PatientBirthDate, "20150206")));
}

TEST(DMDicomAttributesEditDialog, ATimeIsTypedWithItsSeparatorsAndWhole) {
    const Attributes typed = Edit({DMDicomAttribute(tag::StudyTime, "08:00:00")}, [](Dialog& dialog) {
        Type("9:");
        Press(Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr("a time"));
        Type("09:30:15"); // over the other one
        Press(Qt::Key_Return);
    });
    EXPECT_THAT(typed, ElementsAre(DMDicomAttribute(tag::StudyTime, "09:30:15")));
}

TEST(DMDicomAttributesEditDialog, ARangeThatEndsBeforeItBeginsIsExplained) {
    Edit({DMDicomAttribute(tag::StudyDate, "20260131-20250101"), DMDicomAttribute(tag::StudyTime, "08:00:00")},
         [](Dialog& dialog) {
             Select(dialog, selectedList, "StudyTime");
             QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
             EXPECT_TRUE(dialog.isVisible());
             EXPECT_EQ(test::GetFieldNote(dialog), "The last day can't be before the first one.");
             test::SavePicture(dialog, "attributes-refused");
             Type("31012026");
             QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
         });
}

TEST(DMDicomAttributesEditDialog, TheTabKeyGoesThroughTheValuesToTheButtons) {
    Edit({DMDicomAttribute(tag::StudyTime, "08:00:00-09:00:00")}, [](Dialog& dialog) {
        std::vector<QWidget*> visited{QApplication::focusWidget()};
        while (visited.size() < 20) {
            Press(Qt::Key_Tab);
            if (QApplication::focusWidget() == visited.front())
                break;
            visited.push_back(QApplication::focusWidget());
        }
        EXPECT_THAT(visited, ElementsAre(&Shown<QLineEdit>(dialog), &Shown<QCheckBox>(dialog), A<QWidget*>(),
                                         dialog.Control(platform::IDOK), dialog.Control(platform::IDCANCEL),
                                         dialog.Control(availableList), dialog.Control(addButton),
                                         dialog.Control(removeButton), dialog.Control(selectedList)));
        QTest::mouseClick(dialog.Control(platform::IDOK), Qt::LeftButton);
    });
}
