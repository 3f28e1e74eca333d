#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Workstation/DMDisplaySettingsDialog.h"
#include "LumedraGUI/Dialogs/Workstation/EditDisplaySettings.h"
#include "Platform/Windows/Document.h"
#include "Platform/Windows/View.h"
#include "Support/Desktop.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"

#include <QAbstractButton>
#include <QListWidget>
#include <QPushButton>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

constexpr int monitorList = 6574, directDraw = 6578, gdi = 6582, grayScale = 6583, colour = 6577, fast = 6512;

class DisplaySettingsTest : public testing::Test, protected platform::Document {
protected:
    DisplaySettingsTest() { test::ClearSettings(); }
    ~DisplaySettingsTest() override { test::ClearSettings(); }

    // The user does this in the dialog and then presses OK.
    void Edit(std::function<void(platform::Dialog&)> edit) {
        const test::ScriptedDialogs dialogs({[&](platform::Dialog& dialog) {
            edit(dialog);
            Click(dialog, platform::IDOK);
        }});
        EditDisplaySettings(*this, nullptr);
    }

    static void Click(platform::Dialog& dialog, int id) { dialog.Control<QAbstractButton>(id)->click(); }
    static void SelectMonitor(platform::Dialog& dialog, int index) {
        dialog.Control<QListWidget>(monitorList)->setCurrentRow(index);
    }

    // The buttons of these numbers that the user can press, and those that are on.
    static std::vector<int> Enabled(const platform::Dialog& dialog) {
        return Buttons(dialog, [](const auto& button) { return button.isEnabled(); });
    }
    static std::vector<int> Checked(const platform::Dialog& dialog) {
        return Buttons(dialog, [](const auto& button) { return button.isChecked(); });
    }

    static std::vector<DMMonitorSettingInfo> Stored() {
        DMMonitorSetting setting;
        setting.Load();
        return setting.GetRecords();
    }

private:
    template <class Condition>
    static std::vector<int> Buttons(const platform::Dialog& dialog, Condition holds) {
        std::vector<int> ids;
        for (const int id : {directDraw, gdi, grayScale, colour, fast})
            if (holds(*dialog.Control<QAbstractButton>(id)))
                ids.push_back(id);
        return ids;
    }
};

class HintRecorder : public platform::View {
public:
    explicit HintRecorder(platform::Document& document) : View({.document = &document}, nullptr) {}
    std::vector<int> hints;

private:
    void OnUpdate(View*, int hint, platform::Payload*) override { hints.push_back(hint); }
};

} // namespace

TEST_F(DisplaySettingsTest, EachMonitorHasItsOwn) {
    HintRecorder view(*this);
    Edit([](platform::Dialog& dialog) {
        EXPECT_THAT(Enabled(dialog), ElementsAre(directDraw, gdi));
        EXPECT_THAT(Checked(dialog), ElementsAre(directDraw, colour));
        Click(dialog, gdi);
        EXPECT_THAT(Enabled(dialog), ElementsAre(directDraw, gdi, grayScale, colour, fast));
        Click(dialog, grayScale);
        Click(dialog, fast);
        test::SavePicture(dialog, "display-settings");

        SelectMonitor(dialog, 1);
        EXPECT_THAT(Checked(dialog), ElementsAre(directDraw, colour));
        Click(dialog, gdi);
        SelectMonitor(dialog, 0);
        EXPECT_THAT(Checked(dialog), ElementsAre(gdi, grayScale, fast));
    });
    EXPECT_THAT(view.hints, ElementsAre(hint::DisplaySettingsChanged));
    EXPECT_THAT(Stored(), ElementsAre(DMMonitorSettingInfo{"DISPLAY1", true, false, false, true},
                                      DMMonitorSettingInfo{"DISPLAY2", false, false, false, false}));

    Edit([](platform::Dialog& dialog) {
        SelectMonitor(dialog, 1);
        EXPECT_THAT(Checked(dialog), ElementsAre(gdi, colour));
        Click(dialog, directDraw);
        EXPECT_THAT(Enabled(dialog), ElementsAre(directDraw, gdi));
    });
    EXPECT_TRUE(Stored()[1].useDirectDraw);
}

TEST_F(DisplaySettingsTest, MonitorsThatAreSwitchedOffKeepTheirs) {
    const DMMonitorSettingInfo other{"HDMI-7", false, true, false, true};
    DMMonitorSetting setting;
    setting.AddOrReplace(other);
    setting.AddOrReplace({"HDMI-8"});
    ASSERT_TRUE(setting.Save());
    Edit([](platform::Dialog&) {});
    EXPECT_THAT(Stored(), ElementsAre(other, DMMonitorSettingInfo{"HDMI-8"}));

    ASSERT_TRUE(DMMonitorSetting().Save());
    EXPECT_TRUE(Stored().empty()) << "although the keys of the earlier list are still there";
}

TEST_F(DisplaySettingsTest, MonitorsOfEightBitsShowNoColours) {
    const ReplacedMonitors monitors({{1600, 1200}}, 8);
    DMMonitorSetting setting;
    setting.AddOrReplace({"A", false, false, true, false});
    ASSERT_TRUE(setting.Save());
    Edit([](platform::Dialog& dialog) {
        EXPECT_THAT(Enabled(dialog), ElementsAre(gdi, grayScale, fast));
        EXPECT_THAT(Checked(dialog), ElementsAre(gdi, grayScale));
    });
}

TEST_F(DisplaySettingsTest, OrdinaryUsersAreRefused) {
    HintRecorder view(*this);
    const test::OrdinaryUser user;
    test::ScriptedMessageBoxes boxes({platform::IDOK});
    Edit([](platform::Dialog& dialog) { Click(dialog, gdi); });
    EXPECT_THAT(boxes.Texts(), ElementsAre("Unable to persist settings, access to the registry has been denied."));
    EXPECT_TRUE(view.hints.empty());
    EXPECT_TRUE(Stored().empty());
}
