#include "LumedraGUI/Dialogs/DMSearchFilterEditDialog.h"

#include "Platform/StringTable.h"
#include "Platform/TextCase.h"
#include "Platform/TextIds.h"

#include <QLineEdit>

#include <algorithm>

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
    DMDicomAttributesEditDialog::OnInitDialog();
    WriteControls();
    Control<QLineEdit>(nameEdit)->selectAll();
    return true;
}

void DMSearchFilterEditDialog::OnOK() {
    if (!ReadControls())
        return;
    if (name.empty())
        return (void)Refuse(nameEdit, "Please enter a name.");
    if (std::ranges::find(otherNames, platform::ToLower(name), platform::ToLower) != otherNames.end())
        return (void)Refuse(nameEdit, platform::LoadString(text::NameInUse));
    DMDicomAttributesEditDialog::OnOK();
}

DMSearchFilter DMSearchFilterEditDialog::GetSearchFilter() const {
    DMSearchFilter edited = filter;
    edited.SetName(name);
    edited.SetAttributes(GetCollection().GetAttributes());
    return edited;
}
