#include "Platform/Dialogs/Form.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/FieldNote.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QBoxLayout>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

#include <array>
#include <charconv>
#include <stdexcept>

namespace platform {

namespace {

// Texts beside a control belong to it: their mnemonic gives it the focus.
QLabel* NewLabel(const std::string& text, QWidget* control) {
    auto* const label = new QLabel(QString::fromStdString(text));
    label->setBuddy(control);
    return label;
}

QWidget* NextControl(FormItems items, const FormItem& item) {
    const FormItem* const next = &item + 1;
    return next != items.end() && std::holds_alternative<QWidget*>(*next) ? std::get<QWidget*>(*next) : nullptr;
}

QLayout* Arrange(QBoxLayout* layout, FormItems items) {
    for (const FormItem& item : items) {
        if (auto* const text = std::get_if<std::string>(&item))
            layout->addWidget(NewLabel(*text, NextControl(items, item)));
        else if (auto* const inner = std::get_if<QLayout*>(&item))
            layout->addLayout(*inner);
        else if (auto* const control = std::get_if<QWidget*>(&item))
            layout->addWidget(*control);
        else
            layout->addStretch();
    }
    return layout;
}

bool IsPassword(const QWidget& control) {
    const auto* const edit = qobject_cast<const QLineEdit*>(&control);
    return edit && edit->echoMode() != QLineEdit::Normal;
}

// Blanks and line ends around a text get there when it is copied from elsewhere.
std::string GetTypedText(const QWidget& control) {
    const std::string text = GetControlText(control);
    return IsPassword(control) ? text : QString::fromStdString(text).trimmed().toStdString();
}

template <class Value>
std::optional<Value> ParseNumber(std::string text) {
    std::erase(text, ' ');
    Value number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return number;
}

template <class Value>
std::string FormatNumber(Value number) {
    std::array<char, 32> text{};
    return {text.data(), std::to_chars(text.data(), text.data() + text.size(), number).ptr};
}

template <class Value>
std::string DescribeRange(Value lowest, Value highest) {
    const std::string range = " between " + FormatNumber(lowest) + " and " + FormatNumber(highest) + ".";
    if constexpr (std::is_integral_v<Value>)
        return "Please enter a whole number" + range;
    if (lowest == std::numeric_limits<Value>::lowest() && highest == std::numeric_limits<Value>::max())
        return "Please enter a number, for example 0.5.";
    return "Please enter a number" + range;
}

} // namespace

template <class Widget>
Widget& Form::Require(int id) const {
    if (auto* const control = Control<Widget>(id))
        return *control;
    throw std::logic_error("The dialog has no control " + std::to_string(id) + " of this kind.");
}

QWidget& Form::RequireText(int id) const {
    QWidget& control = Require(id);
    if (HasControlText(control))
        return control;
    throw std::logic_error("Control " + std::to_string(id) + " of the dialog has no text.");
}

bool Form::ReadControls() {
    return std::ranges::all_of(bindings, [](const Binding& binding) { return binding.read(); });
}

void Form::WriteControls() {
    for (const Binding& binding : bindings)
        binding.write();
}

void Form::SetLayout(QLayout* layout) {
    window.setLayout(layout);
    // Controls that do not grow stay together at the top when there is more room than they need. What a drop-down list
    // opens is a window of its own, and fills it. A scroll bar is as long as what it scrolls.
    for (QLayout* inner : window.findChildren<QLayout*>()) {
        const QWidget& place = *inner->parentWidget();
        const bool isOfScrollBar = qobject_cast<QAbstractScrollArea*>(place.parentWidget());
        if (inner != layout && place.window() == window.window() && !isOfScrollBar &&
            !inner->expandingDirections().testFlag(Qt::Vertical))
            inner->setAlignment(Qt::AlignTop);
    }
    // Asking has fixed their sizes, but more may come in.
    for (QLayout* inner : window.findChildren<QLayout*>())
        inner->invalidate();
}

QLayout* Form::Row(FormItems items) {
    return Arrange(new QHBoxLayout, items);
}

QLayout* Form::Column(FormItems items) {
    return Arrange(new QVBoxLayout, items);
}

QLayout* Form::Grid(std::initializer_list<FormItems> rows) {
    std::size_t columns = 0;
    for (const FormItems& row : rows)
        columns = std::max(columns, row.size());

    auto* const grid = new QGridLayout;
    int rowIndex = 0;
    for (const FormItems& row : rows) {
        int column = 0;
        for (const FormItem& item : row) {
            const bool isLast = &item + 1 == row.end();
            const int span = isLast ? static_cast<int>(columns) - column : 1;
            if (auto* const text = std::get_if<std::string>(&item))
                grid->addWidget(NewLabel(*text, NextControl(row, item)), rowIndex, column, 1, span);
            else if (auto* const inner = std::get_if<QLayout*>(&item))
                grid->addLayout(*inner, rowIndex, column, 1, span);
            else if (auto* const control = std::get_if<QWidget*>(&item))
                grid->addWidget(*control, rowIndex, column, 1, span);
            else
                grid->setColumnStretch(column, 1);
            ++column;
        }
        ++rowIndex;
    }
    return grid;
}

QWidget* Form::Group(int id, const std::string& title, const FormItem& item) {
    auto* const box = new QGroupBox(QString::fromStdString(title), &window);
    auto* const layout = std::get_if<QLayout*>(&item);
    box->setLayout(layout ? *layout : Column({item}));
    if (id != 0)
        AddControl(id, *box);
    return box;
}

QWidget* Form::Explanation(const std::string& text) {
    auto* const label = new QLabel(QString::fromStdString(text));
    label->setWordWrap(true);
    label->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
    return label;
}

void Form::Bind(int id, std::string& text) {
    QWidget& control = RequireText(id);
    bindings.push_back({[&] {
                            text = GetTypedText(control);
                            return true;
                        },
                        [&] { SetControlText(control, text); }});
}

void Form::Bind(int id, bool& checked) {
    auto& button = Require<QAbstractButton>(id);
    bindings.push_back({[&] {
                            checked = button.isChecked();
                            return true;
                        },
                        [&] { button.setChecked(checked); }});
}

void Form::BindChoice(std::initializer_list<int> ids, int& index) {
    std::vector<QAbstractButton*> buttons;
    for (const int id : ids)
        buttons.push_back(&Require<QAbstractButton>(id));
    const auto read = [buttons, &index] {
        const auto on = std::ranges::find_if(buttons, &QAbstractButton::isChecked);
        index = on == buttons.end() ? -1 : static_cast<int>(on - buttons.begin());
        return true;
    };
    const auto write = [buttons, &index] {
        for (int i = 0; i < static_cast<int>(buttons.size()); ++i)
            buttons[i]->setChecked(i == index);
    };
    bindings.push_back({read, write});
}

template <class Value>
void Form::BindNumber(int id, std::function<Value()> get, std::function<void(Value)> set, Value lowest, Value highest) {
    QWidget& control = RequireText(id);
    const auto read = [=, this, &control, set = std::move(set)] {
        const auto number = ParseNumber<Value>(GetControlText(control));
        if (!number || !(*number >= lowest && *number <= highest))
            return !control.isEnabled() || Refuse(id, DescribeRange(lowest, highest));
        set(*number);
        return true;
    };
    const auto write = [&control, get = std::move(get)] { SetControlText(control, FormatNumber(get())); };
    bindings.push_back({read, write});
}

template void Form::BindNumber(int, std::function<std::int64_t()>, std::function<void(std::int64_t)>, std::int64_t,
                               std::int64_t);
template void Form::BindNumber(int, std::function<float()>, std::function<void(float)>, float, float);
template void Form::BindNumber(int, std::function<double()>, std::function<void(double)>, double, double);

void Form::OnClick(int id, std::function<void()> handler) {
    QObject::connect(&Require<QAbstractButton>(id), &QAbstractButton::clicked, &window,
                     Guarded([handler = std::move(handler)] { handler(); }));
}

void Form::Enable(std::initializer_list<int> ids, bool enable) {
    for (const int id : ids)
        Require(id).setEnabled(enable);
}

void Form::FillCombo(int id, const std::vector<std::pair<std::string, int>>& entries, int chosen) {
    auto& combo = Require<QComboBox>(id);
    combo.clear();
    for (const auto& [text, value] : entries) {
        combo.addItem(QString::fromStdString(text), value);
        combo.setItemData(combo.count() - 1, QString::fromStdString(text), Qt::ToolTipRole);
    }
    combo.setCurrentIndex(combo.findData(chosen));
}

std::optional<int> Form::GetChosen(int id) const {
    const QVariant value = Require<QComboBox>(id).currentData();
    return value.isValid() ? std::optional(value.toInt()) : std::nullopt;
}

bool Form::BrowseInto(int id, FileDialogKind kind, const std::string& title) {
    auto& edit = Require<QLineEdit>(id);
    const auto chosen = ShowFileDialog({.kind = kind, .title = title, .start = GetControlText(edit)});
    if (chosen)
        SetControlText(edit, *chosen);
    return chosen.has_value();
}

bool Form::Refuse(int id, const std::string& reason) {
    QWidget& control = Require(id);
    control.setFocus();
    const auto* const list = qobject_cast<QComboBox*>(&control);
    if (auto* const edit = list ? list->lineEdit() : qobject_cast<QLineEdit*>(&control))
        edit->selectAll(); // what is typed next takes its place
    qDeleteAll(control.window()->findChildren<FieldNote*>());
    new FieldNote(control, reason);
    return false;
}

void Form::AddControl(int id, QWidget& control) {
    if (FindControl(id))
        throw std::logic_error("The dialog has two controls " + std::to_string(id) + ".");
    controls[id] = &control;
    if (auto* const combo = qobject_cast<QComboBox*>(&control))
        QObject::connect(combo, &QComboBox::currentTextChanged, combo, &QWidget::setToolTip); // it may be cut off
    OnNewControl(id, control);
}

QWidget* Form::FindControl(int id) const {
    const auto found = controls.find(id);
    return found == controls.end() ? nullptr : found->second.data();
}

} // namespace platform
