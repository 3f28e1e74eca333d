#include "LumedraGUI/Startup/DMLumedraSplashScreen.h"

#include "LumedraGUI/Startup/SplashPicture.h"

#include <QPainter>
#include <QScreen>
#include <QTimer>

void DMLumedraSplashScreen::Show(std::chrono::milliseconds time) {
    auto* splash = new DMLumedraSplashScreen; // closing destroys it
    splash->show();
    splash->repaint(); // the rest of the start would keep it waiting
    QTimer::singleShot(time, splash, &QWidget::close);
}

DMLumedraSplashScreen::DMLumedraSplashScreen()
    : QWidget(nullptr, Qt::SplashScreen | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
      picture(GetSplashPicture(*this)) {
    setAttribute(Qt::WA_DeleteOnClose);
    setFocusPolicy(Qt::StrongFocus);
    setFixedSize(picture.deviceIndependentSize().toSize());
    move(screen()->geometry().center() - rect().center());
}

void DMLumedraSplashScreen::paintEvent(QPaintEvent*) {
    QPainter(this).drawPixmap(0, 0, picture);
}
