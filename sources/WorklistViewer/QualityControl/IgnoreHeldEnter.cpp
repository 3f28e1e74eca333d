#include "WorklistViewer/QualityControl/IgnoreHeldEnter.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>

namespace {

class Filter : public QObject {
public:
    explicit Filter(QDialog& dialog) : QObject(&dialog), dialog(dialog) {
        qApp->installEventFilter(this); // buttons take the key before the dialog does
    }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const auto* const widget = qobject_cast<const QWidget*>(receiver);
        return key.isAutoRepeat() && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) && widget &&
               widget->window() == &dialog;
    }

    const QDialog& dialog;
};

} // namespace

void IgnoreHeldEnter(QDialog& dialog) {
    new Filter(dialog);
}
