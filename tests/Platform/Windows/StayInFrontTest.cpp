#include "Platform/Windows/StayInFront.h"

#include "Support/Waiting.h"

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
