#include "LumedraGUI/Dialogs/Common/EditList.h"

#include "LumedraGUI/Dialogs/Common/DMGenericListingDialog.h"

namespace {

// The object that the user has just made or renamed, else the one that was selected.
std::string FindNewName(const std::vector<std::string>& former, const std::vector<std::string>& names,
                        const std::string& selected) {
    const auto isNew = [&](const std::string& name) { return std::ranges::find(former, name) == former.end(); };
    const auto found = std::ranges::find_if(names, isNew);
    return found == names.end() ? selected : *found;
}

} // namespace

std::string EditList(const EditableList& list, QWidget* parent) {
    std::string selected, made;
    for (;;) {
        DMGenericListingDialog dialog(list.caption, list.getNames(), list.getDescriptions(), selected, parent,
                                      list.mayRemove);
        if (list.isReadOnly)
            dialog.MarkReadOnly();
        const int result = dialog.DoModal();
        if (result == platform::IDCANCEL)
            return made;
        std::ranges::for_each(dialog.GetDeletedNames(), list.remove);
        selected = dialog.GetSelectedName();
        const auto former = list.getNames();
        if (result == DMGenericListingDialog::newResult)
            list.create();
        else if (result == DMGenericListingDialog::editResult)
            list.edit(selected);
        else
            return made;
        const std::string name = FindNewName(former, list.getNames(), selected);
        if (name != selected && (result == DMGenericListingDialog::newResult || selected == made))
            made = name;
        selected = name;
    }
}
