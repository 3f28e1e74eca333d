#include "Platform/Windows/UserWait.h"

#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/WaitCursor.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>

#include <chrono>
#include <future>

using namespace std::chrono_literals;

namespace platform {

namespace {

constexpr auto moment = 1s; // without a dialog, which would only flash up, and take the keys of who types on
constexpr auto pollTime = 10ms;

bool isDisplayLost = false;
std::function<bool()> isGivenUpInDialog; // by the user, in a dialog that shows the wait; empty when there is none

class WaitDialog : public QDialog {
public:
    explicit WaitDialog(const UserWait& wait) : QDialog(GetWindowInUse()), wait(wait) {
        setWindowTitle(QApplication::applicationDisplayName());
        setWindowModality(Qt::ApplicationModal);
        auto* const motion = new QProgressBar;
        motion->setRange(0, 0); // moves to and fro
        motion->setTextVisible(false);
        motion->setMinimumWidth(40 * fontMetrics().averageCharWidth());
        auto* const column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->addWidget(&text);
        column->addWidget(motion);
        if (!wait.button.empty()) {
            auto* const button = new QPushButton(QString::fromStdString(wait.button));
            button->setAutoDefault(false); // the Return key may still be meant for what was there before
            connect(button, &QPushButton::clicked, this, &QDialog::reject);
            column->addWidget(button, 0, Qt::AlignCenter);
        }
        ShowText();
    }

    void ShowText() { text.setText(QString::fromStdString(wait.getText())); }

private:
    const UserWait& wait;
    QLabel text;
};

// Runs the loop until the wait has ended, or something else ends the loop.
void Run(QEventLoop& loop, QEventLoop::ProcessEventsFlags flags, const UserWait& wait,
         const std::function<void()>& update) {
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, &loop, [&] {
        update();
        if (wait.isOver())
            loop.quit();
    });
    timer.start(pollTime);
    loop.exec(flags);
}

// What the user does meanwhile waits, too: the program is just busy.
void WaitAMoment(const UserWait& wait) {
    const WaitCursor cursor;
    QEventLoop loop;
    QTimer::singleShot(moment, &loop, &QEventLoop::quit);
    Run(loop, QEventLoop::ExcludeUserInputEvents, wait, [] {});
}

void WaitWithDialog(const UserWait& wait) {
    const WaitCursorPause pause;
    WaitDialog dialog(wait);
    QEventLoop loop;
    QObject::connect(&dialog, &QDialog::finished, &loop, &QEventLoop::quit);
    dialog.show();
    Run(loop, QEventLoop::AllEvents, wait, [&] { dialog.ShowText(); });
    if (dialog.isActiveWindow() && dialog.parentWidget()) {
        dialog.hide();
        BringToFront(*dialog.parentWidget()); // else it is in use only after a while, and a message lies elsewhere
    }
}

// Some work cannot end at once, such as a page that a slow printer takes: the windows go on painting, and say why they
// take no orders.
void WaitForStop(const std::function<bool()>& isOver) {
    const PostedWorkPause pause;
    const UserWait stop{.isOver = isOver, .getText = [] { return "Stopping..."; }, .button = ""};
    WaitAMoment(stop);
    if (!isOver()) {
        const WaitCursor cursor;
        WaitDialog dialog(stop);
        dialog.show();
        QEventLoop loop;
        Run(loop, QEventLoop::ExcludeUserInputEvents, stop, [] {});
    }
    WaitUntil(isOver); // when the program ends, no loop runs any more
}

void WaitInOpenDialog(const UserWait& wait) {
    QEventLoop loop;
    Run(loop, QEventLoop::AllEvents, wait, [&] {
        if (isGivenUpInDialog())
            loop.quit();
    });
}

} // namespace

WaitInDialog::WaitInDialog(std::function<bool()> isGivenUp) {
    isGivenUpInDialog = std::move(isGivenUp);
}

WaitInDialog::~WaitInDialog() {
    isGivenUpInDialog = nullptr;
}

void WaitWithoutDisplay() {
    isDisplayLost = true;
}

bool IsAnyHandlerWaiting() {
    return QThread::currentThread()->loopLevel() > 1;
}

bool LetUserWait(const UserWait& wait) {
    if (isDisplayLost)
        WaitUntil(wait.isOver);
    if (wait.isOver())
        return true;
    const PostedWorkPause pause;
    if (isGivenUpInDialog) {
        WaitInOpenDialog(wait);
        return wait.isOver();
    }
    WaitAMoment(wait);
    if (!wait.isOver())
        WaitWithDialog(wait);
    return wait.isOver();
}

void RunInBackground(const std::function<std::string()>& getText,
                     const std::function<void(const std::stop_token&)>& work) {
    if (!IsUserInterfaceThread())
        return work({});
    std::stop_source stop;
    auto end = std::async(std::launch::async, std::cref(work), stop.get_token());
    const auto isOver = [&] { return end.wait_for(0s) == std::future_status::ready; };
    const UserWait wait{.isOver = isOver, .getText = getText};
    if (!LetUserWait(wait)) {
        stop.request_stop();
        WaitForStop(isOver);
    }
    end.get();
}

} // namespace platform
