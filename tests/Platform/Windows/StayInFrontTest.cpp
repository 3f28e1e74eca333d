#include "Platform/Windows/StayInFront.h"

#include <QWidget>
#include <QWindow>

#include <gtest/gtest.h>

TEST(StayInFront, AReportBelongsToTheLargestWindowBelowIt) {
    QWidget images, small, beside, report;
    images.setGeometry(0, 0, 400, 300);
    small.setGeometry(100, 100, 200, 150);
    beside.setGeometry(400, 0, 300, 300);
    for (QWidget* const window : {&images, &small, &beside})
        window->show();
    platform::StayInFront(report);
    report.setGeometry(150, 120, 100, 80);
    report.show();
    EXPECT_EQ(report.windowHandle()->transientParent(), images.windowHandle());
    EXPECT_EQ(report.windowHandle()->type(), Qt::Dialog) << "the desktop keeps only these in front";
    report.hide();
    report.move(500, 120);
    report.show();
    EXPECT_EQ(report.windowHandle()->transientParent(), beside.windowHandle());
}
