#include "LumedraDataModel/Monitors/UserInterfaceFonts.h"

#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/Fonts.h"

#include <QWidget>

#include <gtest/gtest.h>

TEST(UserInterfaceFonts, GrowWithTheMonitorWhereMonitorsDiffer) {
    const struct {
        std::initializer_list<SIZE> monitors;
        int x; // of the window
        float factor;
    } cases[] = {
        {{{1600, 1200}}, 0, 1},
        {{{1600, 1200}, {1600, 1200}}, 1700, 1},
        {{{1600, 1200}, {1024, 768}}, 0, 1.3856F},
        {{{1600, 1200}, {1024, 768}}, 1700, 1},
        {{{1600, 1200}, {1600, 1200}, {12000, 10000}}, 3300, 10},
    };
    for (const auto& [sizes, x, factor] : cases) {
        const ReplacedMonitors monitors(sizes);
        QWidget window;
        window.setGeometry(x, 0, 100, 100);
        EXPECT_NEAR(GetMonitorScaleFactor(window), factor, 0.001) << sizes.size() << " monitors, x = " << x;
    }
    const ReplacedMonitors none({});
    EXPECT_THROW(GetMonitorScaleFactor(QWidget()), DMException);
}

TEST(UserInterfaceFonts, BoldTitlesAreLargerByAQuarter) {
    const ReplacedMonitors monitors({{1600, 900}, {1024, 768}}); // factor 1.2
    QWidget window;
    window.setGeometry(0, 0, 100, 100);
    LOGFONT expected = platform::GetSystemFont(platform::SystemFont::IconTitle);
    expected.lfHeight =
        static_cast<LONG>(static_cast<double>(expected.lfHeight) * 1.5 + (expected.lfHeight > 0 ? 1e-3 : -1e-3));
    expected.lfWeight = 700;
    EXPECT_EQ(CreateUIFont(window, UIFont::BoldIconTitle), platform::ToQFont(expected));
    EXPECT_FALSE(CreateUIFont(window, UIFont::IconTitle).bold());
    EXPECT_EQ(CreateMenuFont(window), CreateUIFont(window, UIFont::Menu));
}
