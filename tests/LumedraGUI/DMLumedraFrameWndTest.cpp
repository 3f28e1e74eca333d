#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraGUI/Controls/DMThinFrameSplitterWnd.h"
#include "LumedraGUI/Dialogs/HangingProtocols/DMHPManagerEditDialog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/Resources.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Desktop.h"
#include "Support/FullDisk.h"
#include "Support/PracticeArchive.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/ServerProcess.h"
#include "Support/Waiting.h"

#include <QAbstractButton>
#include <QDockWidget>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenuBar>
#include <QStatusBar>
#include <QTest>
#include <QToolBar>
#include <QWindow>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class TestFrame : public DMLumedraFrameWnd {
public:
    using DMLumedraFrameWnd::NewSplitterWnd;

    std::function<QWidget*(TestFrame&)> makeView = [](TestFrame&) { return new QWidget; };

private:
    void CreateViewTree(const platform::CreateContext&) override { setCentralWidget(makeView(*this)); }
    void DestroyViewTree() override { DiscardCentralWidget(); }
    void CreateToolBars() override {
        CreateWorkflowToolBar(7005);
        CreateQueryToolBar(7004, command::WorkListQueryPatientId, 5248);
        CreateQueryToolBar(7001, command::WorkListQueryAccessionNumber, 5112);
    }
    unsigned GetMenuResourceId() const override { return 7002; }
    std::string GetBarStateName() const override { return "BarState_Test"; }
    unsigned GetPacsProfilesBarId() const override { return 59397; }
    unsigned GetHangingProtocolsBarId() const override { return 59398; }
};

// The end of the chain of command targets, which writes down what comes.
class Application : public platform::CommandTarget {
public:
    Application() : previous(platform::SetApplicationTarget(this)) {}
    ~Application() override { platform::SetApplicationTarget(previous); }

    bool OnCmdMsg(unsigned id, int code, const std::any&) override {
        if (code != platform::UpdateCommandState)
            commands.push_back(id);
        return true;
    }

    std::vector<unsigned> commands;

private:
    platform::CommandTarget* previous;
};

class DMLumedraFrameWndTest : public Test {
protected:
    DMLumedraFrameWndTest() { document.OnNewDocument(); }
    ~DMLumedraFrameWndTest() override { DMDicomTasking::DestroyInstance(); }

    void Load() {
        frame.LoadFrame(document);
        frame.resize(1200, 800);
        frame.InitialUpdate(true);
    }

    QStringList GetMenuTexts(const QString& popup, int position) const {
        QStringList texts;
        for (const QAction* item : frame.menuBar()->actions())
            if (item->text().remove('&') == popup)
                for (const QAction* entry : item->menu()->actions().at(position)->menu()->actions())
                    texts += entry->text() + (entry->isEnabled() ? "" : " (grey)");
        return texts;
    }

    std::vector<std::string> GetVisibleBars() const {
        std::vector<std::string> bars;
        for (const auto* bar : frame.findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly))
            if (bar->isVisible() && !bar->objectName().isEmpty())
                bars.push_back(bar->objectName().toStdString());
        if (frame.menuBar()->isVisible())
            bars.push_back("menu");
        if (frame.statusBar()->isVisible())
            bars.push_back("status");
        std::ranges::sort(bars);
        return bars;
    }

    Application application;
    DMLumedraDoc document;
    TestFrame frame;
};

} // namespace

