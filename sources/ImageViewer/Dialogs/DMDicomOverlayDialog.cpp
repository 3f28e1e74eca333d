#include "ImageViewer/Dialogs/DMDicomOverlayDialog.h"

#include "DicomDataModel/DataSets/DMDicomTag.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/StyleDialogs.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "StudyDataModel/Looks/DMDicomOverlayMetaModel.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSignalBlocker>
#include <QSpinBox>

using platform::Guarded;

namespace {

enum Controls {
    nameEdit = 6201,
    itemList = 6301,
    newItem,
    deleteItem,
    moveUp,
    moveDown,
    group,
    ungroup,
    fields,
    attribute,
    prefix,
    suffix,
    format,
    horizontal,
    vertical,
    alignment,
    fontButton,
    colourButton,
    outline,
    opaque,
    extended,
    roundOff,
    precision
};

constexpr std::pair<int, std::string DMDicomOverlayData::*> texts[] = {{prefix, &DMDicomOverlayData::prefix},
                                                                       {suffix, &DMDicomOverlayData::suffix},
                                                                       {format, &DMDicomOverlayData::formatString}};
constexpr std::pair<int, bool DMDicomOverlayData::*> flags[] = {{outline, &DMDicomOverlayData::fontOutline},
                                                                {opaque, &DMDicomOverlayData::opaque},
                                                                {extended, &DMDicomOverlayData::extended},
                                                                {roundOff, &DMDicomOverlayData::roundedOff}};
constexpr std::pair<int, float DMDicomOverlayData::*> places[] = {{horizontal, &DMDicomOverlayData::x},
                                                                  {vertical, &DMDicomOverlayData::y}};

std::string GetAttributeName(std::uint32_t tag) {
    return DMDicomOverlayMetaModel::GetInstance().GetTagName(tag).value_or("");
}

std::vector<std::pair<std::string, int>> GetAttributes() {
    std::vector<std::pair<std::string, int>> attributes;
    for (const DMDicomTag* const tag : DMDicomOverlayMetaModel::GetInstance().GetTagDefinitions(level::WorkList))
        attributes.emplace_back(tag->name, static_cast<int>(tag->tag));
    std::ranges::sort(attributes);
    return attributes;
}

// Takes both decimal signs. The toolkit leaves out the one that the desktop's language does not have: 3,5 became 35.
class PercentEdit : public QDoubleSpinBox {
public:
    explicit PercentEdit(QWidget* parent) : QDoubleSpinBox(parent) {
        setRange(0, 100);
        setSuffix(" %");
    }

private:
    QValidator::State validate(QString& text, int& cursor) const override {
        const QString sign = locale().decimalPoint();
        text.replace('.', sign).replace(',', sign);
        return QDoubleSpinBox::validate(text, cursor);
    }
};

QIcon MakeSwatch(COLORREF color) {
    constexpr int side = 16;
    QPixmap swatch(side, side);
    swatch.fill(platform::ToQColor(color));
    return swatch;
}

} // namespace

DMDicomOverlayDialog::DMDicomOverlayDialog(const DMDicomOverlayConfiguration& edited,
                                           std::vector<std::string> otherNames, QWidget* parent)
    : Dialog("DICOM Overlay", parent),
      otherNames(std::move(otherNames)),
      configuration(edited),
      name(edited.GetName()) {
    SetContent(Column({
        Row({"N&ame:", New<QLineEdit>(nameEdit)}),
        Row({Group("Texts", NewList()), Group(fields, "Selected Text", NewFields())}),
    }));
    Bind(nameEdit, name);
    FollowFields();
    ListItems();
    SelectRow(0);
}

QLayout* DMDicomOverlayDialog::NewList() {
    list = New<QListWidget>(itemList);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    QLayout* const buttons = Grid({
        {New<QPushButton>(newItem, "&New"), New<QPushButton>(deleteItem, "&Delete")},
        {New<QPushButton>(moveUp, "&Up"), New<QPushButton>(moveDown, "Do&wn")},
        {New<QPushButton>(group, "&Group"), New<QPushButton>(ungroup, "Ung&roup")},
    });
    Control(group)->setToolTip("The selected texts move together from now on.");
    OnClick(newItem, [this] { AddItem(); });
    OnClick(deleteItem, [this] { DeleteItem(); });
    OnClick(moveUp, [this] { MoveInList(-1); });
    OnClick(moveDown, [this] { MoveInList(1); });
    OnClick(group, [this] { KeepTogether(); });
    OnClick(ungroup, [this] { LetGo(); });
    connect(list, &QListWidget::currentRowChanged, this, Guarded([this] { ShowItem(); }));
    connect(list, &QListWidget::itemSelectionChanged, this, Guarded([this] { SelectGroups(); }));
    return Column({list, buttons});
}

