#include "RandomWork.h"

#include "Holdings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Integration/PacsConnect/DMCommandLineParser.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "RunProgram.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"
#include "User.h"
#include "samples/PracticeSet.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QTest>

#include <csignal>
#include <iostream>
#include <map>
#include <random>
#include <set>

using namespace std::chrono_literals;

namespace {

std::filesystem::path SaveStudies() {
    std::vector<samples::Images> examinations;
    for (samples::PracticeStudy study :
         samples::PracticeSet({std::chrono::year(2024), std::chrono::March, std::chrono::day(11)})) {
        study.examination.matrix = 128;
        study.examination.images = 12;
        examinations.push_back(study.make(study.examination));
    }
    return samples::Save(examinations, test::SandboxFolder() / "studies");
}

void AddCommands(const std::vector<platform::MenuItem>& items, std::set<unsigned>& commands) {
    for (const auto& item : items) {
        commands.insert(item.command);
        AddCommands(item.items, commands);
    }
}

std::vector<unsigned> GetAllCommands() {
    std::set<unsigned> commands;
    for (const unsigned menu : {7002, 5103, 6027, 6038})
        AddCommands(platform::LoadMenu(menu), commands);
    for (const unsigned toolBar : {7005, 6031, 14000, 6042, 6025, 6026, 6033, 6035, 6039, 6029}) {
        const auto buttons = platform::LoadToolBarButtons(toolBar).commands;
        commands.insert(buttons.begin(), buttons.end());
    }
    for (const unsigned none : {0U, command::Exit, command::ExitWithoutQuestion})
        commands.erase(none);
    return {commands.begin(), commands.end()};
}

class RandomUser {
public:
    // Whatever he does next, he looks first. Now and then an information system gives an order meanwhile.
    RandomUser(test::PracticeArchive& archive, unsigned seed, std::function<void()> look,
               std::function<void(const char*)> order)
        : archive(archive), random(seed), look(std::move(look)), order(std::move(order)) {}

    std::set<std::string> dialogs; // that he has seen

    // Returns when no dialog is open any more.
    void Work(std::chrono::milliseconds time) {
        isLeaving = false;
        Plan();
        test::ProcessEventsUntil([end = Clock::now() + time] { return Clock::now() > end; }, time + 1s);
        isLeaving = true;
        test::ProcessEventsUntil([this] { return isGone; }, 2min);
    }

private:
    // Dialogs run a loop of their own, in which the next step has to come.
    void Plan() {
        isGone = false;
        QTimer::singleShot(10, qApp, [this] { Act(); });
    }

    void Act() {
        QWidget* const popup = QApplication::activePopupWidget();
        QWidget* const dialog = QApplication::activeModalWidget();
        if (isLeaving && !popup && !dialog) {
            isGone = true;
            return;
        }
        Plan();
        if (const QCursor* const cursor = QApplication::overrideCursor(); cursor && cursor->shape() == Qt::WaitCursor)
            return; // what he does meanwhile waits
        look();
        if (popup)
            Chance(isLeaving ? 100 : 20) ? Press(*popup, Qt::Key_Escape) : Touch(*popup);
        else if (dialog)
            Answer(*dialog);
        else
            UseWindow();
    }

    void Answer(QWidget& dialog) {
        dialogs.insert(dialog.windowTitle().toStdString());
        if (auto* const files = qobject_cast<QFileDialog*>(&dialog))
            return files->reject(); // its buttons delete and rename
        if (auto* const box = qobject_cast<QMessageBox*>(&dialog);
            box && box->text().toStdString() == platform::LoadString(text::ExitQuestion))
            return box->reject(); // he has not finished
        const auto buttons = dialog.findChildren<QAbstractButton*>();
        if (isLeaving && Chance(50))
            Press(dialog, Qt::Key_Escape);
        else if (!buttons.empty() && Chance(isLeaving ? 100 : 15))
            buttons[Choose(buttons.size())]->click();
        else if (Chance(5))
            Press(dialog, Qt::Key_Escape);
        else if (auto* const field = QApplication::focusWidget(); field && Chance(40))
            Type(*field);
        else
            Touch(dialog);
    }

