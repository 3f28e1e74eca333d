#include "LumedraDataModel/Monitors/UserInterfaceFonts.h"

#include "LumedraInfrastructure/DMException.h"
#include "Platform/Fonts.h"
#include "Platform/Monitors.h"

#include <cmath>

namespace {

struct FontSource {
    platform::SystemFont font;
    LONG weight = 0; // 0: as the desktop has it
    float scale = 1;
};

FontSource GetSource(UIFont use) {
    switch (use) {
    case UIFont::IconTitle:
        return {platform::SystemFont::IconTitle, 400};
    case UIFont::Menu:
        return {platform::SystemFont::Menu};
    case UIFont::Caption:
        return {platform::SystemFont::Caption};
    case UIFont::BoldIconTitle:
        return {platform::SystemFont::IconTitle, 700, 1.25F};
    case UIFont::Message:
        return {platform::SystemFont::Message};
    }
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Unknown font type\n");
}

} // namespace

// Sizes are those in which windows are placed: a monitor that the desktop magnifies counts as a smaller one.
float GetMonitorScaleFactor(const QWidget& window) {
    const auto monitors = platform::GetMonitors();
    const auto shown = platform::MonitorFromWindow(&window, platform::MonitorDefault::Nearest);
    if (!shown)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "The system has no monitors.");
    const auto isLikeTheFirst = [&](const platform::Monitor& monitor) {
        return monitor.rect.Width() == monitors[0].rect.Width() && monitor.rect.Height() == monitors[0].rect.Height();
    };
    if (std::ranges::all_of(monitors, isLikeTheFirst))
        return 1;
    const float megapixels = static_cast<float>(shown->rect.Width()) * static_cast<float>(shown->rect.Height()) / 1e6F;
    return std::clamp(std::sqrt(megapixels), 1.0F, 10.0F);
}

QFont CreateUIFont(const QWidget& window, UIFont use) {
    const FontSource source = GetSource(use);
    LOGFONT font = platform::GetSystemFont(source.font);
    if (source.weight != 0) {
        font.lfWeight = source.weight;
        font.lfItalic = 0;
    }
    font.lfHeight = static_cast<LONG>(static_cast<float>(font.lfHeight) * GetMonitorScaleFactor(window) * source.scale);
    font.lfWidth = 0;
    return platform::ToQFont(font);
}
