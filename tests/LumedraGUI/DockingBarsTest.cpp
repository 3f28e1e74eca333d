#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraGUI/DockingBars/DMHangingProtocolsOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMPACSProfilesOutlookBarView.h"
#include "LumedraGUI/DockingBars/DMSizableControlBar.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Windows/FrameWindow.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"

#include <QContextMenuEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class RecordingApplication : public CommandTarget {
public:
    RecordingApplication() { SetApplicationTarget(this); }
    ~RecordingApplication() override { SetApplicationTarget(nullptr); }
    bool OnCmdMsg(unsigned id, int code, const std::any&) override {
        if (code != UpdateCommandState)
            commands.push_back(id);
        return true;
    }
    std::vector<unsigned> commands;
};

class DockingBarsTest : public testing::Test {
protected:
    DockingBarsTest() {
        document.OnNewDocument();
        frame.resize(300, 600);
    }
    ~DockingBarsTest() override { DMDicomTasking::DestroyInstance(); }

    void Click(QListWidget& list, int row) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualItemRect(list.item(row)).center());
    }
    QListWidget& OpenList() {
        for (auto* list : bar->findChildren<QListWidget*>())
            if (list->isVisible())
                return *list;
        throw std::runtime_error("no folder is open");
    }
    int GetMarkedRow() {
        const auto marked = OpenList().selectionModel()->selectedRows();
        return marked.size() == 1 ? marked.front().row() : -1;
    }
    // By the menu of the first item. The user cancels the dialog that comes.
    std::string EditFirstItem() {
        std::string caption;
        const test::ScriptedDialogs user({[&](Dialog& dialog) {
            caption = dialog.windowTitle().toStdString();
            dialog.Control<QAbstractButton>(IDCANCEL)->click();
        }});
        QWidget& items = *OpenList().viewport();
        const QPoint place = OpenList().visualItemRect(OpenList().item(0)).center();
        QContextMenuEvent click(QContextMenuEvent::Mouse, place, items.mapToGlobal(place));
        QApplication::sendEvent(&items, &click);
        auto* const menu = bar->findChild<QMenu*>();
        QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(menu->actions().front()).center());
        return caption;
    }
    template <class View>
    void ShowBar(const char* caption) {
        bar = new DMSizableControlBar(frame, ViewClass::Of<View>(), &document, caption, 59397);
        frame.addDockWidget(Qt::LeftDockWidgetArea, bar);
        bar->show();
        frame.InitialUpdate(true);
    }

    RecordingApplication application;
    DMLumedraDoc document;
    FrameWindow frame;
    DMSizableControlBar* bar = nullptr;
};

} // namespace

TEST_F(DockingBarsTest, ABarThatFloatsDoesNotLookDocked) {
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    frame.resize(900, 600);
    bar->setFixedWidth(200);
    const int docked = bar->mapToGlobal(QPoint()).x();
    QTest::mouseDClick(bar, Qt::LeftButton, {}, QPoint(20, 8)); // its title
    ASSERT_TRUE(bar->isFloating());
    EXPECT_GT(bar->x(), docked + 20);
}

TEST_F(DockingBarsTest, ClickOnAProfileStartsItsQuery) {
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    const auto& folder = *document.GetPACSProfileFolders()[0];
    auto* const header = bar->findChildren<QPushButton*>().front();
    if (!header->isChecked())
        QTest::mouseClick(header, Qt::LeftButton);
    ASSERT_EQ(OpenList().count(), static_cast<int>(folder.GetProfiles().size()));
    test::SavePicture(frame, "pacs-profiles");

    int adHoc = -1, ordinary = -1;
    for (int row = 0; row < OpenList().count(); ++row)
        (folder.GetProfiles()[static_cast<std::size_t>(row)]->IsAdHocQuery() ? adHoc : ordinary) = row;
    ASSERT_GE(ordinary, 0);

    Click(OpenList(), ordinary);
    EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile(),
              folder.GetProfiles()[static_cast<std::size_t>(ordinary)]);
    EXPECT_EQ(GetMarkedRow(), ordinary);
    document.UpdateAllViews(nullptr);
    EXPECT_EQ(GetMarkedRow(), ordinary) << "also when the bar is filled anew";
    delete bar;
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    EXPECT_EQ(GetMarkedRow(), ordinary) << "also in a window that is opened later, as for images";
    EXPECT_EQ(application.commands.front(), command::CancelAllOperations);
    EXPECT_EQ(application.commands.at(1), command::ClearImageDisplay);

    document.GetQueries().QueryWithAdHocProfile(DMSearchFilter("", {DMDicomAttribute(tag::PatientID, "1")}, true),
                                                DMSelectionFilter(SelectionType::Patient), true);
    EXPECT_EQ(GetMarkedRow(), -1) << "the list is no longer from this profile, whatever the archive answers";

    Click(OpenList(), ordinary);
    const auto refuse = [](const DMWorkList&) { throw std::runtime_error("another patient's"); };
    EXPECT_THROW(document.GetQueries().OpenStudiesFromXml("", refuse), std::runtime_error);
    EXPECT_EQ(GetMarkedRow(), -1) << "nor is the empty one after studies that an information system has sent";

    if (adHoc >= 0) {
        application.commands.clear();
        Click(OpenList(), adHoc);
        EXPECT_THAT(application.commands, IsEmpty()) << "the user may give it up";
        EXPECT_TRUE(test::ProcessEventsUntil(
            [&] { return std::ranges::count(application.commands, command::AskCustomQuery.id) == 1; }));
    }
}

