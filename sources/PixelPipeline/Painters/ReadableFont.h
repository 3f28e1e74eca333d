#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"

#include <QFont>

// The font of a text in or beside a picture. Its height is that for a picture of 400 pixels and grows with it, but in a
// small one letters have ten pixels of a screen of 96 dpi, or nobody could read them.
QFont MakeReadableFont(LOGFONT description, const RECT& picture, double screenScale);
