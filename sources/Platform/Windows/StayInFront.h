#pragma once

class QWidget;

namespace platform {

// Keeps a window in front of the program's others, though not of its dialogs and of other programs. Among several the
// one that was raised or clicked last stays in front, and messages in front of them all.
void StayInFront(QWidget& window);

} // namespace platform
