#pragma once

#include <QKeySequence>
#include <QList>

#include <cstdint>
#include <vector>

class QKeyEvent;

namespace platform {

// Flags of an accelerator, as settings store them.
inline constexpr std::uint8_t FVIRTKEY = 1; // key is a virtual-key code, not a character
inline constexpr std::uint8_t FNOINVERT = 2;
inline constexpr std::uint8_t FSHIFT = 4;
inline constexpr std::uint8_t FCONTROL = 8;
inline constexpr std::uint8_t FALT = 16;

// A key combination that starts a command.
struct Accelerator {
    std::uint8_t flags = 0;
    std::uint16_t key = 0; // 0: the command is kept without a key
    unsigned command = 0;

    bool operator==(const Accelerator&) const = default;
};

using AcceleratorTable = std::vector<Accelerator>;

// The virtual-key code of a pressed key, also of Shift (16), Ctrl (17) and Alt (18). The keypad's digits and signs have
// codes of their own (96 to 111). 0 for keys without a code.
std::uint16_t ToVirtualKey(const QKeyEvent& event);

// The keys that fire the accelerator; none when it has no key.
QList<QKeySequence> ToKeySequences(const Accelerator& accelerator);

// The arrows, Page Up, Page Down, Home, End, Enter and the blank. A list has to claim them when it gets
// QEvent::ShortcutOverride, or they start the commands that have the same keys.
bool IsListKey(const QKeyEvent& event);

} // namespace platform
