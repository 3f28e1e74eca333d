#include "LumedraGUI/Dialogs/Common/DMGenericListingDialog.h"

#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>

DMGenericListingDialog::DMGenericListingDialog(const std::string& caption, std::vector<std::string> names,
                                               std::vector<std::string> descriptions, const std::string& selectedName,
                                               QWidget* parent, std::function<bool(const std::string&)> mayDelete)
    : Dialog(caption, parent),
      names(std::move(names)),
      descriptions(std::move(descriptions)),
      mayDelete(std::move(mayDelete)),
      list(New<QListWidget>(5705)) {
    auto* const buttons = Column({New<QPushButton>(5734, "&New"), New<QPushButton>(5695, "&Edit"),
                                  New<QPushButton>(5632, "&Delete"), platform::Stretch()});
    auto* const description = New<QPlainTextEdit>(5659);
    description->setReadOnly(true);
    description->setTabChangesFocus(true);
    description->setFixedHeight(6 * description->fontMetrics().lineSpacing());
    list->setWordWrap(true); // long names are seen whole
    SetContent(Column({Group("Listed objects:", Row({list, buttons})), Group(5923, "Info:", description)}),
               {{platform::IDOK, "&Close"}});

    for (const std::string& name : this->names)
        list->addItem(QString::fromStdString(name));
    connect(list, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowSelection(); }));
    connect(list, &QListWidget::itemDoubleClicked, this, platform::Guarded([this] { Edit(); }));
    OnClick(5734, [this] { EndDialog(newResult); });
    OnClick(5695, [this] { Edit(); });
    OnClick(5632, [this] { Delete(); });

    const auto selected = std::ranges::find(this->names, selectedName);
    list->setCurrentRow(selected == this->names.end() ? 0 : static_cast<int>(selected - this->names.begin()));
    ShowSelection();
}

std::string DMGenericListingDialog::GetSelectedName() const {
    return platform::GetControlText(*list);
}

void DMGenericListingDialog::ShowSelection() {
    const int row = list->currentRow();
    const bool isSelected = row >= 0;
    Enable({5695, 5632}, isSelected && !IsReadOnly());
    platform::SetControlText(*Control(5923), isSelected ? names.at(static_cast<std::size_t>(row))
                                                        : platform::LoadString(text::NoSelection));
    platform::SetControlText(*Control(5659), isSelected ? descriptions.at(static_cast<std::size_t>(row))
                                                        : platform::LoadString(text::NoInformation));
}

void DMGenericListingDialog::Edit() {
    if (list->currentRow() >= 0 && !IsReadOnly())
        EndDialog(editResult);
}

// The next one is selected then.
void DMGenericListingDialog::Delete() {
    const int row = list->currentRow();
    if (row < 0 || (mayDelete && !mayDelete(GetSelectedName())))
        return;
    deletedNames.push_back(GetSelectedName());
    delete list->takeItem(row);
    names.erase(names.begin() + row);
    descriptions.erase(descriptions.begin() + row);
    ShowSelection();
}
