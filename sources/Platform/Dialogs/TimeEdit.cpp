#include "Platform/Dialogs/TimeEdit.h"

#include <QKeyEvent>
#include <QRegularExpression>

namespace platform {

TimeEdit::TimeEdit(QWidget* parent) : QLineEdit(parent) {
    connect(this, &QLineEdit::editingFinished, this, [this] { SetTime(GetTime()); });
}

QTime TimeEdit::GetTime() const {
    // 9, 9:30, 09.30.15, 930 or 093015: hours, minutes and seconds of two digits, of which the first may be left out
    static const QRegularExpression form(R"(^\s*(\d\d?)(?:\D*(\d\d)(?:\D*(\d\d))?)?\s*$)");
    const auto parts = form.match(text());
    return parts.hasMatch() ? QTime(parts.captured(1).toInt(), parts.captured(2).toInt(), parts.captured(3).toInt())
                            : QTime();
}

void TimeEdit::SetTime(const QTime& time) {
    if (time.isValid()) // else the text stays for the user to complete
        setText(time.toString("HH:mm:ss"));
}

void TimeEdit::keyPressEvent(QKeyEvent* event) {
    constexpr int hour = 3600;
    const int seconds = event->key() == Qt::Key_Up ? hour : event->key() == Qt::Key_Down ? -hour : 0;
    if (seconds == 0)
        return QLineEdit::keyPressEvent(event);
    SetTime(GetTime().addSecs(seconds));
}

} // namespace platform
