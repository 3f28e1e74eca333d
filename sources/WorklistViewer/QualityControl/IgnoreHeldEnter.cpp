#include "WorklistViewer/QualityControl/IgnoreHeldEnter.h"

#include <QApplication>
#include <QDialog>
#include <QElapsedTimer>
#include <QKeyEvent>

namespace {

// Whether a key repeats itself cannot be relied on in a window that has just got the keyboard. The first repetition
// comes after up to 0.7 seconds.
constexpr int repetitionTime = 800;

class Filter : public QObject {
public:
    explicit Filter(QDialog& dialog) : QObject(&dialog), dialog(dialog) {
        qApp->installEventFilter(this); // buttons take the key before the dialog does
    }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::Show && receiver == &dialog)
            sinceKey.start();
        if (event->type() != QEvent::KeyPress)
            return false;
        const int key = static_cast<const QKeyEvent&>(*event).key();
        const auto* const widget = qobject_cast<const QWidget*>(receiver);
        const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
        if (!isEnter || !widget || widget->window() != &dialog || sinceKey.hasExpired(repetitionTime))
            return false;
        sinceKey.start();
        return true;
    }

    const QDialog& dialog;
    QElapsedTimer sinceKey; // or since the dialog is there
};

} // namespace

void IgnoreHeldEnter(QDialog& dialog) {
    new Filter(dialog);
}