TEST_F(DMLumedraFrameWndTest, MenusOfferWhatTheDocumentHas) {
    Load();
    test::SavePicture(frame, "frame");
    EXPECT_EQ(frame.windowTitle(), "DISPLAY1 - Velto Hamel Lumedra-X");
    document.SetTitle(std::string(100'000, 'a'));
    frame.OnUpdateFrameTitle();
    EXPECT_LT(frame.windowTitle().size(), 2000) << "the desktop refuses it";
    EXPECT_THAT(GetMenuTexts("PACS Profiles", 0), Contains("Local Today"));
    EXPECT_EQ(GetMenuTexts("PACS Profiles", 1), QStringList("Query Criteria"));
    EXPECT_EQ(GetMenuTexts("Hanging Protocol", 0), QStringList("No Hanging Protocols available (grey)"));

    while (document.GetPACSProfileManager().GetProfiles().GetCount() > 0) {
        DMPACSProfile* const first = document.GetPACSProfileManager().GetProfileAt(0);
        first->SetReadOnly(false);
        document.GetPACSProfileManager().RemoveProfile(first);
    }
    frame.BuildPacsProfileMenu();
    EXPECT_EQ(GetMenuTexts("PACS Profiles", 0), QStringList("No PACS Profiles available (grey)"));
    EXPECT_EQ(GetMenuTexts("PACS Profiles", 1), QStringList("No Custom Query Profiles available (grey)"));
}

TEST_F(DMLumedraFrameWndTest, ACustomQueryAsksForWhatTheUserTypes) {
    test::PracticeArchive archive;
    document.GetArchiveLocations().UpdateArchiveLocation(
        *document.GetArchiveLocations()[0],
        {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    Load();
    DMPACSProfile* const profile = document.GetPACSProfileManager().GetProfileByName("Query Criteria");
    profile->GetAdHocSearchFilter().SetAttributes(
        {DMDicomAttribute(tag::StudyTime, "08:00:00-12:30:00"), DMDicomAttribute(tag::PatientName)});

    archive.Order("forget");
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        EXPECT_EQ(dialog.windowTitle(), "Custom Query - Query Criteria");
        auto& chosen = *dialog.Control<QListWidget>(5636);
        QTest::mouseClick(chosen.viewport(), Qt::LeftButton, {}, chosen.visualItemRect(chosen.item(1)).center());
        QTest::keyClicks(QApplication::focusWidget(), "Doe");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    }});
    frame.GetActions().Execute(command::FirstCustomQuery);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); })) << "Nothing is found.";
    const auto request = archive.Seen("request").front();
    EXPECT_EQ(request["00100010"], "Doe*");
    EXPECT_EQ(request["00080030"], "080000-123000");
    EXPECT_EQ(profile->GetQueryFilter().GetAttributes().at(1).GetValue(), "") << "The next query asks again.";
}

TEST_F(DMLumedraFrameWndTest, StudiesAreOpenedByTheirNumber) {
    test::PracticeArchive archive;
    document.GetArchiveLocations().UpdateArchiveLocation(
        *document.GetArchiveLocations()[0],
        {"Practice", "127.0.0.1", archive.AeTitle(), archive.Port(), ArchiveLocationType::Archive, "", true, 0});
    Load();
    const struct {
        unsigned command;
        const char *bar, *key, *request;
    } cases[] = {{command::TypePatientId, "59395", "00100020", "12*"},
                 {command::TypeAccessionNumber, "59396", "00080050", "12"}};
    for (const auto& [id, name, key, request] : cases) {
        archive.Order("forget");
        const auto& bar = *frame.findChild<QToolBar*>(name);
        const auto type = [&, id = id](Qt::Key last) {
            frame.GetActions().Execute(id);
            EXPECT_TRUE(bar.isVisible() && bar.isFloating());
            auto* const edit = bar.findChild<QLineEdit*>();
            QTest::keyClicks(edit, "12");
            QTest::keyClick(edit, last);
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return bar.isHidden(); }));
            EXPECT_FALSE(bar.isFloating()) << "It is back in its place.";
        };
        type(Qt::Key_Escape);
        EXPECT_THAT(archive.Seen("request"), IsEmpty());
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        type(Qt::Key_Return);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); })) << "Nothing is found.";
        EXPECT_EQ(archive.Seen("request").front()[key], request);
        EXPECT_THAT(application.commands, Contains(command::ClearImageDisplay));
    }
}

