#include "LumedraGUI/Dialogs/EditList.h"

#include "LumedraGUI/Dialogs/DMGenericListingDialog.h"

void EditList(const EditableList& list, QWidget* parent) {
    std::string selected;
    int result = platform::IDOK;
    do {
        DMGenericListingDialog dialog(list.caption, list.getNames(), list.getDescriptions(), selected, parent);
        result = dialog.DoModal();
        if (result == platform::IDCANCEL)
            return;
        std::ranges::for_each(dialog.GetDeletedNames(), list.remove);
        selected = dialog.GetSelectedName();
        if (result == DMGenericListingDialog::newResult)
            list.create();
        else if (result == DMGenericListingDialog::editResult)
            list.edit(selected);
    } while (result != platform::IDOK);
    if (list.onClose)
        list.onClose();
}
