#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPDisplayCriteriaEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPManagerEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPMatchingCriteriaEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPViewPortCfgDlg.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHangingProtocolEditDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMSetMatrixDialog.h"
#include "LumedraGUI/Dialogs/HangingProtocols/ViewPortMatrix.h"
#include "Platform/Dialogs/ControlText.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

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

using Step = test::ScriptedDialogs::Step;
using Criteria = std::vector<DMCriterium>;

constexpr int availableList = 5635, addButton = 5517, operatorList = 5616;
constexpr int setConditionButton = 5626, removeConditionButton = 5834;

void Click(const Dialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id)->click();
}

void Choose(const Dialog& dialog, int list, const char* entry) {
    platform::SetControlText(*dialog.Control(list), entry);
}

void Add(const Dialog& dialog, const char* attribute) {
    Choose(dialog, availableList, attribute);
    Click(dialog, addButton);
}

void Type(const char* text, Qt::Key end = Qt::Key_Return) {
    QTest::keyClicks(QApplication::focusWidget(), text);
    QTest::keyClick(QApplication::focusWidget(), end);
    QCoreApplication::processEvents();
}

// What is left of the criteria after the user has done this, and pressed OK.
template <class EditDialog>
Criteria Edit(const Criteria& criteria, const Step& edit) {
    const test::ScriptedDialogs user({[&](Dialog& dialog) {
        edit(dialog);
        Click(dialog, platform::IDOK);
    }});
    EditDialog dialog(DMCriteriumCollection({}, criteria), nullptr);
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    return dialog.GetCriteria().GetCriteria();
}

// The user presses the button, and does this in the dialog that opens.
void Open(const Dialog& dialog, int button, const Step& step) {
    const test::ScriptedDialogs user({step});
    Click(dialog, button);
}

class HangingProtocolDialogsTest : public Test {
protected:
    HangingProtocolDialogsTest() { document.OnNewDocument(); }
    ~HangingProtocolDialogsTest() override { DMDicomTasking::DestroyInstance(); }

    DMLumedraDoc document;
};

} // namespace

TEST(HangingProtocolCriteria, MatchingCriteriaHaveTheirOperators) {
    const DMCriterium unseen(tag::ViewPosition, CriteriumOperator::IsEqual, {"AP"});
    const Criteria edited = Edit<DMHPMatchingCriteriaEditDialog>({unseen}, [](Dialog& dialog) {
        Add(dialog, "Modality");
        Type("CT, MR");
        EXPECT_EQ(platform::GetControlText(*dialog.Control(operatorList)), "Contains");
        Add(dialog, "Body Part Examined");
        Type("CHEST");
        test::SavePicture(dialog, "matching-criteria");
        Add(dialog, "StationName"); // but no value
    });
    EXPECT_THAT(edited, ElementsAre(unseen, DMCriterium(tag::Modality, CriteriumOperator::Contains, {"CT", "MR"}),
                                    DMCriterium(tag::BodyPartExamined, CriteriumOperator::IsEqual, {"CHEST"})));
}

TEST(HangingProtocolCriteria, ReportsAreTakenOutOnDemand) {
    const DMCriterium typed(tag::Modality, CriteriumOperator::Contains, {"CT", "sr"});
    const DMCriterium both(tag::Modality, CriteriumOperator::Contains, {"CT", "SR"});
    const DMCriterium images(tag::Modality, CriteriumOperator::Contains, {"CT"});
    const DMCriterium reports(tag::Modality, CriteriumOperator::Contains, {"SR"});
    const struct {
        DMCriterium before;
        int answer;
        Criteria after;
    } cases[] = {{typed, platform::IDYES, {images}}, {typed, platform::IDNO, {both}}, {reports, platform::IDYES, {}}};
    for (const auto& [before, answer, after] : cases) {
        const test::ScriptedMessageBoxes boxes{answer};
        EXPECT_EQ(Edit<DMHPMatchingCriteriaEditDialog>({before}, [](Dialog&) {}), after);
    }
}

