#include "LumedraGUI/Dialogs/Searches/DMSubDialogPredefinedList.h"

#include <QListWidget>

DMSubDialogPredefinedList::DMSubDialogPredefinedList(QWidget& place, const std::vector<std::string>& texts,
                                                     Choice choice)
    : DMSearchFilterSubDialog(place), list(New<QListWidget>(5751)) {
    SetContent(list);
    for (const std::string& text : texts)
        list->addItem(QString::fromStdString(text));
    if (choice == Choice::Several)
        list->setSelectionMode(QAbstractItemView::MultiSelection);
}

void DMSubDialogPredefinedList::SetValues(const std::vector<std::string>& values) {
    list->clearSelection();
    for (int row = 0; row < list->count(); ++row) {
        const auto isShownHere = [text = list->item(row)->text()](const std::string& value) {
            return text.compare(QString::fromStdString(value), Qt::CaseInsensitive) == 0;
        };
        if (std::ranges::none_of(values, isShownHere))
            continue;
        list->setCurrentRow(row, QItemSelectionModel::Select);
        if (list->selectionMode() == QAbstractItemView::SingleSelection)
            return;
    }
}

std::vector<std::string> DMSubDialogPredefinedList::GetValues() const {
    std::vector<std::string> values;
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->isSelected())
            values.push_back(list->item(row)->text().toStdString());
    return values;
}

void DMSubDialogPredefinedList::StartTyping() {
    list->setFocus();
}
