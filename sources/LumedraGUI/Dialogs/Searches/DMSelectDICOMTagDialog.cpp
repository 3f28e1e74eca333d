#include "LumedraGUI/Dialogs/Searches/DMSelectDICOMTagDialog.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "Platform/Dialogs/ControlText.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <QListWidget>

DMSelectDICOMTagDialog::DMSelectDICOMTagDialog(QWidget* parent)
    : Dialog("Select DICOM Tag", parent), names(New<QListWidget>(5705)) {
    SetContent(names);
    names->setWordWrap(true);
    names->setMinimumHeight(20 * names->fontMetrics().lineSpacing());
    for (const int kind : {0, 1}) // the more common ones come first
        for (const DMDicomTag* const tag :
             DMPACSMetaModel::GetInstance().GetTagDefinitionsByKind(level::WorkList, kind))
            (new QListWidgetItem(QString::fromStdString(tag->name), names))->setData(Qt::UserRole, tag->tag);
    names->setCurrentRow(0);
}

std::string DMSelectDICOMTagDialog::GetSelectedTagName() const {
    return platform::GetControlText(*names);
}

std::uint32_t DMSelectDICOMTagDialog::GetSelectedTag() const {
    return names->currentItem()->data(Qt::UserRole).toUInt();
}