TEST(HangingProtocolCriteria, DisplayCriteriaCanHaveConditions) {
    const Criteria standard = DMHangingProtocolMonitorViewPort().mDisplayCriteria.GetCriteria();
    Criteria expected = standard;
    expected.front().SetSubCriteria({DMCriterium(tag::Modality, CriteriumOperator::NotEqual, {"CT"})});
    const Criteria edited = Edit<DMHPDisplayCriteriaEditDialog>(standard, [](Dialog& dialog) {
        EXPECT_EQ(platform::GetControlText(*dialog.Control(operatorList)), "IsEqual");
        Open(dialog, setConditionButton, [](Dialog& condition) {
            Add(condition, "Modality");
            Type("CT");
            auto& operators = *condition.Control<QComboBox>(operatorList);
            QTest::keyClick(&operators, Qt::Key_Down);
            test::SavePicture(condition, "display-condition");
            Click(condition, platform::IDOK);
        });
        EXPECT_EQ(dialog.Control<QListWidget>(5709)->item(0)->text(), "Modality [NotEqual] : CT");
        test::SavePicture(dialog, "display-criteria");
    });
    EXPECT_EQ(edited, expected);
    EXPECT_EQ(Edit<DMHPDisplayCriteriaEditDialog>(edited, [](Dialog& dialog) { Click(dialog, removeConditionButton); }),
              standard);
}

