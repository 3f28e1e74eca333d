#include "Platform/Windows/FrameWindow.h"

#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Windows/Application.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/View.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QAction>
#include <QDockWidget>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QTest>

#include <gtest/gtest.h>

using namespace platform;

namespace {

using Calls = std::vector<std::string>;

// Takes the commands in its list and notes who got what.
class Recorder : public CommandTarget {
public:
    Recorder(std::string name, std::vector<unsigned> commands, Calls& calls)
        : name(std::move(name)), commands(std::move(commands)), calls(calls) {}

    bool OnCmdMsg(unsigned id, int code, const std::any& extra) override {
        if (std::ranges::find(commands, id) == commands.end())
            return false;
        if (code == UpdateCommandState)
            std::any_cast<CommandState*>(extra)->enabled = true;
        else
            calls.push_back(name + " " + std::to_string(id));
        return true;
    }

private:
    std::string name;
    std::vector<unsigned> commands;
    Calls& calls;
};

class TestView : public View {
public:
    TestView(const CreateContext& context, QWidget* parent) : View(context, parent) {}

    bool OnCmdMsg(unsigned id, int code, const std::any& extra) override {
        return commands && commands->OnCmdMsg(id, code, extra);
    }
    void OnUpdate(View*, int hint, Payload*) override {
        hints.push_back(hint);
        if (onUpdate)
            onUpdate();
    }
    void OnActivateView(bool activate, View*, View*) override { activations.push_back(activate); }
    bool HasTabCommand() const override { return hasTabCommand; }

    CommandTarget* commands = nullptr;
    std::vector<int> hints;
    std::vector<bool> activations;
    std::function<void()> onUpdate;
    bool hasTabCommand = false;
};

class FrameWindowTest : public testing::Test {
protected:
    FrameWindowTest() {
        auto* const client = new QWidget;
        auto* const row = new QHBoxLayout(client);
        for (TestView*& view : views) {
            view = static_cast<TestView*>(ViewClass::Of<TestView>().Create({&document, &frame}, client));
            row->addWidget(view);
        }
        frame.setCentralWidget(client);
        SetApplicationTarget(&application);
    }
    ~FrameWindowTest() override { SetApplicationTarget(nullptr); }

    Calls calls;
    Recorder viewCommands{"view", {1}, calls};
    Recorder application{"application", {1, 2, 3}, calls};
    Document document;
    FrameWindow frame;
    std::array<TestView*, 3> views{};
};

} // namespace

TEST_F(FrameWindowTest, CommandsGoToTheActiveViewFirstAndToTheApplicationLast) {
    views[1]->commands = &viewCommands;
    frame.SetActiveView(views[0]);
    EXPECT_TRUE(frame.OnCmdMsg(1));
    frame.SetActiveView(views[1]);
    EXPECT_TRUE(frame.OnCmdMsg(1));
    EXPECT_TRUE(frame.OnCmdMsg(2));
    EXPECT_FALSE(frame.OnCmdMsg(4));
    EXPECT_EQ(calls, (Calls{"application 1", "view 1", "application 2"}));
}

TEST_F(FrameWindowTest, TheViewAroundATileIsAskedAfterIt) {
    Recorder tileCommands{"tile", {1}, calls};
    Recorder compositeCommands{"composite", {1, 2}, calls};
    auto* const tile = new TestView({&document, &frame}, new QWidget(views[0]));
    tile->commands = &tileCommands;
    views[0]->commands = &compositeCommands;
    frame.SetActiveView(tile);
    for (const unsigned id : {1, 2, 3})
        EXPECT_TRUE(frame.OnCmdMsg(id));
    EXPECT_EQ(calls, (Calls{"tile 1", "composite 2", "application 3"}));
}

TEST_F(FrameWindowTest, QuestionsBelongToTheWindowInUse) {
    EXPECT_EQ(GetWindowInUse(), nullptr);
    SetMainFrame(&frame);
    EXPECT_EQ(GetWindowInUse(), nullptr) << "it is hidden";
    frame.setAttribute(Qt::WA_ShowWithoutActivating);
    frame.show();
    EXPECT_EQ(GetWindowInUse(), &frame);
    QWidget other;
    other.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    EXPECT_EQ(GetWindowInUse(), &other);
    BringToFront(frame);
    EXPECT_EQ(GetWindowInUse(), &frame) << "before the desktop has done it";
}

