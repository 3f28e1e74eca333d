#pragma once

class QWidget;

namespace platform {

// Keeps a window in front of the one over which it is shown, such as a report in front of the images. Questions stay in
// front of it.
void StayInFront(QWidget& window);

} // namespace platform
