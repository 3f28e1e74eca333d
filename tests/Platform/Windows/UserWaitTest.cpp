#include "Platform/Windows/UserWait.h"

#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Support/Desktop.h"
#include "Support/Waiting.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTest>
#include <QTimer>

#include <atomic>
#include <gmock/gmock.h>
#include <stdexcept>

using namespace platform;
using testing::ElementsAre;

namespace {

// Does something as soon as the dialog is there.
class AtDialog {
public:
    explicit AtDialog(std::function<void(QDialog&)> action) {
        QObject::connect(&timer, &QTimer::timeout, [action = std::move(action)] {
            if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
                action(*dialog);
        });
        timer.start(1);
    }

private:
    QTimer timer;
};

void WaitForStop(const std::stop_token& stop) {
    WaitUntil([&] { return stop.stop_requested(); });
    throw std::runtime_error("cancelled");
}

} // namespace

TEST(UserWait, TheWindowsGoOnButAnswersToOthersWait) {
    std::vector<std::string> order;
    PostToUserInterfaceThread([&] { order.push_back("posted work"); });
    QTimer::singleShot(20, [&] { order.push_back("timer"); });
    EXPECT_TRUE(LetUserWait({.isOver = [&] { return !order.empty(); }, .getText = [] { return ""; }}));
    order.push_back("end");
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return order.size() == 3; }));
    EXPECT_THAT(order, ElementsAre("timer", "end", "posted work"));
}

TEST(UserWait, WorkInTheBackgroundMayNeedTheUserInterface) {
    RunInBackground("", [](const std::stop_token&) {
        EXPECT_FALSE(IsUserInterfaceThread());
        EXPECT_TRUE(RunOnUserInterfaceThread([] { EXPECT_TRUE(IsUserInterfaceThread()); }));
    });
    EXPECT_THROW(RunInBackground("", [](const std::stop_token&) { throw std::runtime_error("on purpose"); }),
                 std::runtime_error);
}

TEST(UserWait, TheUserSeesWhatForAndMayGiveItUp) {
    std::string text;
    const AtDialog user([&](QDialog& dialog) {
        text = dialog.findChild<QLabel*>()->text().toStdString();
        test::SavePicture(dialog, "wait");
        QTest::keyClick(&dialog, Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible()) << "the key was meant for the dialog before";
        dialog.findChild<QPushButton*>()->click();
    });
    EXPECT_THROW(RunInBackground("Storing the report...", WaitForStop), std::runtime_error);
    EXPECT_EQ(text, "Storing the report...");
}

TEST(UserWait, WhatTheUserIsToldAfterwardsBelongsToTheWindowThatHeWaitedFor) {
    FrameWindow window;
    window.show();
    window.activateWindow();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return window.isActiveWindow(); }));
    bool isSeen = false;
    const AtDialog user([&](QDialog& dialog) { isSeen = dialog.isActiveWindow(); });
    EXPECT_TRUE(LetUserWait({.isOver = [&] { return isSeen; }, .getText = [] { return ""; }}));
    EXPECT_EQ(GetWindowInUse(), &window);
}

TEST(UserWait, WindowsTellThatWorkWhichWasGivenUpCannotEndAtOnce) {
    std::atomic<bool> isTold = false;
    const AtDialog user([&](QDialog& dialog) {
        if (dialog.findChild<QPushButton*>())
            dialog.reject();
        else
            isTold = dialog.findChild<QLabel*>()->text() == "Stopping...";
    });
    RunInBackground("Page 1 of 1", [&](const std::stop_token& stop) {
        WaitUntil([&] { return stop.stop_requested(); });
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        WaitUntil([&] { return isTold || std::chrono::steady_clock::now() > end; });
    });
    EXPECT_TRUE(isTold);
}

TEST(UserWait, QuestionsOfTheWorkCanBeAnsweredOneAfterTheOther) {
    FrameWindow frame;
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&frame));
    SetMainFrame(&frame);
    std::vector<std::string> answered;
    int asked = 0;
    const auto ask = [&](const std::string& question, std::chrono::milliseconds thinking) {
        QDialog dialog(&frame);
        auto* const yes = new QPushButton("Yes", &dialog);
        QObject::connect(yes, &QPushButton::clicked, &dialog, &QDialog::accept);
        QTimer::singleShot(thinking, yes, [=] { QTest::mouseClick(yes, Qt::LeftButton); });
        QTimer::singleShot(5000, &dialog, &QDialog::reject);
        if (dialog.exec() == QDialog::Accepted)
            answered.push_back(question);
        ++asked;
    };
    QTimer::singleShot(0, [&] {
        ask("folder", std::chrono::milliseconds(1200));
        QMetaObject::invokeMethod(
            qApp, [&] { ask("another one", std::chrono::milliseconds(50)); }, Qt::QueuedConnection);
    });
    LetUserWait({.isOver = [&] { return asked == 2; }, .getText = [] { return ""; }});
    SetMainFrame(nullptr);
    EXPECT_THAT(answered, ElementsAre("folder", "another one"));
}

TEST(UserWait, ADialogThatShowsTheWaitItselfIsNotCovered) {
    bool isGivenUp = false;
    const WaitInDialog wait([&] { return isGivenUp; });
    const auto start = std::chrono::steady_clock::now();
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        EXPECT_FALSE(QApplication::activeModalWidget());
        isGivenUp = std::chrono::steady_clock::now() > start + std::chrono::milliseconds(1100);
    });
    user.start(10);
    EXPECT_THROW(RunInBackground("Storing the report...", WaitForStop), std::runtime_error);
}