// What the work list holds must be in the archive that is asked for its images.
TEST_F(DMLumedraFrameWndTest, TheWorkListFollowsItsArchive) {
    const test::PracticeArchive archive;
    Load();
    DMPACSProfileManager& profiles = document.GetPACSProfileManager();
    profiles.SelectProfile(profiles.GetProfileByName("Local Today"));
    DMDicomTreeElement::Children patients;
    patients.push_back(std::make_unique<DMDicomTreeElement>(level::Patient));
    document.GetWorkList().SetChildren(std::move(patients));

    const auto click = [](int id) {
        return [=](auto& dialog) { dialog.template Control<QAbstractButton>(id)->click(); };
    };
    const auto enterPort = [=](int port) {
        return [=](platform::Dialog& location) {
            location.Control<QLineEdit>(5673)->setText(QString::number(port));
            click(platform::IDOK)(location);
        };
    };
    const int unusedPort = test::FreePort();
    const test::ScriptedDialogs user({
        click(platform::IDOK),
        click(5695),
        enterPort(unusedPort),
        click(platform::IDOK),
        click(5695),
        enterPort(archive.Port()),
        click(platform::IDOK),
    });
    frame.GetActions().Execute(command::EditArchiveLocations);
    EXPECT_THAT(document.GetOperations().GetRunning(), IsEmpty()) << "Nothing was changed.";
    test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK}; // nobody answers; there are no studies
    for (const std::size_t asked : {1, 2}) {
        frame.GetActions().Execute(command::EditArchiveLocations);
        EXPECT_THAT(document.GetOperations().GetRunning(), SizeIs(1));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return boxes.Texts().size() == asked; }));
    }
    EXPECT_THAT(document.GetWorkList().GetChildren(), IsEmpty());
}

TEST_F(DMLumedraFrameWndTest, SearchFiltersAreMadeAndChangedFromTheirList) {
    Load();
    const auto click = [](platform::Dialog& dialog, int id) { dialog.Control<QAbstractButton>(id)->click(); };
    const test::ScriptedDialogs user({
        [&](platform::Dialog& list) { click(list, 5734); },
        [&](platform::Dialog& filter) {
            QTest::keyClicks(QApplication::focusWidget(), "today"); // in place of the name that all new ones have
            click(filter, platform::IDOK);
            EXPECT_EQ(test::GetFieldNote(filter), "The name you've entered is already in use.");
            filter.Control<QLineEdit>(5669)->clear();
            click(filter, platform::IDOK);
            EXPECT_EQ(test::GetFieldNote(filter), "Please enter a name.");
            QTest::keyClicks(QApplication::focusWidget(), "Chest");
            filter.Control<QListWidget>(5635)->setCurrentRow(10);
            click(filter, 5517);
            QTest::keyClicks(QApplication::focusWidget(), "CHEST*");
            test::SavePicture(filter, "search-filter");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        },
        [&](platform::Dialog& list) {
            test::SavePicture(list, "search-filters");
            click(list, 5695); // of the new one, which is selected
        },
        [&](platform::Dialog& filter) {
            EXPECT_EQ(filter.windowTitle(), "Search Filter Edit - Chest");
            filter.Control<QLineEdit>(5669)->setText("CHEST");
            click(filter, platform::IDOK);
        },
        [&](platform::Dialog& list) { click(list, platform::IDOK); },
    });
    frame.GetActions().Execute(command::EditSearchFilters);
    const DMSearchFilterList& filters = document.GetSearchFilters();
    EXPECT_THAT(filters.GetNames(), ElementsAre("All Archive", "CHEST", "Today"));
    EXPECT_THAT(filters.FindSearchFilter("CHEST")->GetAttributes(),
                ElementsAre(DMDicomAttribute(tag::StudyDescription, "CHEST*")));
}

