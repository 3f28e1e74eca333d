#include "Platform/Commands/KeyCodes.h"

#include <QKeyEvent>

#include <algorithm>
#include <array>
#include <iterator>

namespace platform {

namespace {

struct KeyCode {
    std::uint16_t virtualKey;
    Qt::Key key;
    bool keypad = false;
};

// Letters, digits and function keys are computed. The first row of a virtual key is the one that it maps back to.
constexpr KeyCode keyCodes[] = {
    {8, Qt::Key_Backspace},
    {9, Qt::Key_Tab},
    {9, Qt::Key_Backtab},
    {13, Qt::Key_Return},
    {13, Qt::Key_Enter},
    {16, Qt::Key_Shift},
    {17, Qt::Key_Control},
    {18, Qt::Key_Alt},
    {19, Qt::Key_Pause},
    {20, Qt::Key_CapsLock},
    {27, Qt::Key_Escape},
    {32, Qt::Key_Space},
    {33, Qt::Key_PageUp},
    {34, Qt::Key_PageDown},
    {35, Qt::Key_End},
    {36, Qt::Key_Home},
    {37, Qt::Key_Left},
    {38, Qt::Key_Up},
    {39, Qt::Key_Right},
    {40, Qt::Key_Down},
    {45, Qt::Key_Insert},
    {46, Qt::Key_Delete},
    {106, Qt::Key_Asterisk, true},
    {107, Qt::Key_Plus, true},
    {108, Qt::Key_Comma, true},
    {109, Qt::Key_Minus, true},
    {110, Qt::Key_Period, true},
    {111, Qt::Key_Slash, true},
};

struct KeyRange {
    std::uint16_t virtualKey;
    Qt::Key first;
    Qt::Key last;
    bool keypad = false;
};

constexpr KeyRange keyRanges[] = {
    {'0', Qt::Key_0, Qt::Key_9},
    {'A', Qt::Key_A, Qt::Key_Z},
    {96, Qt::Key_0, Qt::Key_9, true},
    {112, Qt::Key_F1, Qt::Key_F24},
};

// The keypad's Enter and, without Num Lock, its arrows count as the ordinary keys.
bool IsKeypadOnly(int key, bool keypad) {
    return keypad &&
           ((key >= Qt::Key_0 && key <= Qt::Key_9) ||
            std::ranges::any_of(keyCodes, [key](const KeyCode& code) { return code.keypad && code.key == key; }));
}

std::optional<QKeyCombination> ToQtKey(std::uint16_t virtualKey) {
    const auto combine = [](int key, bool keypad) {
        return QKeyCombination(keypad ? Qt::KeypadModifier : Qt::NoModifier, static_cast<Qt::Key>(key));
    };
    for (const KeyRange& range : keyRanges) {
        const int offset = virtualKey - range.virtualKey;
        if (offset >= 0 && range.first + offset <= range.last)
            return combine(range.first + offset, range.keypad);
    }
    const auto* code = std::ranges::find(keyCodes, virtualKey, &KeyCode::virtualKey);
    if (code == std::end(keyCodes))
        return std::nullopt;
    return combine(code->key, code->keypad);
}

} // namespace

std::uint16_t ToVirtualKey(const QKeyEvent& event) {
    const int key = event.key();
    const bool keypad = IsKeypadOnly(key, event.modifiers() & Qt::KeypadModifier);
    for (const KeyRange& range : keyRanges) {
        if (range.keypad == keypad && key >= range.first && key <= range.last)
            return static_cast<std::uint16_t>(range.virtualKey + key - range.first);
    }
    for (const KeyCode& code : keyCodes) {
        if (code.key == key && code.keypad == keypad)
            return code.virtualKey;
    }
    return 0;
}

QList<QKeySequence> ToKeySequences(const Accelerator& accelerator) {
    // A character code fires by the key that types it, which for letters and digits has the same code.
    const auto key = ToQtKey(accelerator.key);
    if (!key || accelerator.key == 0)
        return {};
    Qt::KeyboardModifiers modifiers = key->keyboardModifiers();
    modifiers.setFlag(Qt::ShiftModifier, accelerator.flags & FSHIFT);
    modifiers.setFlag(Qt::ControlModifier, accelerator.flags & FCONTROL);
    modifiers.setFlag(Qt::AltModifier, accelerator.flags & FALT);

    QList<QKeySequence> sequences{QKeyCombination(modifiers, key->key())};
    if (key->key() == Qt::Key_Return)
        sequences.append(QKeyCombination(modifiers, Qt::Key_Enter));
    if (key->key() == Qt::Key_Tab && modifiers.testFlag(Qt::ShiftModifier))
        sequences.append(QKeyCombination(modifiers, Qt::Key_Backtab));
    return sequences;
}

bool IsListKey(const QKeyEvent& event) {
    const int key = event.key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter)
        return !(event.modifiers() & ~Qt::KeypadModifier);
    const bool isListKey = key == Qt::Key_Space || (key >= Qt::Key_Home && key <= Qt::Key_PageDown);
    return isListKey && !event.modifiers().testFlag(Qt::AltModifier);
}

} // namespace platform
