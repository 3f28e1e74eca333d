#include "ImageViewer/Dialogs/DMModalityListDialog.h"

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"

#include <QLabel>

DMModalityListDialog::DMModalityListDialog(const std::string& caption, const std::string& explanation,
                                           const std::vector<std::string>& modalities, QWidget* parent)
    : Dialog(caption, parent) {
    auto* const place = new QWidget(this);
    list = new ModalityListSubDialog(*place, modalities);
    list->show();
    SetContent(Column({explanation, place}));
}

std::vector<std::string> DMModalityListDialog::GetModalities() const {
    return list->GetValues();
}
