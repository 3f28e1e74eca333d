#include "Platform/Windows/StayInFront.h"

#include "Platform/Windows/FrameWindow.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

#include <gtest/gtest.h>

TEST(StayInFront, AReportBelongsToTheImagesBelowIt) {
    QWidget workList, images, beside, report;
    workList.setGeometry(0, 0, 410, 300);
    images.setGeometry(0, 0, 400, 300);
    beside.setGeometry(410, 0, 300, 300);
    for (QWidget* const window : {&workList, &images, &beside})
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

TEST(StayInFront, AReportLeavesTheKeysToTheWindowThatHasJustComeToTheFront) {
    QWidget workList, images, report;
    images.show();
    workList.show();
    workList.activateWindow();
    QCoreApplication::processEvents();
    ASSERT_EQ(QApplication::activeWindow(), &workList);
    platform::StayInFront(report);
    report.setAttribute(Qt::WA_ShowWithoutActivating);
    platform::BringToFront(images);
    report.show();
    QCoreApplication::processEvents();
    EXPECT_EQ(QApplication::activeWindow(), &images);
}
