#include "LumedraGUI/Dialogs/Workstation/DMKeyFetchDlg.h"

#include "LumedraGUI/Resources/KeyText.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

namespace {

constexpr int promptLabel = 5913, combinationLabel = 5954, resetButton = 5516;

// Which keys may start a command, and what has to be pressed with them. All others are not supported.
enum class Needs { Nothing, Modifier, ControlOrAlt };
struct KeyRange {
    std::uint16_t first, last;
    Needs needs;
};
constexpr KeyRange keyRanges[] = {
    {8, 9, Needs::Modifier},   // Backspace, Tab
    {13, 13, Needs::Modifier}, // Enter
    {19, 19, Needs::Nothing},  // Pause
    {27, 27, Needs::Nothing},  // Escape
    {33, 36, Needs::Nothing},  // Page Up and Down, End, Home
    {37, 40, Needs::Modifier}, // the arrows
    {45, 45, Needs::Nothing},  // Insert
    {46, 46, Needs::Modifier}, // Delete
    {'0', '9', Needs::ControlOrAlt}, {'A', 'Z', Needs::ControlOrAlt},
    {96, 107, Needs::Nothing}, // the keypad
    {109, 109, Needs::Nothing},      {111, 111, Needs::Nothing},
    {112, 112, Needs::Modifier}, // F1 is help everywhere
    {113, 122, Needs::Nothing},
};

std::uint8_t ToModifier(std::uint16_t key) {
    switch (key) {
    case 16:
        return platform::FSHIFT;
    case 17:
        return platform::FCONTROL;
    case 18:
        return platform::FALT;
    default:
        return 0;
    }
}

} // namespace

DMKeyFetchDlg::DMKeyFetchDlg(QWidget* parent) : Dialog("New Shortcut Key", parent) {
    auto* const prompt = New<QLabel>(promptLabel);
    auto* const combination = New<QLabel>(combinationLabel);
    for (QLabel* const label : {prompt, combination})
        label->setAlignment(Qt::AlignCenter);
    SetContent(Column({prompt, combination}), {{platform::IDCANCEL, "Cancel"}, {resetButton, "Reset"}});
    prompt->setMinimumWidth(prompt->fontMetrics().averageCharWidth() * 50);
    OnClick(resetButton, [this] { Reset(); });
}

// The keys are for this dialog, none for its buttons.
bool DMKeyFetchDlg::OnInitDialog() {
    for (const int id : {platform::IDCANCEL, resetButton})
        Control(id)->setFocusPolicy(Qt::NoFocus);
    Reset();
    setFocus();
    return false;
}

void DMKeyFetchDlg::Reset() {
    pressed = {};
    platform::SetControlText(*Control(promptLabel), platform::LoadString(text::PressKeyCombination));
    platform::SetControlText(*Control(combinationLabel), "");
    Enable({resetButton}, false);
}

bool DMKeyFetchDlg::PreTranslateKey(QKeyEvent& event) {
    if (event.isAutoRepeat())
        return true;
    const std::uint16_t key = platform::ToVirtualKey(event);
    pressed.flags |= platform::FVIRTKEY | ToModifier(key);
    if (ToModifier(key) == 0 && IsComplete(key)) {
        pressed.key = key;
        EndDialog(platform::IDOK);
        return true;
    }
    const std::uint16_t shownKey = ToModifier(key) == 0 ? key : 0;
    platform::SetControlText(*Control(combinationLabel), GetKeyText({pressed.flags, shownKey}));
    Enable({resetButton}, true);
    return true;
}

bool DMKeyFetchDlg::IsComplete(std::uint16_t key) {
    const auto isInRange = [key](const KeyRange& range) { return key >= range.first && key <= range.last; };
    const auto* const range = std::ranges::find_if(keyRanges, isInRange);
    constexpr std::uint8_t anyModifier = platform::FSHIFT | platform::FCONTROL | platform::FALT;
    unsigned missing = 0;
    if (range == std::end(keyRanges))
        missing = text::KeyNotSupported;
    else if (range->needs == Needs::Modifier && !(pressed.flags & anyModifier))
        missing = text::FirstPressAnyModifier;
    else if (range->needs == Needs::ControlOrAlt && !(pressed.flags & (platform::FCONTROL | platform::FALT)))
        missing = text::FirstPressControlOrAlt;
    if (missing)
        platform::SetControlText(*Control(promptLabel), platform::LoadString(missing));
    return !missing;
}
