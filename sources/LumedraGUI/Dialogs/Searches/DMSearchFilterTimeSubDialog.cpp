#include "LumedraGUI/Dialogs/Searches/DMSearchFilterTimeSubDialog.h"

#include "Platform/Dialogs/TimeEdit.h"

#include <QCheckBox>

using platform::TimeEdit;

namespace {

// Other programs store the digits alone, and fewer of them.
void Show(TimeEdit& edit, const std::string& text) {
    const QString digits = QString::fromStdString(text).remove(':').left(6);
    if (const QTime time = QTime::fromString(digits.leftJustified(6, '0'), "HHmmss");
        !digits.isEmpty() && time.isValid())
        edit.SetTime(time);
}

std::string Format(const TimeEdit& edit) {
    return edit.GetTime().toString("HH:mm:ss").toStdString();
}

} // namespace

DMSearchFilterTimeSubDialog::DMSearchFilterTimeSubDialog(QWidget& place) : DMSearchFilterSubDialog(place) {
    SetContent(Grid({
        {"Begin time", begin = New<TimeEdit>(5684)},
        {isRange = New<QCheckBox>(5561, "Range")},
        {"End time", end = New<TimeEdit>(5687)},
    }));
    begin->SetTime(QTime(0, 0));
    end->SetTime(QTime(23, 59, 59));
    end->setEnabled(false);
    QObject::connect(isRange, &QCheckBox::toggled, end, &QWidget::setEnabled);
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
    for (const auto* const edit : {begin, end})
        if (edit->isEnabled() && !edit->GetTime().isValid())
            return Refuse(edit == begin ? 5684 : 5687, "Please type a time, such as 14:30.");
    return !isRange->isChecked() || begin->GetTime() <= end->GetTime() ||
           Refuse(5687, "A range can't go past midnight.");
}
