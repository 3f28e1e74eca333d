#include "Platform/Windows/Theme.h"

#include <QApplication>
#include <QPalette>
#include <QStyle>
#include <QToolBar>

#include <cmath>
#include <gtest/gtest.h>

namespace {

double Luminance(const QColor& colour) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

// 1 (the same) to 21 (black and white), as accessibility rules count it.
double Contrast(const QColor& one, const QColor& other) {
    const auto [dark, light] = std::minmax({Luminance(one), Luminance(other)});
    return (light + 0.05) / (dark + 0.05);
}

TEST(Theme, TextStandsOutFromADarkGround) {
    platform::ApplyTheme(*qApp);
    const auto palette = QApplication::palette();
    using Role = QPalette::ColorRole;
    const std::pair<Role, Role> pairs[] = {
        {Role::Text, Role::Base},         {Role::Text, Role::AlternateBase}, {Role::HighlightedText, Role::Highlight},
        {Role::WindowText, Role::Window}, {Role::ButtonText, Role::Button},  {Role::ToolTipText, Role::ToolTipBase},
        {Role::Link, Role::Base}};
    for (const auto& [text, ground] : pairs) {
        EXPECT_GE(Contrast(palette.color(text), palette.color(ground)), 7) << text;
        EXPECT_LT(Luminance(palette.color(ground)), 0.1) << ground;
    }
    EXPECT_FALSE(qApp->styleSheet().isEmpty());
}

TEST(Theme, TheArrowToHiddenButtonsIsSeen) {
    platform::ApplyTheme(*qApp);
    const QToolBar toolBar;
    for (const auto arrow : {QStyle::SP_ToolBarHorizontalExtensionButton, QStyle::SP_ToolBarVerticalExtensionButton}) {
        const QImage picture = toolBar.style()->standardIcon(arrow).pixmap(16, 16).toImage();
        double best = 0;
        for (int x = 0; x < picture.width(); ++x)
            if (const QColor colour = picture.pixelColor(x, picture.height() / 2); colour.alpha() > 200)
                best = std::max(best, Contrast(colour, toolBar.palette().color(QPalette::Window)));
        EXPECT_GE(best, 7);
    }
}

} // namespace