    void UseWindow() {
        if (Chance(1))
            DisturbArchive();
        constexpr const char* orders[] = {"-pSAMPLE01 -r", "-pSAMPLE03 -v", "-pSAMPLE04 -r -m", "-pSAMPLE05 -w", "-i"};
        if (Chance(3))
            return order(orders[Choose(std::size(orders))]);
        std::vector<platform::FrameWindow*> windows;
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (auto* const window = dynamic_cast<platform::FrameWindow*>(widget); window && window->isVisible())
                windows.push_back(window);
        if (windows.empty())
            return;
        platform::FrameWindow& window = *windows[Choose(windows.size())];
        if (Chance(10))
            window.GetActions().Execute(Chance(50) ? command::NextPatient : command::ViewImages);
        else if (Chance(20))
            Execute(window, commands[Choose(commands.size())]);
        else if (auto* const focus = window.focusWidget(); focus && Chance(20))
            Type(*focus);
        else
            Touch(window);
    }

    static void Execute(platform::FrameWindow& window, unsigned id) {
        if (platform::GetCommandState(window, id).enabled)
            window.GetActions().Execute(id);
    }

    void DisturbArchive() {
        constexpr const char* orders[] = {"fault any delay 700 times 3", "fault any silence times 1",
                                          "fault find status 0xA700 times 2", "fault image drop 1 times 2",
                                          "fault association busy times 2"};
        archive.Order(Chance(50) ? "clear" : orders[Choose(std::size(orders))]);
    }

    void Touch(QWidget& window) {
        const QPoint point(static_cast<int>(Choose(window.width())), static_cast<int>(Choose(window.height())));
        QWidget* const child = window.childAt(point);
        QWidget& widget = child ? *child : window;
        const QPoint place = widget.mapFrom(&window, point);
        constexpr Qt::KeyboardModifier keys[] = {Qt::NoModifier, Qt::NoModifier, Qt::ControlModifier,
                                                 Qt::ShiftModifier};
        const Qt::KeyboardModifiers key = keys[Choose(std::size(keys))];
        const Qt::MouseButton button = Chance(15) ? Qt::RightButton : Chance(10) ? Qt::MiddleButton : Qt::LeftButton;
        if (Chance(50))
            QTest::mouseClick(&widget, button, key, place);
        else if (Chance(15))
            QTest::mouseDClick(&widget, button, key, place);
        else if (Chance(50))
            Drag(widget, button, key, place);
        else
            Turn(widget, key, place);
    }

    void Drag(QWidget& target, Qt::MouseButton button, Qt::KeyboardModifiers key, const QPoint& from) {
        const QPointer<QWidget> widget(&target); // it may go with the first event
        const QPoint to = from + QPoint(static_cast<int>(Choose(400)) - 200, static_cast<int>(Choose(400)) - 200);
        QTest::mousePress(widget, button, key, from);
        for (const QPoint& place : {(from + to) / 2, to})
            if (widget)
                QTest::mouseMove(widget, place);
        if (widget)
            QTest::mouseRelease(widget, button, key, to);
    }

    void Turn(QWidget& widget, Qt::KeyboardModifiers key, const QPoint& place) {
        QWheelEvent event(place, widget.mapToGlobal(place), {}, {0, Chance(50) ? 120 : -120}, Qt::NoButton, key,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&widget, &event);
    }

    static void Press(QWidget& window, Qt::Key key) {
        QWidget* const focus = window.focusWidget();
        QTest::keyClick(focus ? focus : &window, key);
    }

    void Type(QWidget& target) {
        constexpr const char* texts[] = {
            "1",      "12.5",     "1,5",          "-3",   "0",        "99999999999",
            "Able",   "a^b",      "192.168.1.50", "3001", "20240311", "11.03.2024",
            "<b>x<i", "%s%n\\;'", "../x",         "*",    " ",        "\xC3\x9C\xC3\xA4\xE5\xB1\xB1"};
        constexpr Qt::Key keys[] = {Qt::Key_Up,        Qt::Key_Down, Qt::Key_Left,   Qt::Key_Right, Qt::Key_PageDown,
                                    Qt::Key_Tab,       Qt::Key_Home, Qt::Key_Return, Qt::Key_Space, Qt::Key_Delete,
                                    Qt::Key_Backspace, Qt::Key_F4,   Qt::Key_F11,    Qt::Key_End,   Qt::Key_Escape};
        if (Chance(50))
            QTest::keyClick(&target, keys[Choose(std::size(keys))]);
        else
            TypeText(target, QString::fromUtf8(texts[Choose(std::size(texts))]));
    }

