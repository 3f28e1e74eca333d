#include "LumedraGUI/Dialogs/Archives/DMSelectDataBaseLocationDialog.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"

#include <QListWidget>

DMSelectDataBaseLocationDialog::DMSelectDataBaseLocationDialog(const std::string& caption, const std::string& question,
                                                               const std::vector<std::string>& names,
                                                               const std::string& chosenName, QWidget* parent)
    : Dialog(caption, parent), list(New<QListWidget>(5711)) {
    SetContent(Column({question, list}));
    list->setWordWrap(true); // long names are seen whole
    for (const std::string& name : names)
        list->addItem(QString::fromStdString(name));
    platform::SetControlText(*list, chosenName);
    if (chosenName.empty()) {
        // The focus makes an entry the current one, but chooses none.
        const auto allowOK = [this] { Enable({platform::IDOK}, !list->selectedItems().isEmpty()); };
        connect(list, &QListWidget::itemSelectionChanged, this, allowOK);
        allowOK();
    }
    connect(list, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] {
                if (!IsReadOnly())
                    OnOK();
            }));
}

std::string DMSelectDataBaseLocationDialog::GetChosenName() const {
    return platform::GetControlText(*list);
}
