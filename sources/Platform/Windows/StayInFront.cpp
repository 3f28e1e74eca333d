#include "Platform/Windows/StayInFront.h"

#include "Platform/Windows/FrameWindow.h"

#include <QApplication>
#include <QEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>

namespace platform {

namespace {

// The newest one around its middle, or null: the images lie in front of the older work list.
QWindow* FindOwner(const QWidget& window) {
    QWindow* owner = nullptr;
    for (QWindow* const other : QGuiApplication::topLevelWindows())
        if (other->isVisible() && other->type() == Qt::Window && other != window.windowHandle() &&
            other->geometry().contains(window.geometry().center()))
            owner = other;
    return owner;
}

class FrontKeeper : public QObject {
public:
    explicit FrontKeeper(QWidget& window) : QObject(&window), window(window) { window.installEventFilter(this); }

private:
    // The desktop keeps a dialog in front of its owner, also in full screen.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Show)
            return false;
        QWindow& own = *window.windowHandle();
        own.setFlags((own.flags() & ~Qt::WindowType_Mask) | Qt::Dialog);
        own.setTransientParent(FindOwner(window));
        const QPointer<QWidget> active = QApplication::activeWindow() ? GetWindowInUse() : nullptr;
        QMetaObject::invokeMethod(
            this, [this, active] { OnShown(active); }, Qt::QueuedConnection);
        return false;
    }

    void OnShown(QWidget* active) {
        if (QWindow* const question = QGuiApplication::modalWindow())
            question->raise(); // it would wait unseen behind this window
        else if (active && window.testAttribute(Qt::WA_ShowWithoutActivating))
            active->activateWindow(); // the desktop gives the keys to a dialog of the window in use
    }

    QWidget& window;
};

} // namespace

void StayInFront(QWidget& window) {
    new FrontKeeper(window);
}

} // namespace platform