QLayout* DMDicomOverlayDialog::NewFields() {
    QLayout* const content = Grid({
        {"Attri&bute:", New<QComboBox>(attribute)},
        {"&Prefix:", New<QLineEdit>(prefix)},
        {"Suffi&x:", New<QLineEdit>(suffix)},
        {"For&mat:", New<QLineEdit>(format)},
        {"From the &left:", New<PercentEdit>(horizontal)},
        {"From the &top:", New<PercentEdit>(vertical)},
        {"Al&ignment:", New<QComboBox>(alignment)},
        {"&Font:", New<QPushButton>(fontButton)},
        {"&Colour:", New<QPushButton>(colourButton)},
        {New<QCheckBox>(outline, "&Outline"), New<QCheckBox>(opaque, "Opa&que")},
        {New<QCheckBox>(extended, "&Extended")},
        {New<QCheckBox>(roundOff, "Round off"), Row({"Precision:", New<QSpinBox>(precision)})},
    });
    FillCombo(attribute, GetAttributes(), 0);
    FillCombo(alignment,
              {{"Left", static_cast<int>(TextAlignment::Left)},
               {"Centred", static_cast<int>(TextAlignment::Centered)},
               {"Right", static_cast<int>(TextAlignment::Right)}},
              0);
    constexpr int mostDigits = 16; // of a decimal value
    Control<QSpinBox>(precision)->setRange(0, mostDigits);
    return content;
}

void DMDicomOverlayDialog::FollowFields() {
    for (const auto& [id, member] : texts)
        connect(Control<QLineEdit>(id), &QLineEdit::textEdited, this,
                Guarded([this, member = member](const QString& text) { GetItem()->*member = text.toStdString(); }));
    for (const auto& [id, member] : flags)
        OnClick(id, [this, id = id, member = member] {
            GetItem()->*member = Control<QCheckBox>(id)->isChecked();
            Enable({precision}, GetItem()->roundedOff);
        });
    for (const auto& [id, member] : places)
        connect(Control<QDoubleSpinBox>(id), &QDoubleSpinBox::valueChanged, this,
                Guarded([this, member = member](double percent) {
                    const float way = static_cast<float>(percent / 100) - GetItem()->*member;
                    member == &DMDicomOverlayData::x ? MoveOnImage(way, 0) : MoveOnImage(0, way);
                }));
    connect(Control<QSpinBox>(precision), &QSpinBox::valueChanged, this,
            Guarded([this](int digits) { GetItem()->roundOffDigits = digits; }));
    connect(Control<QComboBox>(attribute), &QComboBox::activated, this, Guarded([this] { ChangeAttribute(); }));
    connect(Control<QComboBox>(alignment), &QComboBox::activated, this,
            Guarded([this] { GetItem()->alignment = static_cast<TextAlignment>(GetChosen(alignment).value()); }));
    OnClick(fontButton, [this] { ChooseFont(); });
    OnClick(colourButton, [this] { ChooseColour(); });
}

void DMDicomOverlayDialog::OnOK() {
    if (!ReadControls())
        return;
    if (name.empty())
        return (void)Refuse(nameEdit, "Please enter a name.");
    if (std::ranges::find(otherNames, name) != otherNames.end())
        return (void)Refuse(nameEdit, "Another configuration has this name.");
    configuration.SetName(name);
    EndDialog(platform::IDOK);
}

// The list

DMDicomOverlayData* DMDicomOverlayDialog::GetItem() {
    const int row = list->currentRow();
    return row < 0 ? nullptr : &configuration.GetItems().at(static_cast<std::size_t>(row));
}

// The selection stays at its rows.
void DMDicomOverlayDialog::ListItems() {
    const auto& items = configuration.GetItems();
    while (list->count() > static_cast<int>(items.size()))
        delete list->takeItem(list->count() - 1);
    while (list->count() < static_cast<int>(items.size()))
        list->addItem("");
    for (int row = 0; const auto& item : items) {
        const int together = configuration.FindGroupOfTag(item.dicomTag);
        const std::string mark = together < 0 ? "" : " (group " + std::to_string(together + 1) + ")";
        list->item(row++)->setText(QString::fromStdString(GetAttributeName(item.dicomTag) + mark));
    }
    ShowItem();
}

void DMDicomOverlayDialog::SelectRow(int row) {
    list->setCurrentRow(std::min(row, list->count() - 1), QItemSelectionModel::ClearAndSelect);
    ShowItem();
}

