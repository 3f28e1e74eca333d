#include "LumedraGUI/Startup/SplashPicture.h"

#include "Platform/Drawing/Picture.h"

#include <QWidget>

QPixmap GetSplashPicture(const QWidget& window) {
    const platform::Picture picture(5009);
    return picture.GetPixmap(picture.GetSize(), window.devicePixelRatioF());
}
