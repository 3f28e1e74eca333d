#include "Platform/StayInFront.h"

#include <QEvent>
#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

namespace platform {

namespace {

class FrontKeeper : public QObject {
public:
    explicit FrontKeeper(QWidget& window) : QObject(&window), window(window) {
        window.setWindowFlag(Qt::WindowStaysOnTopHint);
        window.installEventFilter(this);
        connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, &FrontKeeper::UpdateLayer);
    }

private:
    // A dialog would wait unseen behind this window.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::WindowBlocked)
            if (QWindow* const dialog = QGuiApplication::modalWindow())
                dialog->setFlag(Qt::WindowStaysOnTopHint);
        return false;
    }

    void UpdateLayer(Qt::ApplicationState state) {
        if (window.windowHandle())
            window.windowHandle()->setFlag(Qt::WindowStaysOnTopHint, state == Qt::ApplicationActive);
    }

    QWidget& window;
};

} // namespace

void StayInFront(QWidget& window) {
    new FrontKeeper(window);
}

} // namespace platform
