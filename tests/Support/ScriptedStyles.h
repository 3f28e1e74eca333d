#pragma once

#include "Platform/Dialogs/StyleDialogs.h"

namespace test {

// Takes the user's place when a colour or font is asked for.
class ScriptedStyles : public platform::StylePresenter {
public:
    ScriptedStyles(std::optional<COLORREF> colour, std::optional<LOGFONT> font)
        : colour(colour), font(font), previous(platform::SetStylePresenter(this)) {}
    ~ScriptedStyles() override { platform::SetStylePresenter(previous); }

    std::optional<COLORREF> AskColour(COLORREF) override { return colour; }
    std::optional<LOGFONT> AskFont(const LOGFONT&) override { return font; }

private:
    const std::optional<COLORREF> colour;
    const std::optional<LOGFONT> font;
    platform::StylePresenter* const previous;
};

} // namespace test
