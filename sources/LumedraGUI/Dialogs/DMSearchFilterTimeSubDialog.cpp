#include "LumedraGUI/Dialogs/DMSearchFilterTimeSubDialog.h"

#include <QCheckBox>
#include <QTimeEdit>

namespace {

constexpr const char* form = "HH:mm:ss";

// Other programs store the digits alone, and fewer of them.
void Show(QTimeEdit& edit, const std::string& text) {
    const QString digits = QString::fromStdString(text).remove(':').left(6);
    if (const QTime time = QTime::fromString(digits.leftJustified(6, '0'), "HHmmss");
        !digits.isEmpty() && time.isValid())
        edit.setTime(time);
}

std::string Format(const QTimeEdit& edit) {
    return edit.time().toString(form).toStdString();
}

} // namespace

DMSearchFilterTimeSubDialog::DMSearchFilterTimeSubDialog(QWidget& place) : DMSearchFilterSubDialog(place) {
    SetContent(Grid({
        {"Begin time", begin = NewTimeEdit(5684)},
        {isRange = New<QCheckBox>(5561, "Range")},
        {"End time", end = NewTimeEdit(5687)},
    }));
    end->setTime(QTime(23, 59, 59));
    end->setEnabled(false);
    QObject::connect(isRange, &QCheckBox::toggled, end, &QWidget::setEnabled);
}

QTimeEdit* DMSearchFilterTimeSubDialog::NewTimeEdit(int id) {
    auto* const edit = New<QTimeEdit>(id);
    edit->setDisplayFormat(form);
    return edit;
}

void DMSearchFilterTimeSubDialog::SetValues(const std::vector<std::string>& values) {
    isRange->setChecked(values.size() > 1);
    if (!values.empty())
        Show(*begin, values.front());
    if (isRange->isChecked())
        Show(*end, values.back());
}

std::vector<std::string> DMSearchFilterTimeSubDialog::GetValues() const {
    if (isRange->isChecked())
        return {Format(*begin), Format(*end)};
    return {Format(*begin)};
}

void DMSearchFilterTimeSubDialog::StartTyping() {
    begin->setFocus(Qt::TabFocusReason);
}

bool DMSearchFilterTimeSubDialog::CheckValues() {
    return !isRange->isChecked() || begin->time() <= end->time() || Refuse(5687, "A range can't go past midnight.");
}
