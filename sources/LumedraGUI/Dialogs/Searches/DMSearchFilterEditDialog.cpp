#include "LumedraGUI/Dialogs/Searches/DMSearchFilterEditDialog.h"

#include "LumedraGUI/Dialogs/Common/FieldChecks.h"

#include <QLineEdit>

namespace {

constexpr int nameEdit = 5669;

}

DMSearchFilterEditDialog::DMSearchFilterEditDialog(const DMSearchFilter& filter, std::vector<std::string> otherNames,
                                                   QWidget* parent)
    : DMDicomAttributesEditDialog(filter, parent),
      filter(filter),
      otherNames(std::move(otherNames)),
      name(filter.GetName()) {
    SetCaption("Search Filter Edit - " + name);
    SetContent(Column({Row({"Search Filter &Name:", New<QLineEdit>(nameEdit)}), Row({NewLists(), NewValuePlace()})}));
    Bind(nameEdit, name);
}

bool DMSearchFilterEditDialog::OnInitDialog() {
    ListValues();
    WriteControls();
    Control<QLineEdit>(nameEdit)->selectAll();
    return true;
}

void DMSearchFilterEditDialog::OnOK() {
    if (ReadControls() && Accept(nameEdit, CheckName(name, otherNames)))
        DMDicomAttributesEditDialog::OnOK();
}

DMSearchFilter DMSearchFilterEditDialog::GetSearchFilter() const {
    DMSearchFilter edited = filter;
    edited.SetName(name);
    edited.SetAttributes(GetCollection().GetAttributes());
    return edited;
}
