#include "LumedraGUI/Resources/KeyText.h"

#include "Platform/StringTable.h"

#include <array>

namespace {

struct NamedKey {
    WORD key;
    unsigned name;
};

constexpr std::array namedKeys{
    NamedKey{8, 14006},   NamedKey{9, 14050},   NamedKey{13, 14015},  NamedKey{19, 14034},  NamedKey{27, 14016},
    NamedKey{33, 14032},  NamedKey{34, 14031},  NamedKey{35, 14014},  NamedKey{36, 14020},  NamedKey{37, 14022},
    NamedKey{38, 14054},  NamedKey{39, 14041},  NamedKey{40, 14012},  NamedKey{45, 14021},  NamedKey{46, 14010},
    NamedKey{106, 14030}, NamedKey{107, 14028}, NamedKey{109, 14027}, NamedKey{111, 14029},
};

// The text of the table ends in the format of a number.
std::string NumberedName(unsigned stringId, int number) {
    const std::string format = platform::LoadString(stringId);
    return format.substr(0, format.find('%')) + std::to_string(number);
}

} // namespace

std::string GetKeyName(WORD key) {
    for (const auto& [namedKey, name] : namedKeys)
        if (namedKey == key)
            return platform::LoadString(name);
    if (key >= 96 && key <= 105)
        return NumberedName(14025, key - 96); // of the keypad
    if (key >= 112 && key <= 123)
        return NumberedName(14018, key - 111);
    const bool isLetterOrDigit = (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
    return isLetterOrDigit ? std::string(1, static_cast<char>(key)) : "";
}

std::string GetModifierText(BYTE flags) {
    std::string text;
    if (!(flags & platform::FVIRTKEY))
        return text;
    if (flags & platform::FCONTROL)
        text += platform::LoadString(14008);
    if (flags & platform::FALT)
        text += platform::LoadString(14004);
    if (flags & platform::FSHIFT)
        text += platform::LoadString(14046);
    return text;
}

std::string GetKeyText(const platform::Accelerator& accelerator) {
    return GetModifierText(accelerator.flags) + GetKeyName(accelerator.key);
}
