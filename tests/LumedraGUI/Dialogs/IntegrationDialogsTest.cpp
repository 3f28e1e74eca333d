#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMGenericScpSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSelected3DViewerSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMVoxarSetting.h"
#include "LumedraGUI/Dialogs/OtherPrograms/EditIntegration.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/ControlText.h"
#include "Support/Desktop.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;
using platform::Dialog;

namespace {

constexpr int executableEdit = 5653;

void Click(const Dialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id)->click();
}

void Enter(const Dialog& dialog, int id, const char* text) {
    auto* const edit = dialog.Control<QLineEdit>(id);
    if (!edit)
        return platform::SetControlText(*dialog.Control(id), text);
    edit->clear();
    QTest::keyClicks(edit, text);
}

std::string GetText(const Dialog& dialog, int id) {
    return platform::GetControlText(*dialog.Control(id));
}

// The user confirms the dialog and is told what is wrong with this field.
void ExpectFault(const Dialog& dialog, int id, const char* fault) {
    Click(dialog, platform::IDOK);
    EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr(fault));
    EXPECT_TRUE(dialog.Control(id)->hasFocus());
}

template <class Setting, class Configuration>
Configuration Load() {
    Configuration configuration;
    EXPECT_TRUE(Setting(configuration).Load());
    return configuration;
}

class IntegrationDialogsTest : public Test {
protected:
    IntegrationDialogsTest() {
        test::ClearSettings();
        DestroyPermission();
    }
    ~IntegrationDialogsTest() override {
        test::ClearSettings();
        DestroyPermission();
    }
};

} // namespace

TEST_F(IntegrationDialogsTest, ABarcodeIsSearchedForAsTheUserWants) {
    constexpr int patientId = 5813, fromServer = 5784, all = 5825, firstEdit = 5654, last = 5827, lastEdit = 5663,
                  images = 5814, workList = 5816;
    const test::ScriptedDialogs user({
        [](Dialog& dialog) {
            EXPECT_TRUE(dialog.Control<QAbstractButton>(workList)->isChecked());
            EXPECT_FALSE(dialog.Control(firstEdit)->isEnabled());
            Click(dialog, last);
            Enter(dialog, lastEdit, "0");
            ExpectFault(dialog, lastEdit, "between 1 and 64");
            Enter(dialog, lastEdit, "8");
            Click(dialog, patientId);
            Click(dialog, images);
            test::SavePicture(dialog, "barcode");
            Click(dialog, platform::IDOK);
        },
        [](const Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, lastEdit), "8");
            Click(dialog, fromServer);
            Click(dialog, all);
            Click(dialog, platform::IDOK);
        },
    });
    ConfigureBarcodeReader(nullptr);
    const auto load = Load<DMBarcodeReaderSetting, DMBarcodeReaderConfiguration>;
    EXPECT_EQ(load(),
              (DMBarcodeReaderConfiguration{false, false, true, tag::PatientID, BarcodeUse::LastCharacters, 8, false}));
    ConfigureBarcodeReader(nullptr);
    EXPECT_EQ(load(),
              (DMBarcodeReaderConfiguration{false, false, true, tag::AccessionNumber, BarcodeUse::All, 0, true}));
}

