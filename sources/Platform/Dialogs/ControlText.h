#pragma once

#include <string>

class QWidget;

namespace platform {

// The text of an edit, label, button or group box, or the selected entry of a list or combo box. "&" stands for itself.
// Controls for numbers and dates give their value as a text: "0.35", "2026-01-31".
std::string GetControlText(const QWidget& control);

// In a list or combo box it selects the entry with this text; one that can be edited shows any text.
void SetControlText(QWidget& control, const std::string& text);

bool HasControlText(const QWidget& control); // false: the functions above know no text of such a control

} // namespace platform