TEST_F(DMLumedraFrameWndTest, EditedHangingProtocolsReplaceThoseOfTheDocument) {
    Load();
    DMHangingProtocolManager& protocols = document.GetHangingProtocolManager();
    protocols.SelectHangingProtocol(2);
    const auto rename = [](const char* name) {
        return [name](platform::Dialog& editor) {
            editor.Control<QLineEdit>(5657)->setText(name);
            editor.Control<QAbstractButton>(platform::IDOK)->click();
        };
    };
    {
        const test::ScriptedDialogs user({rename("Current"), rename("Third from the bar")});
        frame.GetActions().Execute(command::EditCurrentHangingProtocol);
        EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), "Current");
        EditHangingProtocol(document, 3, &frame);
        EXPECT_EQ(protocols.GetHangingProtocol(3)->GetName(), "Third from the bar");
    }
    const test::ScriptedDialogs user({[](platform::Dialog& list) {
        EXPECT_EQ(list.Control<QListWidget>(5698)->currentItem()->text(), "Current");
        for (int deleted = 0; deleted < 3; ++deleted)
            list.Control<QAbstractButton>(5632)->click();
        list.Control<QAbstractButton>(platform::IDOK)->click();
    }});
    const std::size_t count = protocols.GetCount();
    frame.GetActions().Execute(command::EditHangingProtocols);
    EXPECT_EQ(protocols.GetCount(), count - 3);
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol(), protocols.GetHangingProtocol(0));
}

TEST_F(DMLumedraFrameWndTest, FullScreenGivesBackWhatItHides) {
    Load();
    frame.GetActions().Execute(command::ToggleHangingProtocolsBar);
    const auto before = GetVisibleBars();
    const QRect place = frame.frameGeometry();
    EXPECT_THAT(before, ElementsAre("59394", "59397", "menu", "status"));

    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    for (const auto leaveKey : {Qt::Key_F11, Qt::Key_Escape}) {
        frame.GetActions().Update();
        QTest::keyClick(frame.windowHandle(), Qt::Key_F11);
        EXPECT_THAT(GetVisibleBars(), IsEmpty());
        EXPECT_TRUE(frame.isFullScreen());
        for (const unsigned id : {command::ToggleTitleBar, command::ToggleStatusBar, command::ToggleWorkflowToolBar})
            EXPECT_FALSE(GetCommandState(frame, id).enabled) << id;

        frame.GetActions().Update();
        QTest::keyClick(frame.windowHandle(), leaveKey);
        EXPECT_EQ(GetVisibleBars(), before);
        EXPECT_FALSE(frame.isFullScreen());
        EXPECT_EQ(frame.frameGeometry(), place);
    }
}

TEST_F(DMLumedraFrameWndTest, BarsAreWhereTheyWere) {
    Load();
    frame.GetActions().Execute(command::ToggleWorkflowToolBar);
    frame.addDockWidget(Qt::RightDockWidgetArea, frame.findChild<QDockWidget*>("59397"));
    frame.SaveToolBarLayouts();
    frame.GetActions().Execute(command::TypePatientId);
    frame.CloseFrame();

    TestFrame next;
    next.LoadFrame(document);
    EXPECT_TRUE(next.findChild<QToolBar*>("59394")->isHidden());
    EXPECT_TRUE(next.findChild<QToolBar*>("59395")->isHidden()) << "it was there for typing only";
    EXPECT_EQ(next.dockWidgetArea(next.findChild<QDockWidget*>("59397")), Qt::RightDockWidgetArea);
}

TEST_F(DMLumedraFrameWndTest, ClosingAsksToLeaveTheProgramUnlessLocked) {
    Load();
    document.SetLocked(true);
    EXPECT_FALSE(frame.close());
    QCoreApplication::processEvents();
    EXPECT_THAT(application.commands, Not(Contains(command::Exit)));
    document.SetLocked(false);
    EXPECT_FALSE(frame.close());
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return std::ranges::count(application.commands, command::Exit) == 1; }));
    EXPECT_TRUE(frame.isVisible());
}

