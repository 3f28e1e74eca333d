#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"

#include <QFont>

#include <string>
#include <vector>

namespace platform {

// Sizes are in pixels. Faces that the system does not have are replaced by similar ones.
QFont ToQFont(const LOGFONT& description);
LOGFONT ToLogFont(const QFont& font);

std::string GetFaceName(const LOGFONT& description);
void SetFaceName(LOGFONT& description, const std::string& name); // cut to what fits

// Of one line.
SIZE MeasureText(const QFont& font, const std::string& text);
// Of as many lines as the words need at this width.
SIZE MeasureText(const QFont& font, const std::string& text, int width);

// Lines of at most this width. They end between words; only a word that is wider itself is broken, too.
std::vector<std::string> BreakIntoLines(const QFont& font, const std::string& text, int width);

} // namespace platform
