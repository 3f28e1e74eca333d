#include "Platform/Texts/CutText.h"

namespace platform {

std::string_view CutText(std::string_view text, std::size_t maximalBytes) {
    if (text.size() <= maximalBytes)
        return text;
    auto length = maximalBytes;
    while (length > 0 && (text[length] & 0xc0) == 0x80) // within a character
        --length;
    return text.substr(0, length);
}

} // namespace platform
