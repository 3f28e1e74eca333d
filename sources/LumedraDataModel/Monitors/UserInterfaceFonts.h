#pragma once

#include <QFont>

class QWidget;

// Where monitors of different sizes stand side by side, texts on the larger ones grow with the monitor. 1 on all
// others.
float GetMonitorScaleFactor(const QWidget& window);

enum class UIFont { IconTitle, Menu, Caption, BoldIconTitle, Message };

// The desktop's font in the size for the monitor that shows the window.
QFont CreateUIFont(const QWidget& window, UIFont use);
inline QFont CreateMenuFont(const QWidget& window) {
    return CreateUIFont(window, UIFont::Menu);
}
