#include "ImageViewer/Dialogs/DMModalityListDialog.h"

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"
#include "Platform/Texts/TextCase.h"

#include <QLabel>

DMModalityListDialog::DMModalityListDialog(const std::string& caption, const std::string& explanation,
                                           const std::vector<std::string>& modalities, QWidget* parent)
    : Dialog(caption, parent) {
    auto* const place = new QWidget(this);
    list = new DMSearchFilterListSubDialog(*place, modalities);
    list->show();
    SetContent(Column({explanation, place}));
}

std::vector<std::string> DMModalityListDialog::GetModalities() const {
    std::vector<std::string> modalities = list->GetValues();
    std::ranges::transform(modalities, modalities.begin(), [](const auto& text) { return platform::ToUpper(text); });
    return modalities;
}
