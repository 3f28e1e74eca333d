#include "Platform/Dialogs/DateEdit.h"

#include <QAction>
#include <QCalendarWidget>
#include <QKeyEvent>
#include <QMenu>
#include <QRegularExpression>
#include <QWidgetAction>

#include <map>

namespace platform {

namespace {

constexpr int digitsOfYear = 4;
constexpr int firstYear = 1800; // earlier ones are day and month: 20101210 is not the 20th of October 1210
const QString yearFirst = "yMd";

// "dMy" for "dd-MM-yyyy"
QString GetOrder(const QString& form) {
    QString order;
    for (const QChar letter : form)
        if (yearFirst.contains(letter) && !order.contains(letter))
            order += letter;
    return order;
}

QStringList Cut(const QString& digits, const QString& order) {
    QStringList numbers;
    qsizetype begin = 0;
    for (const QChar part : order) {
        const int length = part == 'y' ? digitsOfYear : 2;
        numbers.append(digits.mid(begin, length));
        begin += length;
    }
    return numbers;
}

QDate ToDate(const QStringList& numbers, const QString& order) {
    std::map<QChar, int> parts;
    for (int index = 0; index < 3; ++index) {
        const bool isYear = order[index] == 'y';
        if (isYear != (numbers[index].size() == digitsOfYear))
            return {};
        parts[order[index]] = numbers[index].toInt();
    }
    return parts['y'] < firstYear ? QDate() : QDate(parts['y'], parts['M'], parts['d']);
}

} // namespace

DateEdit::DateEdit(QString newForm, QWidget* parent) : QLineEdit(parent), form(std::move(newForm)) {
    auto* const arrow = addAction(QIcon(":/pictures/control-down.svg"), TrailingPosition);
    arrow->setToolTip("Calendar");
    connect(arrow, &QAction::triggered, this, [this] { OpenCalendar(); });
    connect(this, &QLineEdit::editingFinished, this, [this] { SetDate(GetDate()); });
}

QDate DateEdit::GetDate() const {
    static const QRegularExpression separators("\\D+");
    const QStringList numbers = text().split(separators, Qt::SkipEmptyParts);
    for (const QString& order : {GetOrder(form), yearFirst}) {
        const bool isOneNumber = numbers.size() == 1 && numbers.front().size() == digitsOfYear + 4;
        const QDate date = isOneNumber           ? ToDate(Cut(numbers.front(), order), order)
                           : numbers.size() == 3 ? ToDate(numbers, order)
                                                 : QDate();
        if (date.isValid())
            return date;
    }
    return {};
}

void DateEdit::SetDate(const QDate& date) {
    if (date.isValid()) // else the text stays for the user to complete
        setText(date.toString(form));
}

void DateEdit::keyPressEvent(QKeyEvent* event) {
    const int days = event->key() == Qt::Key_Up ? 1 : event->key() == Qt::Key_Down ? -1 : 0;
    if (days == 0)
        return QLineEdit::keyPressEvent(event);
    if (event->modifiers() & Qt::AltModifier)
        return OpenCalendar();
    SetDate(GetDate().addDays(days));
}

void DateEdit::OpenCalendar() {
    auto* const menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    auto* const calendar = new QCalendarWidget;
    if (GetDate().isValid())
        calendar->setSelectedDate(GetDate());
    const auto choose = [this, menu](const QDate& date) {
        SetDate(date);
        menu->close();
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);
    auto* const content = new QWidgetAction(menu);
    content->setDefaultWidget(calendar);
    menu->addAction(content);
    menu->popup(mapToGlobal(rect().bottomLeft()));
    calendar->setFocus();
}

} // namespace platform
