#pragma once

#include <QPixmap>
#include <QWidget>

#include <chrono>

// The program's picture, in the middle of the screen while the program starts. It goes by itself after its time, or
// at a key or a click on it.
class DMLumedraSplashScreen : public QWidget {
public:
    static void Show(std::chrono::milliseconds time);

private:
    DMLumedraSplashScreen();

    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent*) override { close(); }
    void mousePressEvent(QMouseEvent*) override { close(); }

    QPixmap picture;
};