TEST_F(DMLumedraFrameWndTest, ALockedWorkstationKeepsItsPacsProfile) {
    Load();
    DMPACSProfileManager& profiles = document.GetPACSProfileManager();
    profiles.SelectProfile(profiles.GetProfileByName("Local Today"));
    const auto menus = frame.menuBar()->actions();
    const auto menu = std::ranges::find(menus, QString("&PACS Profiles"), &QAction::text);
    ASSERT_NE(menu, menus.end());
    for (const bool isLocked : {true, false}) {
        document.SetLocked(isLocked);
        frame.EnableProfileControls(isLocked);
        frame.GetActions().Update();
        for (const QAction* const item : (*menu)->menu()->actions().first(3))
            EXPECT_EQ(item->isEnabled(), !isLocked) << item->text().toStdString();
    }

    const auto* const profilesBar = frame.findChild<QDockWidget*>("59397");
    EXPECT_TRUE(profilesBar->isVisible());
    for (const bool isLocked : {true, false}) {
        frame.ToggleFullScreen();
        document.SetLocked(isLocked);
        frame.EnableProfileControls(isLocked);
        EXPECT_FALSE(profilesBar->isVisible()) << "beside images in full screen";
        frame.ToggleFullScreen();
        EXPECT_EQ(profilesBar->isVisible(), !isLocked);
    }
}

TEST_F(DMLumedraFrameWndTest, PanesOfTheSplitterAreAlike) {
    DMThinFrameSplitterWnd* splitter = nullptr;
    frame.makeView = [&](TestFrame& window) { return splitter = &window.NewSplitterWnd(1, 3, true, 4); };
    Load();
    splitter->resize(300, 200);
    EXPECT_EQ(splitter->GetColumnWidth(0), 97);
    EXPECT_EQ(splitter->GetColumnWidth(1), 97);

    frame.RebuildLayout();
    EXPECT_EQ(frame.centralWidget(), splitter);
    EXPECT_EQ(frame.findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly).count(splitter), 1);
}

TEST_F(DMLumedraFrameWndTest, KeysOfTheUserWinOverThoseOfTheProgram) {
    const std::string key = "Accelerators", value = "Defines";
    const auto findKey = [&](unsigned id) {
        const auto& table = document.GetDefaultAccelerator();
        const auto found = std::ranges::find(table, id, &platform::Accelerator::command);
        return found == table.end() ? -1 : found->key;
    };
    DMEasyPersist::WriteString(key, value, "1 (37127,9,80)", true); // Ctrl+P refreshes
    Load();
    EXPECT_EQ(findKey(command::Refresh), 'P');
    EXPECT_EQ(findKey(command::Print), 0);
    EXPECT_EQ(findKey(command::SelectAll), 'A');
    EXPECT_EQ(frame.GetActions().Get(command::Refresh)->shortcut(), QKeySequence("Ctrl+P"));

    frame.RebuildAcceleratorTable({{platform::FVIRTKEY, 116, command::Refresh}});
    EXPECT_EQ(frame.GetActions().Get(command::Refresh)->shortcut(), QKeySequence("F5"));
    std::string text;
    DMEasyPersist::ReadString(key, value, text, true);
    EXPECT_EQ(text, "1 (37127,1,116)");
    {
        const test::FullDisk disk;
        EXPECT_THROW(frame.RebuildAcceleratorTable({{platform::FVIRTKEY, 117, command::Refresh}}), DMException);
    }
    EXPECT_EQ(frame.GetActions().Get(command::Refresh)->shortcut(), QKeySequence("F6")) << "until the program ends";

    DMEasyPersist::WriteString(key, value, "2 (37127,9,80)", true); // cut off
    document.SetDefaultAccelerator({});
    TestFrame next;
    next.LoadFrame(document);
    EXPECT_EQ(document.GetDefaultAccelerator(), platform::LoadAccelerators());
    EXPECT_FALSE(DMEasyPersist::ReadString(key, value, text, true));
}

