#include "ImageViewer/ViewingStation.h"
#include "StudyDataModel/DMNavigationConfiguration.h"
#include "StudyDataModel/DMWindowLevelManager.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include <gmock/gmock.h>

using namespace testing;

namespace {

void Press(platform::Dialog& dialog, int button) {
    dialog.Control<QPushButton>(button)->click();
}

} // namespace

TEST(ViewerConfiguration, PresetsAreMadeAndUsed) {
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64}));
    const auto& presets = station.document.GetWindowLevelManager();
    const auto former = presets.GetManagedObjects().size();
    const std::string taken = presets.GetManagedObjects().front()->GetName();
    const test::ScriptedDialogs user({
        [](platform::Dialog& list) { list.EndDialog(100); }, // New
        [&](platform::Dialog& preset) {
            preset.Control<QLineEdit>(6202)->setText(QString::fromStdString(taken));
            Press(preset, platform::IDOK);
            EXPECT_TRUE(preset.isVisible()) << "the name is taken";
            preset.Control<QLineEdit>(6202)->setText("Mine");
            preset.Control<QLineEdit>(6220)->setText("1.5");
            preset.Control<QLineEdit>(6221)->setText("3");
            Press(preset, platform::IDOK);
        },
        [](platform::Dialog& list) { Press(list, platform::IDOK); },
    });
    EXPECT_TRUE(station.window->OnCmdMsg(command::EditWindowLevelPresets));
    ASSERT_EQ(presets.GetManagedObjects().size(), former + 1);
    EXPECT_TRUE(station.GetView().OnCmdMsg(command::FirstWindowLevelPreset + static_cast<unsigned>(former), 0, {}));
    EXPECT_EQ(station.GetView().GetState().GetWindowLevel(), DMWindowLevel(1.5, 3));
}

TEST(ViewerConfiguration, ModalitiesAreKeptInCapitals) {
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64}));
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        auto& list = *dialog.findChild<QListWidget*>();
        EXPECT_TRUE(list.isVisible());
        list.addItem("ct");
        Press(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.window->OnCmdMsg(command::ConfigureNavigation));
    EXPECT_THAT(station.document.GetNavigationConfiguration().GetModalityList(), Contains("CT"));
}
