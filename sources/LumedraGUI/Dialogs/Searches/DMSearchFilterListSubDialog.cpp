#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Drawing/Picture.h"

#include <QCoreApplication>
#include <QListWidget>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QStyledItemDelegate>
#include <QToolButton>

namespace {

// Enter ends the typing alone, and not the dialog. The Tab key goes on, too, as in any other field.
class EntryDelegate : public QStyledItemDelegate {
public:
    explicit EntryDelegate(QListWidget& list) : QStyledItemDelegate(&list), list(list) {}

private:
    bool eventFilter(QObject* editor, QEvent* event) override {
        const auto* const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const bool isTab = key && (key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab);
        if (!isTab && !(key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)))
            return QStyledItemDelegate::eventFilter(editor, event);
        emit commitData(static_cast<QWidget*>(editor));
        emit closeEditor(static_cast<QWidget*>(editor));
        if (isTab)
            QCoreApplication::postEvent(&list, key->clone());
        return true;
    }

    QListWidget& list;
};

} // namespace

DMSearchFilterListSubDialog::DMSearchFilterListSubDialog(QWidget& place, const std::vector<std::string>& values)
    : DMSearchFilterSubDialog(place), list(New<QListWidget>(5719)) {
    const auto newButton = [this](int id, unsigned picture, const char* toolTip, auto handler) {
        auto* const button = New<QToolButton>(id);
        button->setIcon(platform::Picture(picture).GetIcon());
        button->setToolTip(toolTip);
        button->setAutoRaise(true);
        OnClick(id, [this, handler] { (this->*handler)(); });
        return button;
    };
    using List = DMSearchFilterListSubDialog;
    QLayout* const buttons = Row({platform::Stretch(), newButton(5517, 5000, "New", &List::StartNewEntry),
                                  newButton(5528, 5001, "Delete", &List::DeleteSelectedEntries),
                                  newButton(5545, 5003, "Move up", &List::MoveSelectedUp),
                                  newButton(5532, 5002, "Move down", &List::MoveSelectedDown)});
    SetContent(Column({buttons, list}));

    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setItemDelegate(new EntryDelegate(*list));
    list->viewport()->installEventFilter(this);
    connect(list->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, platform::Guarded([this] { TidyUp(); }),
            Qt::QueuedConnection);
    SetValues(values);
}

void DMSearchFilterListSubDialog::SetValues(const std::vector<std::string>& values) {
    list->clear();
    for (const std::string& value : values)
        if (!value.empty())
            Append(value);
}

std::vector<std::string> DMSearchFilterListSubDialog::GetValues() const {
    std::vector<std::string> values;
    for (int row = 0; row < list->count(); ++row)
        if (const QString text = list->item(row)->text(); !text.isEmpty())
            values.push_back(text.toStdString());
    return values;
}

void DMSearchFilterListSubDialog::Append(const std::string& text) {
    auto* const entry = new QListWidgetItem(QString::fromStdString(text), list);
    entry->setFlags(entry->flags() | Qt::ItemIsEditable);
}

void DMSearchFilterListSubDialog::StartNewEntry() {
    Append({});
    list->setFocus();
    list->setCurrentRow(list->count() - 1, QItemSelectionModel::ClearAndSelect);
    list->editItem(list->currentItem());
}

void DMSearchFilterListSubDialog::DeleteSelectedEntries() {
    qDeleteAll(list->selectedItems());
}

// A block that has reached the end stays there.
void DMSearchFilterListSubDialog::MoveSelected(int step) {
    std::vector<int> rows;
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->isSelected())
            rows.push_back(row);
    if (step > 0)
        std::ranges::reverse(rows);
    for (const int row : rows) {
        const QListWidgetItem* const neighbour = list->item(row + step);
        if (!neighbour || neighbour->isSelected())
            continue;
        QListWidgetItem* const entry = list->takeItem(row);
        list->insertItem(row + step, entry);
        entry->setSelected(true);
    }
    list->setFocus();
}

// After the user has typed: an entry without a text goes.
void DMSearchFilterListSubDialog::TidyUp() {
    for (int row = list->count() - 1; row >= 0; --row) {
        QListWidgetItem* const entry = list->item(row);
        entry->setText(entry->text().trimmed());
        if (entry->text().isEmpty() && !list->isPersistentEditorOpen(entry))
            delete entry;
    }
}

// A double click below the entries makes a new one.
bool DMSearchFilterListSubDialog::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::MouseButtonDblClick || list->itemAt(static_cast<QMouseEvent*>(event)->pos()))
        return DMSearchFilterSubDialog::eventFilter(object, event);
    StartNewEntry();
    return true;
}

std::vector<std::string> ModalityListSubDialog::GetValues() const {
    static const QRegularExpression separators("\\W+");
    std::vector<std::string> modalities;
    for (const std::string& line : DMSearchFilterListSubDialog::GetValues())
        for (const QString& modality : QString::fromStdString(line).toUpper().split(separators, Qt::SkipEmptyParts))
            modalities.push_back(modality.toStdString());
    return modalities;
}