TEST_F(FrameWindowTest, AViewMayHaveItselfReplaced) {
    frame.SetActiveView(views[0]);
    const QPointer<View> asking = views[0];
    bool wasThereAfterwards = false;
    views[0]->onUpdate = [&] {
        frame.DiscardCentralWidget();
        wasThereAfterwards = !asking.isNull();
    };
    PostToUserInterfaceThread([&] { document.UpdateAllViews(nullptr); });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return asking.isNull(); }));
    EXPECT_TRUE(wasThereAfterwards);
    EXPECT_TRUE(document.GetViews().empty());
    EXPECT_EQ(frame.GetActiveView(), nullptr);
}

TEST_F(FrameWindowTest, ViewsAreToldOnceAtFirstAndThenOfEveryHintButTheirOwn) {
    frame.InitialUpdate(false);
    document.UpdateAllViews(views[1], 27);
    EXPECT_EQ(document.GetViews(), (std::vector<View*>{views[0], views[1], views[2]}));
    EXPECT_EQ(views[0]->hints, (std::vector<int>{0, 27}));
    EXPECT_EQ(views[1]->hints, std::vector<int>{0});
    EXPECT_EQ(views[2]->hints, (std::vector<int>{0, 27}));
}

TEST_F(FrameWindowTest, AViewThatThrowsOrEndsDuringAnUpdateKeepsNoOtherFromIt) {
    views[0]->onUpdate = [this] {
        delete views[1];
        throw std::runtime_error("Hint is invalid.\n");
    };
    EXPECT_THROW(document.UpdateAllViews(nullptr, 3), std::runtime_error);
    EXPECT_EQ(views[2]->hints, std::vector<int>{3});
    EXPECT_EQ(document.GetViews().size(), 2u);
}

TEST_F(FrameWindowTest, TheViewWithTheFocusIsActive) {
    auto* const edit = new QLineEdit(views[2]);
    frame.InitialUpdate(true);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    views[0]->setFocus();
    edit->setFocus();
    EXPECT_EQ(frame.GetActiveView(), views[2]);
    EXPECT_EQ(views[0]->activations, (std::vector<bool>{true, false}));
    EXPECT_EQ(views[2]->activations, std::vector<bool>{true});

    delete views[2];
    EXPECT_NE(frame.GetActiveView(), views[2]);
}

TEST_F(FrameWindowTest, AClickIntoABarAtTheSideLeavesTheCommandsToTheViewInTheMiddle) {
    auto* const bar = new QDockWidget(&frame);
    auto* const list = new TestView({&document, &frame}, bar);
    bar->setWidget(list);
    frame.addDockWidget(Qt::LeftDockWidgetArea, bar);
    frame.InitialUpdate(true);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    views[1]->setFocus();
    list->setFocus();
    EXPECT_TRUE(list->hasFocus());
    EXPECT_EQ(frame.GetActiveView(), views[1]);
}

TEST_F(FrameWindowTest, MenusShowTheTextsAndPresentKeysOfTheirCommands) {
    QMenu menu;
    frame.GetActions().FillMenu(menu, {{.text = "&Edit",
                                        .items = {{.command = 57643, .text = "&Undo\tCtrl+Z"},
                                                  {},
                                                  {.command = 37027, .text = "&Select All\tCtrl+A"}}}});
    const QList<QAction*> items = menu.actions().at(0)->menu()->actions();
    ASSERT_EQ(items.size(), 3);
    EXPECT_TRUE(items[1]->isSeparator());
    EXPECT_EQ(items[2]->text(), "&Select All");
    EXPECT_EQ(items[2]->statusTip(), "Select all data");
    frame.GetActions().SetAccelerators({{FVIRTKEY | FCONTROL, 'M', 37027}});
    EXPECT_EQ(items[2]->shortcut(), QKeySequence("Ctrl+M"));

    {
        QMenu contextMenu;
        frame.GetActions().FillMenu(contextMenu, {{.command = 37027, .text = "All of &them"}});
        EXPECT_EQ(items[2]->text(), "All of &them");
    }
    EXPECT_EQ(items[2]->text(), "&Select All");
}

TEST_F(FrameWindowTest, ActionsShowTheStateOfTheirCommandsWhenTheProgramIsIdle) {
    const QAction* const known = frame.GetActions().Get(2);
    const QAction* const unknown = frame.GetActions().Get(4);
    frame.show();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !unknown->isEnabled(); }));
    EXPECT_TRUE(known->isEnabled());
}

