#include "Platform/Dialogs/IgnoreHeldKeys.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QKeyEvent>

namespace platform {

namespace {

// Whether a key repeats itself cannot be relied on in a window that has just got the keyboard. The first repetition
// comes after up to 0.7 seconds, the next ones soon.
class Filter : public QObject {
public:
    Filter(QDialog& dialog, HeldKeys keys) : QObject(&dialog), dialog(dialog), keys(keys) {
        qApp->installEventFilter(this); // buttons take the key before the dialog does
    }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::Show && receiver == &dialog)
            heldUntil.setRemainingTime(2 * QApplication::keyboardInputInterval());
        if (event->type() != QEvent::KeyPress || !IsIgnored(static_cast<const QKeyEvent&>(*event).key()))
            return false;
        const auto* const widget = qobject_cast<const QWidget*>(receiver);
        if (!widget || widget->window() != &dialog || heldUntil.hasExpired())
            return false;
        heldUntil.setRemainingTime(QApplication::keyboardInputInterval());
        return true;
    }

    bool IsIgnored(int key) const { return keys == HeldKeys::All || key == Qt::Key_Return || key == Qt::Key_Enter; }

    const QDialog& dialog;
    const HeldKeys keys;
    QDeadlineTimer heldUntil;
};

} // namespace

void IgnoreHeldKeys(QDialog& dialog, HeldKeys keys) {
    new Filter(dialog, keys);
}

} // namespace platform
