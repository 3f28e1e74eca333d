#pragma once

#include <QLineEdit>
#include <QTime>

namespace platform {

// An edit for a time of the day, which takes it as people type and paste it: with any separators or none, with or
// without seconds. Up and Down lead to the next hours.
class TimeEdit : public QLineEdit {
public:
    explicit TimeEdit(QWidget* parent = nullptr);

    QTime GetTime() const; // invalid while the text is no time
    void SetTime(const QTime& time);

private:
    void keyPressEvent(QKeyEvent* event) override;
};

} // namespace platform
