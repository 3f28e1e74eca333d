#include "LumedraGUI/Dialogs/Searches/AttributeChoiceDialog.h"

#include "DicomDataModel/DataSets/DMDicomTag.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace {

constexpr int addButton = 5517, removeButton = 5538, valueGroup = 5979;

std::uint32_t GetTag(const QListWidgetItem& entry) {
    return entry.data(Qt::UserRole).toUInt();
}

void Append(QListWidget& list, const QString& name, std::uint32_t tag) {
    auto* const entry = new QListWidgetItem(name, &list);
    entry->setData(Qt::UserRole, tag);
}

// The Tab key goes from what stands before the place into the form.
void PutIntoTabOrder(const QWidget& form, const QWidget& place) {
    QWidget* previous = place.previousInFocusChain();
    while (previous->focusPolicy() == Qt::NoFocus)
        previous = previous->previousInFocusChain();
    for (QWidget* const control : form.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (control->focusPolicy() == Qt::NoFocus)
            continue;
        QWidget::setTabOrder(previous, control);
        previous = control;
    }
}

} // namespace

QLayout* AttributeChoiceDialog::NewLists() {
    QWidget* const left = Group("Available DICOM Types", available = New<QListWidget>(5635));
    QLayout* const between = Column({platform::Stretch(), New<QPushButton>(addButton, ">>"),
                                     New<QPushButton>(removeButton, "<<"), platform::Stretch()});
    QWidget* const right = Group("Selected DICOM Types", chosen = New<QListWidget>(5636));
    available->setWordWrap(true);
    chosen->setWordWrap(true);
    Control(addButton)->setToolTip("Add");
    Control(removeButton)->setToolTip("Remove");

    OnClick(addButton, [this] { AddAttribute(); });
    OnClick(removeButton, [this] { RemoveAttribute(); });
    connect(available, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { AddAttribute(); }));
    connect(chosen, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { RemoveAttribute(); }));
    connect(chosen, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowSelected(); }));
    // Not by the arrow keys, which have to stay in the list.
    connect(chosen, &QListWidget::itemClicked, this, platform::Guarded([this] { StartTyping(); }));
    return Row({left, between, right});
}

QWidget* AttributeChoiceDialog::NewValuePlace() {
    constexpr int widthInLetters = 40;
    place = New<QWidget>(5959);
    place->setMinimumWidth(widthInLetters * fontMetrics().averageCharWidth());
    auto* const text = new QLabel("Double-click a type on the left to add it. Its value is then entered here.");
    text->setWordWrap(true);
    text->setAlignment(Qt::AlignTop);
    text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    auto* const grid = new QGridLayout(place);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->addWidget(text, 0, 0);
    hint = text;
    return Group(valueGroup, "", place);
}

void AttributeChoiceDialog::ListAttributes(const std::vector<const DMDicomTag*>& candidates,
                                           const std::function<std::optional<Values>(std::uint32_t)>& getValues) {
    for (const DMDicomTag* const candidate : candidates) {
        const QString name = QString::fromStdString(candidate->name);
        if (const auto values = getValues(candidate->tag))
            Choose(name, candidate->tag).SetValues(*values);
        else
            Append(*available, name, candidate->tag);
    }
    constexpr int shownEntries = 21;
    available->setMinimumHeight(shownEntries * available->fontMetrics().lineSpacing());
    available->setCurrentRow(0);
    chosen->setCurrentRow(0);
    ShowSelected();
}

std::vector<std::uint32_t> AttributeChoiceDialog::GetChosenTags() const {
    std::vector<std::uint32_t> tags;
    for (int row = 0; row < chosen->count(); ++row)
        tags.push_back(GetTag(*chosen->item(row)));
    return tags;
}

std::uint32_t AttributeChoiceDialog::GetSelectedTag() const {
    return chosen->currentItem() ? GetTag(*chosen->currentItem()) : 0;
}

bool AttributeChoiceDialog::StartTyping() {
    const auto form = forms.find(GetSelectedTag());
    if (form == forms.end())
        return false;
    form->second->StartTyping();
    return true;
}

bool AttributeChoiceDialog::CheckValues() {
    for (int row = 0; row < chosen->count(); ++row) {
        DMSearchFilterSubDialog& form = *forms.at(GetTag(*chosen->item(row)));
        if (form.CheckValues())
            continue;
        chosen->setCurrentRow(row);
        return form.CheckValues(); // once more, where the user sees it
    }
    return true;
}

DMSearchFilterSubDialog& AttributeChoiceDialog::Choose(const QString& name, std::uint32_t tag) {
    DMSearchFilterSubDialog* const form = NewForm(tag, *place);
    forms[tag] = form;
    PutIntoTabOrder(*form, *place);
    Append(*chosen, name, tag);
    return *form;
}

void AttributeChoiceDialog::AddAttribute() {
    const std::unique_ptr<QListWidgetItem> entry(available->takeItem(available->currentRow()));
    if (!entry)
        return;
    Choose(entry->text(), GetTag(*entry)).ChooseUsual();
    chosen->setCurrentRow(chosen->count() - 1);
    StartTyping();
}

void AttributeChoiceDialog::RemoveAttribute() {
    const std::unique_ptr<QListWidgetItem> entry(chosen->takeItem(chosen->currentRow()));
    if (!entry)
        return;
    Append(*available, entry->text(), GetTag(*entry));
    delete forms.extract(GetTag(*entry)).mapped();
    OnRemoved(GetTag(*entry));
    ShowSelected();
}

void AttributeChoiceDialog::ShowSelected() {
    const std::uint32_t selected = GetSelectedTag();
    for (const auto& [tag, form] : forms)
        form->setVisible(tag == selected);
    hint->setVisible(selected == 0);
    platform::SetControlText(*Control(valueGroup), platform::GetControlText(*chosen));
    Enable({removeButton}, selected != 0);
    OnSelected();
}