TEST_F(DockingBarsTest, AProfileIsEditedFromItsMenu) {
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    if (auto* const header = bar->findChildren<QPushButton*>().front(); !header->isChecked())
        QTest::mouseClick(header, Qt::LeftButton);
    EXPECT_EQ(EditFirstItem(), "PACS Profile Edit");
}

TEST_F(DockingBarsTest, FolderIsRenamedInItsPlace) {
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    auto* const header = bar->findChildren<QPushButton*>().front();
    header->setFocus();
    QTest::keyClick(header, Qt::Key_F2);
    auto* const edit = bar->findChild<QLineEdit*>();
    ASSERT_TRUE(edit);
    edit->setText("Chest & Heart");
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_EQ(document.GetPACSProfileFolders()[0]->GetName(), "Chest & Heart");
    EXPECT_TRUE(DMRegistry("PACSProfileFolders\\Chest & Heart", {}, true).KeyExists());
}

TEST_F(DockingBarsTest, HangingProtocolsShowTheirKeysAndAreChosenByAClick) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    for (int count = 0; count < 2; ++count) {
        auto series = std::make_unique<DMDicomTreeElement>(level::Series);
        series->SetAttributeValue(tag::Modality, "CT");
        study->AddChild(std::move(series));
    }
    auto patient = std::make_unique<DMDicomTreeElement>(level::Patient);
    patient->AddChild(std::move(study));
    patient->SetSelected(true, false, true);
    document.GetWorkList().AddChild(std::move(patient));

    document.SetDefaultAccelerator({{FVIRTKEY, 96, command::FirstHangingProtocolKey}});
    ShowBar<DMHangingProtocolsOutlookBarView>("Hanging Protocols");
    document.UpdateAllViews(nullptr, hint::DocumentReady);
    const auto& protocols = document.GetHanging().FindMatchingHangingProtocols(false);
    ASSERT_GE(protocols.size(), 2u) << "the grids fit everything";
    QListWidget& list = OpenList();
    EXPECT_EQ(list.item(0)->text().toStdString(), protocols[0].GetName() + " (NUM0)");
    EXPECT_EQ(list.item(1)->text().toStdString(), protocols[1].GetName());
    EXPECT_EQ(GetMarkedRow(), 0);
    EXPECT_TRUE(bar->findChildren<QPushButton*>().back()->isVisible()) << "the folder's name";
    test::SavePicture(frame, "hanging-protocols");

    QTest::keyClick(&list, Qt::Key_Down);
    QTest::mouseClick(list.viewport(), Qt::RightButton, {}, list.visualItemRect(list.item(1)).center());
    EXPECT_EQ(GetMarkedRow(), 0) << "the protocol that is selected";

    EXPECT_EQ(EditFirstItem(), "Edit Hanging Protocol");

    application.commands.clear();
    Click(list, 1);
    EXPECT_EQ(GetMarkedRow(), 1);
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), protocols[1].GetName());
    EXPECT_THAT(application.commands, ElementsAre(command::ViewImages));

    DMDicomHint diagnosed(level::Patient);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &diagnosed);
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), protocols[1].GetName())
        << "the images still hang so";

    document.GetWorkList().AddChild(std::make_unique<DMDicomTreeElement>(level::Patient));
    ASSERT_TRUE(document.GetQueries().ExpandTreeElements({document.GetWorkList().GetChildren().back().get()}, {}));
    EXPECT_EQ(OpenList().count(), 0) << "the archive's answer will tell which match";
}

TEST_F(DockingBarsTest, KeysWorkInTheBarWhateverCommandHasThem) {
    ShowBar<DMPACSProfilesOutlookBarView>("PACS Profiles");
    frame.GetActions().SetAccelerators({{FVIRTKEY, 34, command::NextImage},
                                        {FVIRTKEY, 40, command::NextView},
                                        {FVIRTKEY, 113, command::WindowLevelTool}});
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    auto* const header = bar->findChildren<QPushButton*>().front();
    if (!header->isChecked())
        QTest::mouseClick(header, Qt::LeftButton);
    QListWidget& list = OpenList();
    list.setFocus();
    list.setCurrentRow(0);
    application.commands.clear();
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(list.currentRow(), 1);
    QTest::keyClick(&list, Qt::Key_PageDown);
    EXPECT_EQ(list.currentRow(), list.count() - 1);
    QTest::keyClick(header, Qt::Key_F2);
    EXPECT_TRUE(bar->findChild<QLineEdit*>());
    EXPECT_THAT(application.commands, IsEmpty());

    OpenList().setFocus();
    document.UpdateAllViews(nullptr, hint::ViewersShown);
    EXPECT_FALSE(QApplication::focusWidget()) << "whoever gets the focus brings this window in front of the images";
}
