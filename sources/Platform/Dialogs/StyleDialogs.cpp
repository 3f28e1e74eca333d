#include "Platform/Dialogs/StyleDialogs.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "Platform/Windows/FrameWindow.h"

#include <QColorDialog>
#include <QFontDialog>

#include <utility>

namespace platform {

namespace {

StylePresenter* presenterInPlace = nullptr;

} // namespace

std::optional<COLORREF> AskColour(COLORREF present) {
    if (presenterInPlace)
        return presenterInPlace->AskColour(present);
    const QColor chosen = QColorDialog::getColor(ToQColor(present), GetWindowInUse());
    return chosen.isValid() ? std::optional(ToColorRef(chosen)) : std::nullopt;
}

std::optional<LOGFONT> AskFont(const LOGFONT& present) {
    if (presenterInPlace)
        return presenterInPlace->AskFont(present);
    bool isChosen = false;
    const QFont chosen = QFontDialog::getFont(&isChosen, ToQFont(present), GetWindowInUse());
    return isChosen ? std::optional(ToLogFont(chosen)) : std::nullopt;
}

StylePresenter* SetStylePresenter(StylePresenter* presenter) {
    return std::exchange(presenterInPlace, presenter);
}

} // namespace platform