TEST_F(FrameWindowTest, MouseMovesAskForNoStatesAndAKeyFindsThemAsTheyAre) {
    class SometimesPossible : public CommandTarget {
    public:
        bool OnCmdMsg(unsigned, int code, const std::any& extra) override {
            if (code == UpdateCommandState) {
                ++questions;
                std::any_cast<CommandState*>(extra)->enabled = isPossible;
            } else {
                ++starts;
            }
            return true;
        }
        bool isPossible = false;
        int questions = 0, starts = 0;
    } command;
    SetApplicationTarget(&command);
    frame.GetActions().SetAccelerators({{FVIRTKEY, '2', 2}});
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return !frame.GetActions().Get(2)->isEnabled(); }));
    QTest::qWait(500); // until nothing follows from the new window

    command.questions = 0;
    for (int step = 0; step < 50; ++step)
        QTest::mouseMove(views[0], {step, step}, 10);
    EXPECT_EQ(command.questions, 0);

    PostToUserInterfaceThread([&] { command.isPossible = true; }); // an image has come
    QCoreApplication::processEvents();
    QTest::keyClick(&frame, Qt::Key_2);
    EXPECT_EQ(command.starts, 1);
}

TEST_F(FrameWindowTest, KeysStartCommandsAndTheKeypadIsNotTheDigitRow) {
    frame.GetActions().SetAccelerators(
        {{FVIRTKEY, 97, 1}, {FVIRTKEY, '2', 2}, {FVIRTKEY | FCONTROL, '1', 3}, {0, 0, 4}});
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    views[0]->setFocus();

    const std::pair<QKeyCombination, Calls> cases[] = {
        {Qt::KeypadModifier | Qt::Key_1, {"application 1"}},
        {Qt::Key_1, {}},
        {Qt::KeypadModifier | Qt::Key_2, {}},
        {Qt::Key_2, {"application 2"}},
        {Qt::CTRL | Qt::Key_1, {"application 3"}},
    };
    for (const auto& [key, expected] : cases) {
        calls.clear();
        QTest::keyClick(&frame, key.key(), key.keyboardModifiers());
        EXPECT_EQ(calls, expected) << QKeySequence(key).toString().toStdString();
    }
}

TEST_F(FrameWindowTest, TabMovesTheFocusUnlessTheViewHasACommandForIt) {
    frame.GetActions().SetAccelerators({{FVIRTKEY, 9, 2}, {FVIRTKEY | FSHIFT, 9, 2}});
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    QLineEdit first(views[0]), second(views[0]);
    first.show();
    second.show();
    first.setFocus();
    QTest::keyClick(&first, Qt::Key_Tab);
    EXPECT_TRUE(second.hasFocus());
    QTest::keyClick(&second, Qt::Key_Backtab, Qt::ShiftModifier);
    EXPECT_TRUE(first.hasFocus());
    EXPECT_EQ(calls, Calls());

    views[0]->hasTabCommand = true;
    QTest::keyClick(&first, Qt::Key_Tab);
    EXPECT_EQ(calls, Calls{"application 2"});
}

TEST_F(FrameWindowTest, TheFocusReturnsFromTheMenusWhateverTheWayThroughThem) {
    for (const char* title : {"&File", "&Edit"})
        frame.menuBar()->addMenu(title)->addAction("Entry");
    frame.InitialUpdate(true);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    QLineEdit edit(views[0]);
    edit.show();
    edit.setFocus();
    for (const int key : {Qt::Key_F, Qt::Key_E}) {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key(key), Qt::AltModifier);
        QWidget* menu = nullptr;
        ASSERT_TRUE(test::ProcessEventsUntil([&] { return (menu = QApplication::activePopupWidget()) != nullptr; }));
        QTest::keyClick(menu, Qt::Key_Escape);
        EXPECT_TRUE(frame.menuBar()->hasFocus());
    }
    QTest::keyClick(frame.menuBar(), Qt::Key_Escape);
    EXPECT_TRUE(edit.hasFocus());
}

TEST_F(FrameWindowTest, ACommandThatFailsIsReportedAndTheProgramGoesOn) {
    const auto previous = SetExceptionReporter([](const std::exception& exception) { return exception.what(); });
    test::ScriptedMessageBoxes boxes{IDOK};
    views[0]->onUpdate = [] { throw std::runtime_error("No image selection.\n"); };
    class Failing : public CommandTarget {
        bool OnCmdMsg(unsigned, int code, const std::any&) override {
            if (code != UpdateCommandState)
                throw std::runtime_error("No image selection.\n");
            return true;
        }
    } failing;
    SetApplicationTarget(&failing);
    frame.GetActions().Get(2)->trigger();
    frame.GetActions().Get(2)->trigger();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
    EXPECT_EQ(boxes.Texts(), Calls{"No image selection.\n"}) << "Shown once, however often it happened meanwhile.";
    SetExceptionReporter(previous);
}
