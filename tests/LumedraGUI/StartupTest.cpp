#include "LumedraGUI/Startup/DMAboutDlg.h"
#include "LumedraGUI/Startup/DMLumedraDisclaimerDlg.h"
#include "LumedraGUI/Startup/DMLumedraSplashScreen.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QTest>

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

int RunDisclaimer(bool tick, int button) {
    const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
        test::SavePicture(dialog, "disclaimer");
        dialog.Control<QCheckBox>(5551)->setChecked(tick);
        dialog.Control<QPushButton>(button)->click();
    }});
    return DMLumedraDisclaimerDlg().DoModal();
}

} // namespace

TEST(DMLumedraDisclaimerDlg, IsShownUntilItIsAcceptedForGood) {
    EXPECT_TRUE(DMLumedraDisclaimerDlg::IsToBeShown());
    EXPECT_EQ(RunDisclaimer(false, platform::IDOK), platform::IDOK);
    EXPECT_TRUE(DMLumedraDisclaimerDlg::IsToBeShown());
    EXPECT_EQ(RunDisclaimer(true, platform::IDOK), platform::IDOK);
    EXPECT_FALSE(DMLumedraDisclaimerDlg::IsToBeShown());
    EXPECT_EQ(RunDisclaimer(true, platform::IDCANCEL), platform::IDCANCEL);
    EXPECT_TRUE(DMLumedraDisclaimerDlg::IsToBeShown());
}

TEST(DMAboutDlg, TellsTheVersion) {
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        test::SavePicture(dialog, "about");
        EXPECT_EQ(dialog.Control<QLabel>(5964)->text(), "Velto Hamel Lumedra-X Version 2.0.1.15");
        dialog.Control<QPushButton>(platform::IDOK)->click();
    }});
    EXPECT_EQ(DMAboutDlg().DoModal(), platform::IDOK);
}

TEST(DMLumedraSplashScreen, GoesAfterItsTimeOrAtAClick) {
    const auto show = [](std::chrono::milliseconds time) {
        DMLumedraSplashScreen::Show(time);
        return QPointer<QWidget>(QApplication::topLevelWidgets().constLast());
    };
    QPointer<QWidget> splash = show(1ms);
    ASSERT_TRUE(splash);
    test::SavePicture(*splash, "splash");
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return splash.isNull(); }));

    splash = show(1h);
    ASSERT_TRUE(splash);
    QTest::mouseClick(splash, Qt::LeftButton);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return splash.isNull(); }));
}