void DMDicomOverlayDialog::ShowItem() {
    const DMDicomOverlayData* const item = GetItem();
    Enable({fields, deleteItem, moveUp, moveDown}, item);
    Enable({ungroup}, item && configuration.FindGroupOfTag(item->dicomTag) >= 0);
    if (!item)
        return;
    for (const auto& [id, member] : texts)
        Control<QLineEdit>(id)->setText(QString::fromStdString(item->*member));
    for (const auto& [id, member] : flags)
        Control<QCheckBox>(id)->setChecked(item->*member);
    for (const auto& [id, member] : places) {
        const QSignalBlocker silence(Control(id));
        Control<QDoubleSpinBox>(id)->setValue(100 * item->*member);
    }
    const QSignalBlocker silence(Control(precision));
    Control<QSpinBox>(precision)->setValue(item->roundOffDigits);
    Enable({precision}, item->roundedOff);
    const auto choose = [this](int id, int value) {
        Control<QComboBox>(id)->setCurrentIndex(Control<QComboBox>(id)->findData(value));
    };
    choose(attribute, static_cast<int>(item->dicomTag));
    choose(alignment, static_cast<int>(item->alignment));
    Control<QPushButton>(fontButton)
        ->setText(QString::fromStdString(platform::GetFaceName(item->font)) + ", " +
                  QString::number(std::abs(item->font.lfHeight)));
    Control<QPushButton>(colourButton)->setIcon(MakeSwatch(item->color));
}

// Below the present one
void DMDicomOverlayDialog::AddItem() {
    constexpr float lineHeight = 0.03F;
    const DMDicomOverlayData* const present = GetItem();
    DMDicomOverlayData added = present ? *present : DMDicomOverlayData(tag::PatientName);
    if (present)
        added.y = std::min(added.y + lineHeight, 1.0F);
    configuration.AddDicomOverlayData(added);
    ListItems();
    SelectRow(list->count() - 1);
    Control(attribute)->setFocus();
}

// What stands around a name would be wrong around a date.
void DMDicomOverlayDialog::ChangeAttribute() {
    DMDicomOverlayData& item = *GetItem();
    const auto chosen = static_cast<std::uint32_t>(GetChosen(attribute).value());
    if (chosen == item.dicomTag)
        return;
    configuration.RemoveDicomTagFromGroup(item.dicomTag);
    item.dicomTag = chosen;
    item.prefix.clear();
    item.suffix.clear();
    ListItems();
}

void DMDicomOverlayDialog::DeleteItem() {
    const int row = list->currentRow();
    configuration.GetItems().erase(configuration.GetItems().begin() + row);
    ListItems();
    SelectRow(row);
}

std::vector<int> DMDicomOverlayDialog::GetSelectedRows() const {
    std::vector<int> rows;
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->isSelected())
            rows.push_back(row);
    return rows;
}

void DMDicomOverlayDialog::MoveInList(int step) {
    auto& items = configuration.GetItems();
    std::vector<int> rows = GetSelectedRows();
    const int current = list->currentRow();
    if (rows.empty() || rows.front() + step < 0 || rows.back() + step >= list->count())
        return;
    if (step > 0)
        std::ranges::reverse(rows);
    for (const int row : rows)
        std::swap(items[static_cast<std::size_t>(row)], items[static_cast<std::size_t>(row + step)]);
    ListItems();
    SelectRow(current + step);
    for (const int row : rows)
        list->item(row + step)->setSelected(true);
}

void DMDicomOverlayDialog::MoveOnImage(float x, float y) {
    for (const int row : GetSelectedRows()) {
        DMDicomOverlayData& item = configuration.GetItems()[static_cast<std::size_t>(row)];
        item.x = std::clamp(item.x + x, 0.0F, 1.0F);
        item.y = std::clamp(item.y + y, 0.0F, 1.0F);
    }
}

// What is kept together

void DMDicomOverlayDialog::KeepTogether() {
    LetGo();
    int together = -1;
    for (const int row : GetSelectedRows()) {
        const std::uint32_t tag = configuration.GetItems()[static_cast<std::size_t>(row)].dicomTag;
        if (together < 0)
            together = configuration.AddGroup(tag);
        else
            configuration.AddDicomTagToGroup(together, tag);
    }
    ListItems();
}

void DMDicomOverlayDialog::LetGo() {
    for (const int row : GetSelectedRows())
        configuration.RemoveDicomTagFromGroup(configuration.GetItems()[static_cast<std::size_t>(row)].dicomTag);
    auto groups = configuration.GetGroups();
    std::erase_if(groups, [](const auto& each) { return each.GetTags().empty(); });
    configuration.SetGroups(std::move(groups));
    ListItems();
}

void DMDicomOverlayDialog::SelectGroups() {
    const auto& items = configuration.GetItems();
    const auto getGroup = [&](int row) {
        return configuration.FindGroupOfTag(items[static_cast<std::size_t>(row)].dicomTag);
    };
    const QSignalBlocker silence(list);
    for (const int selected : GetSelectedRows())
        for (int row = 0; row < list->count(); ++row)
            if (getGroup(row) >= 0 && getGroup(row) == getGroup(selected))
                list->item(row)->setSelected(true);
    Enable({group}, list->selectedItems().size() > 1);
}

// Looks

void DMDicomOverlayDialog::ChooseFont() {
    if (const auto chosen = platform::AskFont(GetItem()->font))
        GetItem()->font = *chosen;
    ShowItem();
}

void DMDicomOverlayDialog::ChooseColour() {
    if (const auto chosen = platform::AskColour(GetItem()->color))
        GetItem()->color = *chosen;
    ShowItem();
}