TEST_F(IntegrationDialogsTest, ADictationSystemIsChosen) {
    constexpr int none = 5796, g2 = 5798, behaviour = 5606, description = 5659, attribute = 5608, values = 5649;
    const test::ScriptedDialogs user({
        [](Dialog& dialog) {
            EXPECT_TRUE(dialog.Control<QAbstractButton>(none)->isChecked());
            EXPECT_FALSE(dialog.Control(attribute)->isEnabled());
            Click(dialog, g2);
            dialog.Control<QComboBox>(behaviour)->setCurrentIndex(3);
            EXPECT_THAT(GetText(dialog, description), HasSubstr("same prefix"));
            test::SavePicture(dialog, "dictation");

            auto& attributes = *dialog.Control<QComboBox>(attribute);
            attributes.setFocus();
            QTest::keyClick(&attributes, Qt::Key_Down);
            EXPECT_EQ(GetText(dialog, values), "i,r,R");
            attributes.lineEdit()->selectAll();
            QTest::keyClicks(attributes.lineEdit(), "0010,");
            EXPECT_EQ(GetText(dialog, values), "");
            QTest::keyClicks(attributes.lineEdit(), "002");
            ExpectFault(dialog, attribute, "enter its tag");
            QTest::keyClicks(attributes.lineEdit(), "(0010,0020)"); // in place of what was refused
            QTest::keyClick(attributes.lineEdit(), Qt::Key_Return);
            EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr("at least one value"));
            Enter(dialog, values, "READ");
            Click(dialog, platform::IDOK);
        },
        [](const Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, attribute), "00100020");
            Enter(dialog, values, "x");
            auto* const edit = dialog.Control<QComboBox>(attribute)->lineEdit();
            edit->selectAll();
            QTest::keyClicks(edit, "DCM_QORType");
            QTest::keyClick(edit, Qt::Key_Return);
        },
        [](const Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, values), "x") << "the user's own stay";
            Click(dialog, none);
            Click(dialog, platform::IDOK);
        },
    });
    ConfigureDictation(nullptr);
    const auto load = Load<DMSpeechSetting, DMSpeechConfiguration>;
    EXPECT_EQ(load(), (DMSpeechConfiguration{"G2", 3, tag::PatientID, "READ"}));
    ConfigureDictation(nullptr);
    ConfigureDictation(nullptr);
    EXPECT_EQ(load(), (DMSpeechConfiguration{"NO_SPEECH_SYSTEM", 3, tag::StudyType, "x"}));
}

TEST_F(IntegrationDialogsTest, TheLogLevelHoldsAtOnceAndIsKept) {
    const LogLevel former = GetLogThreshold();
    const test::ScriptedDialogs user({
        [](Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, 5615), "Error");
            test::SavePicture(dialog, "log-level");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_End);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        },
        [](Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, 5615), "Debug");
            Enter(dialog, 5615, "Audit");
            QTest::keyClick(&dialog, Qt::Key_Escape);
        },
    });
    SetLogThreshold(LogLevel::Error);
    ConfigureLogLevel(nullptr);
    ConfigureLogLevel(nullptr);
    EXPECT_EQ(GetLogThreshold(), LogLevel::Debug);
    DWORD stored = 0;
    EXPECT_TRUE(DMEasyPersist::ReadDWORD("LogLevel", "LogLevel", stored, true));
    EXPECT_EQ(stored, 4u);
    SetLogThreshold(former);
}

TEST_F(IntegrationDialogsTest, AViewerIsConfiguredBeforeItIsChosen) {
    constexpr int viewers = 5603, configure = 5523;
    const auto configureVoxar = [](Dialog& dialog) {
        ExpectFault(dialog, executableEdit, "choose the program");
        Enter(dialog, executableEdit, "C:\\Voxar\\missing.exe");
        ExpectFault(dialog, executableEdit, "no such program");
        Enter(dialog, executableEdit, "/bin/true");
        ExpectFault(dialog, 5681, "choose a folder");
        Enter(dialog, 5681, "C:\\temp\\");
        test::SavePicture(dialog, "voxar");
        Click(dialog, platform::IDOK);
    };
    const auto configureScp = [](Dialog& dialog) {
        Enter(dialog, executableEdit, "true"); // along the search path
        ExpectFault(dialog, 5673, "between 1 and 65535");
        Enter(dialog, 5673, "4006");
        ExpectFault(dialog, 5644, "Application Entity Title");
        Enter(dialog, 5644, "VOLUMES");
        test::SavePicture(dialog, "scp");
        Click(dialog, platform::IDOK);
    };
    const test::ScriptedDialogs user({[&](Dialog& dialog) {
        EXPECT_EQ(GetText(dialog, viewers), "No 3D Viewer");
        EXPECT_FALSE(dialog.Control(configure)->isEnabled());
        Enter(dialog, viewers, "3D Generic SCP");
        ExpectFault(dialog, viewers, "configure 3D Generic SCP first");
        test::SavePicture(dialog, "select-viewer");
        const test::ScriptedDialogs onTheWay({configureScp, configureVoxar});
        Click(dialog, configure);
        Enter(dialog, viewers, "Voxar");
        Click(dialog, configure);
        Click(dialog, platform::IDOK);
    }});
    Select3DViewer(nullptr);
    EXPECT_EQ((Load<DMSelected3DViewerSetting, std::string>()), "Voxar");
    const auto voxar = Load<DMVoxarSetting, DMVoxarConfiguration>();
    EXPECT_EQ(voxar.executable, "/bin/true");
    EXPECT_EQ(voxar.temporaryDirectory, "C:\\temp\\");
    const auto scp = Load<DMGenericScpSetting, DMGenericScpConfiguration>();
    EXPECT_EQ(scp.port, "4006");
    EXPECT_EQ(scp.aeTitle, "VOLUMES");
}

