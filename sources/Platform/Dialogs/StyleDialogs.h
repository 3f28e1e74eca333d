#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"

#include <optional>

namespace platform {

// Have the user choose another colour or font than the present one; nothing when the user cancels.
std::optional<COLORREF> AskColour(COLORREF present);
std::optional<LOGFONT> AskFont(const LOGFONT& present);

// Takes the user's place, for tests.
class StylePresenter {
public:
    virtual ~StylePresenter() = default;
    virtual std::optional<COLORREF> AskColour(COLORREF present) = 0;
    virtual std::optional<LOGFONT> AskFont(const LOGFONT& present) = 0;
};

// Null brings the ordinary dialogs back. Returns the presenter that was in place.
StylePresenter* SetStylePresenter(StylePresenter* presenter);

} // namespace platform
