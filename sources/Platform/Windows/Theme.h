#pragma once

class QApplication;

namespace platform {

// Gives all windows the program's look, made for a dark reading room. To be called once, before the first window.
void ApplyTheme(QApplication& application);

} // namespace platform