TEST_F(DMLumedraFrameWndTest, TellsHowAnOperationWent) {
    using enum OperationType;
    const struct {
        OperationType type;
        int total;
        int errors;
        std::vector<std::string> told;
    } cases[] = {
        {LoadImages, 3, 0, {}},
        {LoadImages, 3, 2, {"Successful Loading Images  (1/3).\n\nSome images could not be retrieved:\nToo bad"}},
        {CopyTo, 2, 2, {"Failed to copy any of the 2 images to the specified archive.\nToo bad"}},
        {CopyTo, 2, 0, {"2 of 2 images copied."}},
        {Delete,
         2,
         1,
         {"Finished deleting images. 1 images could not be deleted. \nPress OK to refresh the work list."}},
        {SetAttributes, 1, 1, {"Too bad"}},
    };
    Load();
    for (const auto& [type, total, errors, told] : cases) {
        const auto user = told.empty() ? test::ScriptedMessageBoxes{} : test::ScriptedMessageBoxes{platform::IDOK};
        const auto operation = document.GetOperations().CreateObserver();
        document.GetOperations().CreateObserver(); // does not take its place
        operation->StartOperation(type);
        operation->SetProgressRange(total);
        if (errors > 0 && type == LoadImages)
            operation->AppendText("Too bad");
        for (int step = 0; step < total; ++step)
            operation->IncrementPending();
        for (int step = 0; step < total; ++step) {
            if (step < errors)
                operation->OnError(DMException(DMBasicErrorCode::FUNCTION_FAILED, "Too bad"), nullptr);
            else
                operation->OnResult(nullptr);
            operation->SetIdle();
        }
        application.commands.clear();
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return user.Texts().size() == told.size(); }));
        QCoreApplication::processEvents();
        EXPECT_EQ(user.Texts(), told) << static_cast<int>(type);
        EXPECT_EQ(std::ranges::count(application.commands, command::ImagesShown), type == LoadImages);
    }
}

TEST_F(DMLumedraFrameWndTest, TheUserMayStopACopyAndLearnsWhatWasCopied) {
    Load();
    const auto copy = document.GetOperations().CreateObserver();
    copy->StartOperation(OperationType::CopyTo);
    copy->SetProgressRange(3);
    copy->ProgressStart();
    copy->OnResult(nullptr);
    document.GetOperations().CancelAllOperations();
    EXPECT_TRUE(copy->IsRunning()) << "another query is no reason";
    const test::ScriptedMessageBoxes user{platform::IDOK};
    frame.GetActions().Execute(command::CancelLoading);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !user.Texts().empty(); }));
    EXPECT_THAT(user.Texts(), ElementsAre(AllOf(HasSubstr("1 of 3 images copied."), HasSubstr("It was cancelled"))));
}

TEST_F(DMLumedraFrameWndTest, ShowsHowFarTheNewestOperationHasCome) {
    Load();
    const auto* const text = frame.statusBar()->findChild<QLabel*>();
    const auto shownText = [&] {
        frame.UpdateProgress();
        return text->isVisible() ? text->text().toStdString() : "";
    };
    const auto start = [&](OperationType type, const std::string& label) {
        const auto operation = document.GetOperations().CreateObserver();
        operation->StartOperation(type);
        operation->SetText(label);
        operation->SetProgressRange(4);
        operation->ProgressStart();
        return operation;
    };
    const auto copy = start(OperationType::CopyTo, "Copy to B ");
    copy->OnResult(nullptr);
    EXPECT_EQ(shownText(), "Copy to B ( 1/4 )");
    const auto query = start(OperationType::Query, "Retrieving Studies...");
    query->ProgressStep();
    query->ProgressStep();
    EXPECT_EQ(shownText(), "Retrieving Studies...( 2/4 )");
    test::SavePicture(frame, "frame-progress");
    document.GetOperations().CancelAllOperations();
    EXPECT_EQ(shownText(), "Copy to B ( 1/4 )");
    copy->SetIdle();
    EXPECT_EQ(shownText(), "For Help, press F1");
}
