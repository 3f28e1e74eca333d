#pragma once

#include <QDate>
#include <QLineEdit>

namespace platform {

// An edit for a date, which takes it as people type and paste it: with any separators or none, also with the year
// first. Up and Down lead to the next days, Alt+Down and the arrow to a calendar.
class DateEdit : public QLineEdit {
public:
    // The form is one of QDate, with day, month and year as numbers. It tells which one is typed first.
    explicit DateEdit(QString form, QWidget* parent = nullptr);

    QDate GetDate() const; // invalid while the text is no whole date
    void SetDate(const QDate& date);

private:
    void keyPressEvent(QKeyEvent* event) override;
    void OpenCalendar();

    const QString form;
};

} // namespace platform
