#include "Platform/Windows/StayInFront.h"

#include "Support/Waiting.h"

#include <QDialog>
#include <QMessageBox>
#include <QTest>
#include <QWidget>
#include <QWindow>

#include <gtest/gtest.h>

TEST(StayInFront, AWindowBelongsToTheOneThatCoversItsMonitor) {
    QWidget images, report;
    images.showFullScreen();
    platform::StayInFront(report);
    report.resize(200, 100);
    report.move(images.geometry().center());
    report.show();
    const auto belongsTo = [&](const QWindow* window) {
        return test::ProcessEventsUntil([=, &report] { return report.windowHandle()->transientParent() == window; });
    };
    EXPECT_TRUE(belongsTo(images.windowHandle())) << "or it would lie behind";
    images.showNormal();
    EXPECT_TRUE(belongsTo(nullptr));
    images.showFullScreen();
    EXPECT_TRUE(belongsTo(images.windowHandle())) << "also when it was open before";
    EXPECT_TRUE(report.isVisible());
}

TEST(StayInFront, DialogsThatAreOpenAlreadyAreNotHidden) {
    for (const bool hasAnotherInFront : {false, true}) {
        SCOPED_TRACE(hasAnotherInFront);
        QWidget images, report;
        images.show();
        images.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&images)) << "else nothing is on top";
        QDialog question(&images), another(&question);
        question.setModal(true);
        question.show();
        another.setModal(true);
        if (hasAnotherInFront)
            another.show();
        platform::StayInFront(report);
        report.show();
        const auto isOnTop = [&] { return report.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint); };
        EXPECT_FALSE(isOnTop());
        EXPECT_EQ(report.windowHandle()->transientParent(), images.windowHandle())
            << "or the desktop keeps it in front";
        report.activateWindow();
        another.close();
        question.close();
        EXPECT_TRUE(test::ProcessEventsUntil(isOnTop));
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return images.isActiveWindow(); })) << "the user goes on there";
    }
}

TEST(StayInFront, AClickDoesNotPutAWindowInFrontOfADialog) {
    QWidget images, report;
    images.show();
    images.activateWindow();
    platform::StayInFront(report);
    report.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&report));
    QDialog comment(&images);
    comment.setModal(true);
    comment.show();
    EXPECT_EQ(comment.windowHandle()->transientParent(), nullptr) << "or it would belong to the images alone";
    EXPECT_EQ(report.windowHandle()->type(), Qt::Window) << "or the dialog would not belong to it";
    const auto isOnTop = [&] { return report.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint); };
    EXPECT_TRUE(test::ProcessEventsUntil(isOnTop)) << "or the images would hide it";
    report.activateWindow();
    comment.close();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return images.isActiveWindow(); })) << "the user goes on there";
}

// The desktop of the tests does not stack windows, but complains whenever one is to be raised.
TEST(StayInFront, TheWindowThatWasClickedStaysInFrontOfOthersButNotOfMessages) {
    static int raisedCount;
    const auto countRaised = [](QtMsgType, const QMessageLogContext&, const QString& text) {
        raisedCount += text.contains("raise()") ? 1 : 0;
    };
    QWidget older, newer;
    QMessageBox message;
    message.setModal(false);
    for (QWidget* const window : {static_cast<QWidget*>(&message), &older, &newer}) {
        platform::StayInFront(*window);
        window->show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(window));
    }
    const auto countInFrontOf = [&](QWidget& window) {
        window.hide();
        window.setAttribute(Qt::WA_ShowWithoutActivating);
        QCoreApplication::processEvents(); // another one becomes active
        const auto former = qInstallMessageHandler(countRaised);
        raisedCount = 0;
        window.show(); // those in front of it are raised again
        std::ignore = QTest::qWaitForWindowExposed(&window);
        QCoreApplication::processEvents();
        qInstallMessageHandler(former);
        return raisedCount;
    };
    older.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&older));
    EXPECT_EQ(countInFrontOf(newer), 2);
    EXPECT_EQ(countInFrontOf(message), 0);
}
