#pragma once

#include <QPixmap>

class QWidget;

// The picture of the splash screen and the about box, sharp on the window's screen.
QPixmap GetSplashPicture(const QWidget& window);
