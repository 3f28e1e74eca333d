#include "LumedraGUI/Resources/KeyText.h"

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <array>

namespace {

struct NamedKey {
    std::uint16_t key;
    unsigned name;
};

constexpr std::array namedKeys{
    NamedKey{8, text::BackspaceKey},     NamedKey{9, text::TabKey},      NamedKey{13, text::EnterKey},
    NamedKey{19, text::PauseKey},        NamedKey{27, text::EscapeKey},  NamedKey{33, text::PageUpKey},
    NamedKey{34, text::PageDownKey},     NamedKey{35, text::EndKey},     NamedKey{36, text::HomeKey},
    NamedKey{37, text::LeftKey},         NamedKey{38, text::UpKey},      NamedKey{39, text::RightKey},
    NamedKey{40, text::DownKey},         NamedKey{45, text::InsertKey},  NamedKey{46, text::DeleteKey},
    NamedKey{106, text::KeypadMultiply}, NamedKey{107, text::KeypadAdd}, NamedKey{109, text::KeypadSubtract},
    NamedKey{111, text::KeypadDivide},
};

// The text of the table ends in the format of a number.
std::string NumberedName(unsigned stringId, int number) {
    const std::string format = platform::LoadString(stringId);
    return format.substr(0, format.find('%')) + std::to_string(number);
}

} // namespace

std::string GetKeyName(std::uint16_t key) {
    for (const auto& [namedKey, name] : namedKeys)
        if (namedKey == key)
            return platform::LoadString(name);
    if (key >= 96 && key <= 105)
        return NumberedName(text::KeypadDigit, key - 96); // of the keypad
    if (key >= 112 && key <= 123)
        return NumberedName(text::FunctionKey, key - 111);
    const bool isLetterOrDigit = (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
    return isLetterOrDigit ? std::string(1, static_cast<char>(key)) : "";
}

std::string GetModifierText(std::uint8_t flags) {
    std::string text;
    if (!(flags & platform::FVIRTKEY))
        return text;
    if (flags & platform::FCONTROL)
        text += platform::LoadString(text::ControlKey);
    if (flags & platform::FALT)
        text += platform::LoadString(text::AltKey);
    if (flags & platform::FSHIFT)
        text += platform::LoadString(text::ShiftKey);
    return text;
}

std::string GetKeyText(const platform::Accelerator& accelerator) {
    return GetModifierText(accelerator.flags) + GetKeyName(accelerator.key);
}
