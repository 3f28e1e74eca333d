#include "Platform/Dialogs/FieldNote.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QKeyEvent>

#include <algorithm>

namespace platform {

namespace {

bool IsModifier(int key) {
    return key == Qt::Key_Shift || key == Qt::Key_Control || key == Qt::Key_Alt || key == Qt::Key_AltGr ||
           key == Qt::Key_Meta;
}

} // namespace

FieldNote::FieldNote(const QWidget& field, const std::string& text)
    : QLabel(QString::fromStdString(text), field.window()) {
    ensurePolished();
    PlaceBeside(field);
    show();
    qApp->installEventFilter(this);
}

// Below the field, or above it where that would hide the buttons.
void FieldNote::PlaceBeside(const QWidget& field) {
    constexpr int gap = 3;
    const QWidget& window = *field.window();
    const auto* const buttons = window.findChild<QDialogButtonBox*>();
    const int bottom = buttons ? buttons->mapTo(&window, QPoint()).y() : window.height();

    const int widest = window.width() - 2 * gap;
    setWordWrap(sizeHint().width() > widest);
    resize(std::min(sizeHint().width(), widest), 0);
    resize(width(), wordWrap() ? heightForWidth(width()) : sizeHint().height());

    const QPoint below = field.mapTo(&window, QPoint(0, field.height() + gap));
    const int above = field.mapTo(&window, QPoint()).y() - gap - height();
    move(std::clamp(below.x(), gap, std::max(gap, window.width() - gap - width())),
         below.y() + height() <= bottom || above < 0 ? below.y() : above);
}

bool FieldNote::eventFilter(QObject* object, QEvent* event) {
    const bool isKey = event->type() == QEvent::Shortcut ||
                       (event->type() == QEvent::KeyPress && !IsModifier(static_cast<QKeyEvent*>(event)->key()));
    const auto* const widget = qobject_cast<QWidget*>(object);
    if ((isKey || event->type() == QEvent::MouseButtonPress) && widget && widget->window() == window()) {
        qApp->removeEventFilter(this);
        hide();
        deleteLater();
    }
    return false;
}

} // namespace platform
