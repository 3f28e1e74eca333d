#include "LumedraGUI/Dialogs/Searches/DMSearchFilterDateSubDialog.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Dialogs/DateEdit.h"

#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>

#include <algorithm>

namespace {

constexpr int todayButton = 5821, hoursButton = 5809, daysButton = 5808, dateButton = 5819, rangeButton = 5793;

// Each button with the fields that count while it is on.
const struct {
    int button;
    std::vector<int> fields;
} choices[] = {
    {todayButton, {}}, {hoursButton, {5665}}, {daysButton, {5664}}, {dateButton, {5978}}, {rangeButton, {5976, 5977}}};

constexpr const char* storedForm = "yyyyMMdd";
const QDate earliest(1800, 1, 1), latest(2100, 1, 1);

QDate ParseDate(const std::string& text) {
    return QDate::fromString(QString::fromStdString(text), storedForm);
}

std::string FormatDate(const platform::DateEdit& edit) {
    return edit.GetDate().toString(storedForm).toStdString();
}

// "DD-MM-CCYY" as the toolkit writes it.
QString GetDisplayFormat() {
    return QString(DMEasyPersist::GetDateFormatMask()).replace("CCYY", "yyyy").replace("DD", "dd");
}

} // namespace

DMSearchFilterDateSubDialog::DMSearchFilterDateSubDialog(QWidget& place, Kind kind) : DMSearchFilterSubDialog(place) {
    SetContent(Grid({
        {New<QRadioButton>(todayButton, "Today")},
        {New<QRadioButton>(hoursButton, "Last hours:"), hours = New<QSpinBox>(5665)},
        {New<QRadioButton>(daysButton, "Last days:"), days = New<QSpinBox>(5664)},
        {New<QRadioButton>(dateButton, "Specific date:"), date = NewDateEdit(5978, QDate::currentDate())},
        {New<QRadioButton>(rangeButton, "Date range:"), start = NewDateEdit(5976, earliest)},
        {New<QLabel>(5961, "to"), end = NewDateEdit(5977, latest)},
    }));
    Control<QLabel>(5961)->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    hours->setRange(1, 24);
    days->setRange(1, 36500);
    for (const auto& choice : choices)
        OnClick(choice.button, [this] {
            EnableFields();
            StartTyping();
        });
    if (kind == Kind::BirthDate) {
        for (const int relative : {todayButton, hoursButton, 5665, daysButton, 5664})
            Control(relative)->hide();
        Choose(dateButton);
    }
    EnableFields();
}

platform::DateEdit* DMSearchFilterDateSubDialog::NewDateEdit(int id, const QDate& shown) {
    auto* const edit = New<platform::DateEdit>(id, GetDisplayFormat().toStdString());
    edit->SetDate(shown);
    return edit;
}

void DMSearchFilterDateSubDialog::SetValues(const std::vector<std::string>& values) {
    if (values.empty())
        return;
    const std::string& first = values.front();
    const auto numberBehind = [&](std::string_view word) {
        return LeadingInteger(std::string_view(first).substr(first.find(word) + word.size()));
    };
    if (first.find("TODAY") != first.npos) {
        Choose(todayButton);
    } else if (first.find("HOURS") != first.npos) {
        hours->setValue(numberBehind("HOURS"));
        Choose(hoursButton);
    } else if (first.find("DAYS") != first.npos) {
        days->setValue(numberBehind("DAYS"));
        Choose(daysButton);
    } else if (values.size() == 1 && ParseDate(first).isValid()) {
        date->SetDate(ParseDate(first));
        Choose(dateButton);
    } else if (values.size() == 2 && (ParseDate(first).isValid() || ParseDate(values.back()).isValid())) {
        start->SetDate(first.empty() ? earliest : ParseDate(first));
        end->SetDate(values.back().empty() ? latest : ParseDate(values.back()));
        Choose(rangeButton);
    }
}

std::vector<std::string> DMSearchFilterDateSubDialog::GetValues() const {
    switch (GetChoice()) {
    case todayButton:
        return {"TODAY"};
    case hoursButton:
        return {(hours->value() < 10 ? "HOURS0" : "HOURS") + std::to_string(hours->value())};
    case daysButton:
        return {"DAYS" + std::to_string(days->value())};
    case dateButton:
        return {FormatDate(*date)};
    case rangeButton:
        return {FormatDate(*start), FormatDate(*end)};
    default:
        return {};
    }
}

void DMSearchFilterDateSubDialog::Choose(int button) {
    Control<QRadioButton>(button)->setChecked(true);
    EnableFields();
}

int DMSearchFilterDateSubDialog::GetChoice() const {
    const auto* const chosen = std::ranges::find_if(
        choices, [this](const auto& choice) { return Control<QRadioButton>(choice.button)->isChecked(); });
    return chosen == std::end(choices) ? 0 : chosen->button;
}

void DMSearchFilterDateSubDialog::EnableFields() {
    for (const auto& choice : choices)
        for (const int field : choice.fields)
            Enable({field}, choice.button == GetChoice());
}

void DMSearchFilterDateSubDialog::ChooseUsual() {
    if (GetChoice() == 0)
        Choose(todayButton);
}

void DMSearchFilterDateSubDialog::StartTyping() {
    for (const auto& [button, fields] : choices)
        if (button == GetChoice())
            return Control(fields.empty() ? button : fields.front())->setFocus(Qt::TabFocusReason);
    Control(todayButton)->setFocus();
}

bool DMSearchFilterDateSubDialog::CheckValues() {
    for (const auto& [button, fields] : choices)
        for (const int field : fields)
            if (const auto* const edit = Control<platform::DateEdit>(field);
                edit && button == GetChoice() && !edit->GetDate().isValid())
                return Refuse(field, "Please type a whole date, such as " +
                                         QDate::currentDate().toString(GetDisplayFormat()).toStdString() + ".");
    return GetChoice() != rangeButton || start->GetDate() <= end->GetDate() ||
           Refuse(5977, "The last day can't be before the first one.");
}
