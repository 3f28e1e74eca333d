#include "Platform/Form.h"

#include "Platform/ControlText.h"
#include "Platform/MessageBox.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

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

std::optional<std::int64_t> ParseNumber(std::string text) {
    std::erase(text, ' ');
    std::int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return number;
}

void RefuseNumber(QWidget& control, std::int64_t lowest, std::int64_t highest) {
    ShowMessageBox("Please enter a whole number between " + std::to_string(lowest) + " and " + std::to_string(highest) +
                   ".");
    control.setFocus();
    if (auto* const edit = qobject_cast<QLineEdit*>(&control))
        edit->selectAll();
}

} // namespace

template <class Widget>
Widget& Form::Require(int id) const {
    if (auto* const control = Control<Widget>(id))
        return *control;
    throw std::logic_error("The dialog has no control " + std::to_string(id) + " of this kind.");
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
    // Controls that do not grow stay together at the top when there is more room than they need.
    for (QLayout* inner : window.findChildren<QLayout*>()) {
        if (inner != layout && !inner->expandingDirections().testFlag(Qt::Vertical))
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

void Form::Bind(int id, std::string& text) {
    QWidget& control = Require(id);
    bindings.push_back({[&] {
                            text = GetControlText(control);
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

void Form::BindNumber(int id, std::function<std::int64_t()> get, std::function<void(std::int64_t)> set,
                      std::int64_t lowest, std::int64_t highest) {
    QWidget& control = Require(id);
    const auto read = [&control, set = std::move(set), lowest, highest] {
        const auto number = ParseNumber(GetControlText(control));
        if (!number || *number < lowest || *number > highest) {
            RefuseNumber(control, lowest, highest);
            return false;
        }
        set(*number);
        return true;
    };
    const auto write = [&control, get = std::move(get)] { SetControlText(control, std::to_string(get())); };
    bindings.push_back({read, write});
}

void Form::AddControl(int id, QWidget& control) {
    controls[id] = &control;
    OnNewControl(id, control);
}

QWidget* Form::FindControl(int id) const {
    const auto found = controls.find(id);
    return found == controls.end() ? nullptr : found->second.data();
}

} // namespace platform