TEST_F(IntegrationDialogsTest, TagsOfTheTerareconClientKeepTheirOrder) {
    constexpr int executable = 5652, parameters = 5670, tags = 5712, add = 5517, remove = 5538;
    const test::ScriptedDialogs user({[](Dialog& dialog) {
        EXPECT_THAT(GetText(dialog, parameters), StartsWith("-l plover -p plover -s1 %s -s2 %s "));
        Enter(dialog, executable, "/bin/true");
        auto& list = *dialog.Control<QListWidget>(tags);
        ASSERT_EQ(list.count(), 2);
        Click(dialog, add);
        EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr("limited to two"));
        list.setCurrentRow(0);
        Click(dialog, remove);
        const test::ScriptedDialogs chooser({[](const Dialog& names) {
            Enter(names, 5705, "Accession Number");
            Click(names, platform::IDOK);
        }});
        Click(dialog, add);
        test::SavePicture(dialog, "terarecon");
        Click(dialog, platform::IDOK);
    }});
    ConfigureTerarecon(nullptr);
    const auto stored = Load<DMTerareconSetting, DMTerareconConfiguration>();
    EXPECT_THAT(stored.dicomTags, ElementsAre(tag::SeriesInstanceUID, tag::AccessionNumber));
    EXPECT_EQ(stored.executable, "/bin/true");
}

TEST_F(IntegrationDialogsTest, OthersSeeWhatOnlyAnAdministratorMayChange) {
    std::string viewer = "Terarecon";
    EXPECT_TRUE(DMSelected3DViewerSetting(viewer).Save());
    const test::OrdinaryUser ordinaryUser;
    DestroyPermission();
    const auto look = [](Dialog& dialog) {
        EXPECT_THAT(dialog.windowTitle().toStdString(), EndsWith("- read only"));
        EXPECT_FALSE(dialog.Control(platform::IDOK)->isEnabled());
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    };
    const auto lookAtParameters = [&](Dialog& dialog) {
        EXPECT_THAT(GetText(dialog, 5670), StartsWith("-l plover -p **** -s1"));
        test::SavePicture(dialog, "read-only");
        look(dialog);
    };
    const test::ScriptedDialogs user({look, look, [&](Dialog& dialog) {
                                          const test::ScriptedDialogs onTheWay({lookAtParameters});
                                          Click(dialog, 5523);
                                          look(dialog);
                                      }});
    ConfigureBarcodeReader(nullptr);
    ConfigureDictation(nullptr);
    Select3DViewer(nullptr);
}

TEST_F(IntegrationDialogsTest, NothingIsLostWhenItCannotBeStored) {
    GetPermission(); // as if the right were taken away meanwhile
    const test::OrdinaryUser ordinaryUser;
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    const test::ScriptedDialogs user({
        [](const Dialog& dialog) {
            Enter(dialog, executableEdit, "/bin/true");
            Enter(dialog, 5681, "C:\\temp\\");
            Click(dialog, platform::IDOK);
        },
        [](const Dialog& dialog) {
            EXPECT_EQ(GetText(dialog, executableEdit), "/bin/true");
            Click(dialog, platform::IDCANCEL);
        },
    });
    ConfigureVoxar(nullptr);
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("access to the registry has been denied")));
}
