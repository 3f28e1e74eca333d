#pragma once

#include <QCursor>

// Says what the mouse does: the picture of the command, with a dark edge that keeps it visible on light images.
const QCursor& GetToolCursor(unsigned command, qreal devicePixelRatio);
