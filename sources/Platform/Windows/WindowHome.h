#pragma once

#include "Platform/Windows/WindowPlacement.h"

#include <QObject>
#include <QTimer>

#include <optional>

namespace platform {

// Where the user wants a window. While that monitor is away, the window fills the primary one, unless the user moves
// it: then it is at home where he has put it.
class WindowHome : public QObject {
public:
    WindowHome(QWidget& window, const WindowPlacement& home); // belongs to the window
    const WindowPlacement& Get();
    void PlaceWindow(bool isShown); // to be called when monitors have changed, too

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void OnRest();

    QWidget& window;
    WindowPlacement home;
    std::optional<WindowPlacement> lastRest; // none when the window has not come to rest since it was put elsewhere
    QTimer resting;
};

} // namespace platform