TEST(DMSetMatrixDialog, ExplainsItsLimits) {
    DMSetMatrixDialog dialog({2, 3}, nullptr);
    const test::ScriptedDialogs user({[](Dialog& shown) {
        for (const char* const wrong : {"0", "17", ""}) {
            shown.Control<QLineEdit>(5676)->setText(wrong);
            Click(shown, platform::IDOK);
            EXPECT_EQ(test::GetFieldNote(shown), "Please enter a whole number between 1 and 16.");
        }
        test::SavePicture(shown, "matrix");
        shown.Control<QLineEdit>(5676)->setText("16");
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_EQ(dialog.GetMatrix(), DMTileMatrix(16, 3));
}

TEST(ViewPortMatrix, TellsOppositeCriteriaApart) {
    using enum CriteriumOperator;
    for (const auto& [one, opposite] : {std::pair(IsEqual, NotEqual), {LessThan, GreaterOrEqual}}) {
        DMHangingProtocolMonitor monitor(true, 1, 3, true); // the first viewport is selected
        monitor.GetViewPortAt(1).mDisplayCriteria = DMCriteriumCollection({}, {{tag::RepetitionTime, one, {"1000"}}});
        monitor.GetViewPortAt(2).mDisplayCriteria =
            DMCriteriumCollection({}, {{tag::RepetitionTime, opposite, {"1000"}}});
        ViewPortMatrix matrix(nullptr);
        matrix.resize(600, 100);
        matrix.Show(monitor);
        const QImage picture = matrix.grab().toImage();
        EXPECT_NE(picture.copy(200, 0, 200, 100), picture.copy(400, 0, 200, 100)) << GetOperatorName(opposite);
    }
}

TEST_F(HangingProtocolDialogsTest, AViewportStaysAsItIsUnlessTheUserChangesIt) {
    const auto& presets = document.GetWindowLevelManager().GetManagedObjects();
    const std::vector<std::function<void(DMHangingProtocolMonitorViewPort&, DMViewPortPresentationState&)>> cases{
        [](auto&, auto&) {},
        [&](auto&, auto& state) {
            auto* const preset = dynamic_cast<DMWindowLevel*>(presets[2].get());
            state.SetWindowLevelPreset(preset);
            state.SetWindowLevel(preset->GetCenter(), preset->GetWidth());
        },
        [](auto& viewPort, auto& state) {
            state.SetWindowLevel(40, 400);
            state.SetFitToWindow(false);
            state.SetZoomFactor(2.5F);
            state.SetInverted(true);
            state.SetImageAlignment(ImageAlignment::Left);
            state.SetImageSortingData(DMImageSortingData(0, tag::SliceLocation));
            viewPort.tileMatrix = {2, 3};
        },
        [](auto&, auto& state) {
            state.SetAngle(270);
            state.GetTransformation().SetMirrorFlag(true);
            state.SetAnimationMode(true);
            state.ShowNavigator(true);
            state.ShowOverlay(OverlayType::Dicom, false);
        },
        [](auto&, auto& state) {
            state.SetAngle(180);
            state.GetTransformation().SetMirrorFlag(true);
        },
    };
    for (std::size_t number = 0; number < cases.size(); ++number) {
        DMHangingProtocolMonitorViewPort viewPort;
        DMViewPortPresentationState& state = viewPort.mViewPortPresentationState;
        cases[number](viewPort, state);
        DMHPViewPortCfgDlg dialog(document, viewPort, nullptr);
        const test::ScriptedDialogs user({[&](Dialog& shown) {
            test::SavePicture(shown, "viewport-" + std::to_string(number));
            Click(shown, platform::IDOK);
        }});
        EXPECT_EQ(dialog.DoModal(), platform::IDOK);
        const DMViewPortPresentationState& edited = dialog.GetViewPort().mViewPortPresentationState;
        EXPECT_EQ(edited.GetLook(), state.GetLook());
        EXPECT_EQ(edited.IsFitToWindow(), state.IsFitToWindow());
        EXPECT_EQ(edited.GetImageAlignment(), state.GetImageAlignment());
        EXPECT_EQ(edited.GetImageSortingData().mSortAttribute, state.GetImageSortingData().mSortAttribute);
        EXPECT_EQ(edited.GetImageSortingData().mSortDirection, state.GetImageSortingData().mSortDirection);
        EXPECT_EQ(edited.GetWindowLevelPreset(), state.GetWindowLevelPreset());
        EXPECT_EQ(edited.IsAnimated(), state.IsAnimated());
        EXPECT_EQ(edited.IsNavigatorShown(), state.IsNavigatorShown());
        EXPECT_EQ(dialog.GetViewPort().tileMatrix, viewPort.tileMatrix);
    }
}

TEST_F(HangingProtocolDialogsTest, AViewportTakesWhatTheUserGivesIt) {
    DMHPViewPortCfgDlg dialog(document, DMHangingProtocolMonitorViewPort(), nullptr);
    const test::ScriptedDialogs user({[&](Dialog& shown) {
        Click(shown, 5828); // a window of its own
        shown.Control<QLineEdit>(5646)->setText("-40");
        Click(shown, platform::IDOK);
        EXPECT_EQ(test::GetFieldNote(shown), "Invalid Window Level. The width should define a band around the center.");
        shown.Control<QLineEdit>(5693)->setText("400");

        for (const int id : {5822, 5559, 5556, 5563}) // mirrored, flipped and turned by 90 degrees
            Click(shown, id);
        Open(shown, 5554, [](Dialog& tiles) {
            tiles.Control<QLineEdit>(5676)->setText("4");
            Click(tiles, platform::IDOK);
        });
        test::SavePicture(shown, "viewport-edited");
        Click(shown, 5539); // no overlays
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    const DMViewPortPresentationState& state = dialog.GetViewPort().mViewPortPresentationState;
    EXPECT_EQ(state.GetWindowLevel(), DMWindowLevel(-40, 400));
    EXPECT_FALSE(state.IsMirrored());
    EXPECT_EQ(state.GetTransformation().GetAngle(), 270);
    EXPECT_EQ(dialog.GetViewPort().tileMatrix, DMTileMatrix(4, 1));
    EXPECT_THAT(state.GetLook().shownOverlays, Each(false));
}

TEST_F(HangingProtocolDialogsTest, AMonitorKeepsItsViewportsInAnotherMatrix) {
    DMHangingProtocol protocol("Four");
    protocol.AddMonitor(DMHangingProtocolMonitor(true, 2, 2, true));
    for (int place = 0; place < 4; ++place)
        protocol.GetMonitor(0).GetViewPortAt(place).mViewPortPresentationState.SetWindowLevel(place, 100);
    DMHangingProtocolEditDialog dialog(document, protocol, {"Six"}, nullptr);
    const test::ScriptedDialogs user({[&](Dialog& shown) {
        test::SavePicture(shown, "hanging-protocol");
        Open(shown, 5543, [](Dialog& matrix) {
            matrix.Control<QLineEdit>(5676)->setText("3");
            matrix.Control<QLineEdit>(5648)->setText("1");
            Click(matrix, platform::IDOK);
        });
        shown.Control<QLineEdit>(5657)->setText("Six");
        Click(shown, platform::IDOK);
        EXPECT_EQ(test::GetFieldNote(shown), "The name you've entered is already in use.");
        shown.Control<QLineEdit>(5657)->setText("Three");
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_EQ(dialog.GetHangingProtocol().GetName(), "Three");
    std::vector<double> centres;
    for (const auto& viewPort : dialog.GetHangingProtocol().GetMonitor(0).GetViewPorts())
        centres.push_back(viewPort.mViewPortPresentationState.GetWindowLevel().GetCenter());
    EXPECT_THAT(centres, ElementsAre(0, 2, 0));
    EXPECT_EQ(dialog.GetHangingProtocol().GetNumberOfMonitors(), 2);
    EXPECT_FALSE(dialog.GetHangingProtocol().GetMonitor(1).mbEnabled);
}

TEST_F(HangingProtocolDialogsTest, OnlyOneMonitorOfAProtocolUsesTheSameScreen) {
    DMMonitorManager& monitors = document.GetMonitorManager();
    monitors.ReplaceVirtualMonitor(monitors.GetVirtualMonitor(1).name, {"Right", 0});
    DMHangingProtocol protocol("Pair");
    protocol.AddMonitor(DMHangingProtocolMonitor(true, 1, 1, true));
    DMHangingProtocolEditDialog dialog(document, protocol, {}, nullptr);
    const test::ScriptedDialogs user({[&](Dialog& shown) {
        auto& list = *shown.Control<QListWidget>(5838);
        const test::ScriptedMessageBoxes boxes{platform::IDNO, platform::IDYES};
        list.item(1)->setCheckState(Qt::Checked);
        EXPECT_EQ(list.item(1)->checkState(), Qt::Unchecked);
        list.item(1)->setCheckState(Qt::Checked);
        EXPECT_EQ(list.item(0)->checkState(), Qt::Unchecked);
        EXPECT_THAT(boxes.Texts(), Each(HasSubstr("points to the same system monitor ('DISPLAY1')")));

        list.item(1)->setCheckState(Qt::Unchecked);
        Click(shown, platform::IDOK);
        EXPECT_EQ(test::GetFieldNote(shown), "Please give a check mark to a monitor that shows the images.");
        test::SavePicture(shown, "hanging-protocol-no-monitor");
        list.item(1)->setCheckState(Qt::Checked);
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_FALSE(dialog.GetHangingProtocol().GetMonitor(0).mbEnabled);
    EXPECT_TRUE(dialog.GetHangingProtocol().GetMonitor(1).mbEnabled);
}

TEST_F(HangingProtocolDialogsTest, ProtocolsAreMadeCopiedMovedAndDeleted) {
    const auto names = [](const DMHangingProtocolManager& protocols) {
        std::vector<std::string> all;
        for (const auto& protocol : protocols.GetHangingProtocols())
            all.push_back(protocol->GetName());
        return all;
    };
    DMHangingProtocolManager& protocols = document.GetHangingProtocolManager();
    while (protocols.GetCount() > 3)
        protocols.RemoveHangingProtocol(3);
    const auto before = names(protocols);
    DMHPManagerEditDialog dialog(document, nullptr);
    const test::ScriptedDialogs user({[&](Dialog& shown) {
        test::SavePicture(shown, "hanging-protocols");
        const Step accept = [](Dialog& editor) { Click(editor, platform::IDOK); };
        Open(shown, 5734, accept);
        shown.Control<QListWidget>(5698)->setCurrentRow(1);
        Click(shown, 5733); // up
        Open(shown, 5627, accept);
        shown.Control<QListWidget>(5698)->setCurrentRow(2);
        Click(shown, 5632); // delete
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_THAT(names(dialog.GetHangingProtocolManager()),
                ElementsAre(before[1], before[0], "UnNamedHangingProtocol", "Copy of " + before[1]));
    EXPECT_EQ(names(protocols), before);
}

TEST_F(HangingProtocolDialogsTest, AProtocolMovesOnWhileTheButtonIsHeld) {
    const std::string last = document.GetHangingProtocolManager().GetHangingProtocol(4)->GetName();
    DMHPManagerEditDialog dialog(document, nullptr);
    const test::ScriptedDialogs user({[&](Dialog& shown) {
        auto& list = *shown.Control<QListWidget>(5698);
        list.setCurrentRow(4);
        QWidget* const up = shown.Control(5733);
        QTest::mousePress(up, Qt::LeftButton);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return list.currentRow() == 0; }));
        QTest::mouseRelease(up, Qt::LeftButton);
        EXPECT_EQ(shown.focusWidget(), &list) << "Enter does not move it down again";
        Click(shown, platform::IDOK);
    }});
    EXPECT_EQ(dialog.DoModal(), platform::IDOK);
    EXPECT_EQ(dialog.GetHangingProtocolManager().GetHangingProtocol(0)->GetName(), last);
}
