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
        const int interval = QApplication::keyboardInputInterval();
        const int moment = interval * 3 / 4; // in which nobody reads a question
        if (event->type() == QEvent::Show && receiver == &dialog)
            heldUntil.setRemainingTime(keys == HeldKeys::AllShortly ? moment : 2 * interval);
        const auto* const widget = qobject_cast<const QWidget*>(receiver);
        if (event->type() != QEvent::KeyPress || !widget || widget->window() != &dialog)
            return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (IsCommand(key))
            return true;
        if (heldUntil.hasExpired() || !IsIgnored(key))
            return false;
        heldUntil.setRemainingTime(keys == HeldKeys::AllShortly ? moment : interval);
        return true;
    }

    static bool IsEnter(const QKeyEvent& key) { return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter; }
    bool IsIgnored(const QKeyEvent& key) const { return keys != HeldKeys::Enter || IsEnter(key); }

    // Buttons take Ctrl+Enter for Enter.
    bool IsCommand(const QKeyEvent& key) const {
        return keys != HeldKeys::Enter && IsEnter(key) && key.modifiers() & ~Qt::KeypadModifier;
    }

    const QDialog& dialog;
    const HeldKeys keys;
    QDeadlineTimer heldUntil;
};

} // namespace

void IgnoreHeldKeys(QDialog& dialog, HeldKeys keys) {
    new Filter(dialog, keys);
}

} // namespace platform
