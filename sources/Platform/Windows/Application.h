#pragma once

#include "Platform/System/TerminationSignals.h"

#include <QApplication>
#include <QTimer>

#include <chrono>
#include <functional>
#include <memory>

class QKeyEvent;

namespace platform {

// The program's one connection to the desktop. An exception that leaves an event handler stops there; see HandlerGuard.
// Numbers keep the "C" form whatever the desktop's language.
class Application : public QApplication {
public:
    Application(int& argc, char** argv);

    // The message loop. It ends with the program or with an exception that the program does not survive, which then
    // leaves this function.
    int Run();

    // Told of every key pressed in a window of the program, once, before that window or a shortcut takes it. They do
    // not get it when this answers true.
    void SetKeyListener(std::function<bool(const QKeyEvent&)> listener) { keyListener = std::move(listener); }

    // When the user pressed or clicked last of what has been handled, by the desktop's clock: it may have had to wait.
    static std::chrono::milliseconds GetInputTime();

    // Called from the message loop when somebody else wants the program to end: the desktop's session ends, or the
    // system sends a signal. Null: it then ends at once.
    void SetTerminationHandler(std::function<void()> handler);

    bool notify(QObject* receiver, QEvent* event) override;

private:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* listOrNumber, QEvent* event) override;
    void KeepFromWheel(QObject* widget);
    bool Deliver(QObject* receiver, QEvent* event);
    // Enter and the space bar press a button once, however long they are held: else they would delete more and more,
    // and confirm whatever comes up next.
    bool IsRepeatedClick(const QObject& receiver, const QEvent& event);
    void UpdateNow();
    void OnIdle();

    QTimer idleTimer; // runs while the states of commands may be out of date
    std::function<bool(const QKeyEvent&)> keyListener;
    bool isKeyTaken = false;             // by the listener
    std::pair<int, quint64> releasedKey; // and when
    std::function<void()> terminationHandler;
    std::unique_ptr<TerminationSignals> terminationSignals;
};

} // namespace platform