    // QTest knows the letters of few keyboards.
    static void TypeText(QWidget& target, const QString& text) {
        const QPointer<QWidget> widget(&target);
        for (const QChar letter : text)
            for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
                if (QKeyEvent event(type, letter.toUpper().unicode(), Qt::NoModifier, letter); widget)
                    QApplication::sendEvent(widget, &event);
    }

    bool Chance(unsigned percent) { return random() % 100 < percent; }
    std::size_t Choose(std::size_t count) { return count > 0 ? random() % count : 0; }

    test::PracticeArchive& archive;
    std::mt19937 random;
    const std::function<void()> look;
    const std::function<void(const char*)> order;
    const std::vector<unsigned> commands = GetAllCommands();
    bool isLeaving = false, isGone = true;
};

// What must never be seen; empty when all is well.
std::string FindMixUp(DMLumedraDoc& document) {
    if (!document.GetQueries().IsIdle())
        return {};
    const auto patients = document.GetWorkList().GetSelectedChildren();
    if (patients.size() > 1)
        return "Several patients are selected.";
    for (const DMFrameView* const view : FindVisibleViews())
        if (patients.empty() || view->GetCurrentImage()->GetAncestor(level::Patient) != patients.front())
            return "Images of a patient who is not selected are shown.";
    const std::string name = patients.empty() ? "" : GetPatientNames(*patients.front(), NamedBy::SelectedStudies);
    return document.GetTitle() == name ? "" : "The windows name " + document.GetTitle() + " instead of " + name;
}

// Closes all images, and whatever else belongs to one study.
Holdings TidyUp(DMLumedraApp& app) {
    app.OnCmdMsg(command::CloseImages);
    test::ProcessEventsUntil([&] { return app.GetDocument().GetOperations().GetRunning().empty(); }, 1min);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return GetHoldings();
}

// The user makes lists and folders, whose widgets stay. Pictures of texts and icons are kept up to a limit, which he
// comes nearer to all the time.
bool HasLeaked(const Holdings& early, const Holdings& late) {
    constexpr double pictures = 64 + 10; // MB: of texts over images, and those that Qt keeps
    return late.threads > early.threads || late.files > early.files || late.megabytes > early.megabytes + pictures;
}

} // namespace

bool WorkAtRandom(platform::Application& application, std::chrono::seconds time, unsigned seed) {
    test::PracticeArchive archive(
        {.objects = {SaveStudies()}, .orders = {"peer XQZAE 127.0.0.1:3000", "account practice practice Expert=Y"}});
    std::cout << "Seed " << seed << std::endl;
    std::optional<User> beginner(std::in_place);
    std::map<std::string, int> complaints;
    DMLumedraDoc* document = nullptr;
    std::string seen;
    int looks = 0;
    const auto look = [&] {
        const std::string before = std::exchange(seen, FindMixUp(*document));
        looks = seen == before && !seen.empty() ? looks + 1 : 0;
        if (looks == 20) // else the answer of the archive was just on its way
            ++complaints["WRONG: " + seen];
    };
    RandomUser user(archive, seed, look, [&](const char* order) { PacsConnectCommand(order, *document); });
    Holdings early, late;
    const int exitCode = RunProgram(application, {archive.AeTitle(), archive.Port()}, [&](DMLumedraApp& app) {
        platform::ExceptionReporter reporter = platform::SetExceptionReporter({});
        platform::SetExceptionReporter([&, reporter](const std::exception& exception) {
            ++complaints[exception.what()];
            return reporter(exception);
        });
        document = &app.GetDocument();
        AskForWorkList(*document);
        beginner.reset();
        user.Work(time / 3);
        early = TidyUp(app);
        user.Work(time * 2 / 3);
        late = TidyUp(app);
        archive.Order("clear");
        beginner.emplace();
        platform::SetExceptionReporter(reporter);
        std::raise(SIGTERM); // nobody is there who would give up what the archive does not take
    });
    std::cout << "Dialogs:";
    for (const auto& title : user.dialogs)
        std::cout << " " << title << ",";
    std::cout << "\n";
    for (const auto& [text, count] : complaints)
        std::cout << count << " times: " << text << "\n";
    std::cout << "      MB  threads  files  widgets\n"
              << std::fixed << std::setprecision(0) << early << "\n"
              << late << std::endl;
    const bool isMixedUp = std::ranges::any_of(complaints, [](const auto& c) { return c.first.starts_with("WRONG"); });
    return exitCode == 0 && !isMixedUp && !HasLeaked(early, late);
}
