#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/ViewingStation.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/ScriptedStyles.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSpinBox>
#include <QTest>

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

TEST(ViewerConfiguration, AHangingProtocolFollowsThePresetThatItUses) {
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64}));
    auto* const preset =
        dynamic_cast<DMWindowLevel*>(station.document.GetWindowLevelManager().GetManagedObjects().front().get());
    auto& protocol = *station.document.GetHangingProtocolManager().GetHangingProtocol(0);
    auto& viewport = protocol.GetMonitors().front().GetViewPorts().front().mViewPortPresentationState;
    viewport.SetWindowLevelPreset(preset);
    const test::ScriptedDialogs user({
        [](platform::Dialog& list) {
            list.findChild<QListWidget*>()->setCurrentRow(0);
            list.EndDialog(101); // Edit
        },
        [&](platform::Dialog& dialog) {
            dialog.Control<QLineEdit>(6220)->setText("300");
            dialog.Control<QLineEdit>(6221)->setText("1500");
            Press(dialog, platform::IDOK);
        },
        [](platform::Dialog& list) { Press(list, platform::IDOK); },
    });
    EXPECT_TRUE(station.window->OnCmdMsg(command::EditWindowLevelPresets));
    EXPECT_EQ(viewport.GetWindowLevel(), DMWindowLevel(300, 1500));
}

TEST(ViewerConfiguration, ModalitiesAreKeptInCapitals) {
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64}));
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        auto& list = *dialog.findChild<QListWidget*>();
        EXPECT_TRUE(list.isVisible());
        list.addItem("ct, mr");
        Press(dialog, platform::IDOK);
    }});
    EXPECT_TRUE(station.window->OnCmdMsg(command::ConfigureNavigation));
    EXPECT_THAT(station.document.GetNavigationConfiguration().GetModalityList(), IsSupersetOf({"CT", "MR"}));
}

// Who the patient is stands over the open images as soon as the editor is closed.
TEST(ViewerConfiguration, TextsOverImagesCanBeEdited) {
    ViewingStation station;
    station.Show(samples::CrThorax({.matrix = 64}));
    auto& configurations = station.document.GetDicomOverlayConfigurations();
    const std::string edited = configurations.GetFirstDicomOverlayConfiguration()->GetName(),
                      other = configurations.GetNames().back();
    ASSERT_NE(edited, other);
    const LOGFONT font{.lfHeight = -20};
    const test::ScriptedStyles styles(RGB(1, 2, 3), font);
    const test::ScriptedDialogs user({
        [](platform::Dialog& list) { list.EndDialog(101); }, // Edit
        [&](platform::Dialog& editor) {
            auto& texts = *editor.findChild<QListWidget*>();
            texts.setCurrentRow(0);
            texts.item(1)->setSelected(true);
            Press(editor, 6306); // both move together from now on
            texts.setCurrentRow(1);
            editor.Control<QDoubleSpinBox>(6314)->selectAll();
            QTest::keyClicks(editor.Control(6314), "33,5");
            QTest::keyClicks(editor.Control<QLineEdit>(6310), "!");
            Press(editor, 6316);
            Press(editor, 6317);
            Press(editor, 6302); // New: below the second one, and like it
            QTest::keyClicks(editor.Control(6309), "Modality");
            editor.Control<QLineEdit>(6201)->setText(QString::fromStdString(other));
            Press(editor, platform::IDOK);
            EXPECT_TRUE(editor.isVisible()) << "the name is taken";
            editor.Control<QLineEdit>(6201)->setText("Mine");
            Press(editor, platform::IDOK);
        },
        [](platform::Dialog& list) { Press(list, platform::IDOK); },
    });
    const auto former = configurations.GetFirstDicomOverlayConfiguration()->GetItems();
    EXPECT_TRUE(station.window->OnCmdMsg(command::EditDicomOverlays));

    const auto* const changed = configurations.FindDicomOverlayConfiguration("Mine");
    ASSERT_TRUE(changed);
    const DMDicomOverlayData &first = changed->GetItems()[0], &second = changed->GetItems()[1];
    EXPECT_FLOAT_EQ(second.y, 0.335F);
    EXPECT_FLOAT_EQ(second.y - first.y, former[1].y - former[0].y);
    EXPECT_EQ(second.prefix, former[1].prefix + "!");
    EXPECT_EQ(changed->GetItems().back().dicomTag, tag::Modality);
    EXPECT_EQ(changed->GetItems().back().prefix, "") << "its own name";
    EXPECT_EQ(second.font, font);
    EXPECT_EQ(second.color, RGB(1, 2, 3));
    const auto& shown = station.GetView().GetState().GetOverlay(OverlayType::Dicom)->GetAnnotationList();
    EXPECT_TRUE(std::ranges::any_of(shown, [](const auto& text) { return text->GetColor() == RGB(1, 2, 3); }));
}
