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
    QPainter painter(this);
    painter.drawPixmap(0, 0, picture);
    painter.setPen(palette().color(QPalette::Mid)); // the window behind it may be as dark
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
