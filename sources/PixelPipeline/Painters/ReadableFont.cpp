#include "PixelPipeline/Painters/ReadableFont.h"

#include "Platform/Drawing/Fonts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

QFont MakeReadableFont(LOGFONT description, const RECT& picture, double screenScale) {
    constexpr float designSize = 400;
    constexpr int smallest = 10;
    const auto size = static_cast<float>(std::min(std::abs(picture.Width()), std::abs(picture.Height())));
    description.lfHeight = static_cast<int>(static_cast<float>(description.lfHeight) * size / designSize + 0.5F);
    QFont font = platform::ToQFont(description);
    const int smallestHere = static_cast<int>(std::lround(smallest * screenScale));
    if (description.lfHeight == 0 || font.pixelSize() < smallestHere)
        font.setPixelSize(smallestHere);
    return font;
}
