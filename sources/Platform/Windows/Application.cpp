#include "Platform/Windows/Application.h"

#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Commands/KeyTranslator.h"
#include "Platform/Dialogs/Dialog.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/Theme.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QWidget>

#include <clocale>

namespace platform {

namespace {

bool PreTranslate(QWidget* widget, QKeyEvent& event) {
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        auto* const translator = dynamic_cast<KeyTranslator*>(widget);
        if (translator && translator->PreTranslateKey(event))
            return true;
    }
    return false;
}

// Labels and tool tips show what studies and archives say. Left to themselves they take some of it for markup, which
// can open files. So text is text, unless a label is made for markup. This comes before a widget is measured or shown.
void ShowTextAsItIs(QObject* widget) {
    auto* const label = qobject_cast<QLabel*>(widget);
    if (label && label->textFormat() == Qt::AutoText)
        label->setTextFormat(Qt::PlainText);
}

enum class Consequence { None, Later, Soon };

// What an event may mean for the commands that the user can give.
Consequence GetConsequence(QEvent::Type type) {
    switch (type) {
    case QEvent::MouseMove:
    case QEvent::HoverMove:
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::CursorChange:
    case QEvent::UpdateRequest:
    case QEvent::Paint:
        return Consequence::None;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        return Consequence::Soon;
    default:
        return Consequence::Later;
    }
}

std::chrono::milliseconds inputTime;

} // namespace

Application::Application(int& argc, char** argv) : QApplication(argc, argv) {
    std::setlocale(LC_NUMERIC, "C"); // Qt has taken over the desktop's
    ApplyTheme(*this);
    setWindowIcon(Picture(5076).GetIcon());
    idleTimer.setSingleShot(true);
    connect(&idleTimer, &QTimer::timeout, this, &Application::OnIdle);
    PostToUserInterfaceThread([] {}); // makes the queue before there are other threads
}

int Application::Run() {
    const int exitCode = exec();
    if (const auto failure = TakeFatalException())
        std::rethrow_exception(failure);
    return exitCode;
}

void Application::SetTerminationHandler(std::function<void()> handler) {
    terminationHandler = std::move(handler);
    terminationSignals.reset();
    if (terminationHandler)
        terminationSignals = std::make_unique<TerminationSignals>(terminationHandler);
}

std::chrono::milliseconds Application::GetInputTime() {
    return inputTime;
}

bool Application::event(QEvent* event) {
    // Otherwise Qt would close the windows, which ask the user.
    if (event->type() != QEvent::Quit || !terminationHandler)
        return QApplication::event(event);
    terminationHandler();
    return true;
}

bool Application::notify(QObject* receiver, QEvent* event) {
    if (!IsUserInterfaceThread())
        return QApplication::notify(receiver, event);
    if (event->isInputEvent() && static_cast<QInputEvent*>(event)->timestamp() != 0) // which the program's own lack
        inputTime = std::chrono::milliseconds(static_cast<QInputEvent*>(event)->timestamp());
    const Consequence consequence = receiver == &idleTimer ? Consequence::None : GetConsequence(event->type());
    if (consequence == Consequence::Soon && idleTimer.isActive())
        UpdateNow(); // the key or button may be that of a command which has just become possible
    bool handled = false;
    RunGuarded([&] { handled = Deliver(receiver, event); });
    if (consequence == Consequence::Soon)
        idleTimer.start(0);
    else if (consequence == Consequence::Later && !idleTimer.isActive())
        idleTimer.start(250);
    return handled;
}

void Application::UpdateNow() {
    idleTimer.stop();
    RunGuarded([this] { OnIdle(); });
}

// Lists and numbers do not change with the wheel: whoever scrolls passes over them, and the first one of a dialog has
// the focus without having been chosen.
void Application::KeepFromWheel(QObject* widget) {
    if (!qobject_cast<QComboBox*>(widget) && !qobject_cast<QAbstractSpinBox*>(widget))
        return;
    static_cast<QWidget*>(widget)->setFocusPolicy(Qt::StrongFocus); // which the wheel does not give
    widget->installEventFilter(this);
}

bool Application::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::Wheel)
        return false;
    event->ignore(); // it scrolls what is around
    return true;
}

bool Application::Deliver(QObject* receiver, QEvent* event) {
    if (!receiver->isWidgetType())
        return QApplication::notify(receiver, event);
    if (event->type() == QEvent::Polish) {
        ShowTextAsItIs(receiver);
        KeepFromWheel(receiver);
    }
    // This comes before each press, also of keys that are a command's.
    if (event->type() == QEvent::ShortcutOverride) {
        isKeyTaken = keyListener && keyListener(static_cast<QKeyEvent&>(*event));
        if (isKeyTaken) {
            event->accept();
            return true;
        }
    }
    if (event->type() == QEvent::KeyPress && std::exchange(isKeyTaken, false))
        return true;
    if (IsRepeatedClick(*receiver, *event)) {
        event->accept(); // or it would still be a command's
        return true;
    }
    const bool isTranslated = event->type() == QEvent::KeyPress &&
                              PreTranslate(static_cast<QWidget*>(receiver), static_cast<QKeyEvent&>(*event));
    return isTranslated || QApplication::notify(receiver, event);
}

bool Application::IsRepeatedClick(const QObject& receiver, const QEvent& event) {
    if (event.type() != QEvent::ShortcutOverride && event.type() != QEvent::KeyPress &&
        event.type() != QEvent::KeyRelease)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    const std::pair pressed(key.key(), key.timestamp());
    if (event.type() == QEvent::KeyRelease) {
        releasedKey = pressed;
        return false;
    }
    // The toolkit often misses that a key repeats itself: then it is released and pressed at one and the same time.
    if (!key.isAutoRepeat() && (key.timestamp() == 0 || pressed != releasedKey))
        return false;
    const auto* const text = qobject_cast<const QPlainTextEdit*>(&receiver);
    const auto* const button = qobject_cast<const QAbstractButton*>(&receiver);
    if ((text && !text->isReadOnly()) || (button && button->autoRepeat()))
        return false; // for these a key may be held
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || (key.key() == Qt::Key_Space && button);
}

void Application::OnIdle() {
    if (QWidget* modal = activeModalWidget()) {
        if (auto* dialog = qobject_cast<Dialog*>(modal))
            dialog->OnIdle();
        return;
    }
    for (QWidget* window : topLevelWidgets()) {
        auto* const frame = qobject_cast<FrameWindow*>(window);
        if (frame && frame->isVisible())
            frame->GetActions().Update();
    }
}

} // namespace platform
