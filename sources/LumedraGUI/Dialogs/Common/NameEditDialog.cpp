#include "LumedraGUI/Dialogs/Common/NameEditDialog.h"

#include "LumedraGUI/Dialogs/Common/FieldChecks.h"

#include <QLineEdit>

namespace {

constexpr int nameEdit = 5668;

}

NameEditDialog::NameEditDialog(const std::string& caption, const std::string& label, std::string name,
                               std::vector<std::string> otherNames, QWidget* parent)
    : Dialog(caption, parent), name(std::move(name)), otherNames(std::move(otherNames)) {
    SetContent(Row({label, New<QLineEdit>(nameEdit)}));
    constexpr int lettersOfName = 40;
    Control(nameEdit)->setMinimumWidth(lettersOfName * fontMetrics().averageCharWidth());
    Bind(nameEdit, this->name);
}

void NameEditDialog::OnOK() {
    if (ReadControls() && Accept(nameEdit, CheckName(name, otherNames)))
        EndDialog(platform::IDOK);
}
