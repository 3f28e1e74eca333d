#include "ImageViewer/Dialogs/DMModalityListDialog.h"

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"

#include <QLabel>
#include <QRegularExpression>

DMModalityListDialog::DMModalityListDialog(const std::string& caption, const std::string& explanation,
                                           const std::vector<std::string>& modalities, QWidget* parent)
    : Dialog(caption, parent) {
    auto* const place = new QWidget(this);
    list = new DMSearchFilterListSubDialog(*place, modalities);
    list->show();
    SetContent(Column({explanation, place}));
}

// Several may be typed in one line.
std::vector<std::string> DMModalityListDialog::GetModalities() const {
    static const QRegularExpression separators("\\W+");
    std::vector<std::string> modalities;
    for (const std::string& line : list->GetValues())
        for (const QString& modality : QString::fromStdString(line).toUpper().split(separators, Qt::SkipEmptyParts))
            modalities.push_back(modality.toStdString());
    return modalities;
}
