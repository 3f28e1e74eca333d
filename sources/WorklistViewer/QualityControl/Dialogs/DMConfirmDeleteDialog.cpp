#include "WorklistViewer/QualityControl/Dialogs/DMConfirmDeleteDialog.h"

#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"
#include "WorklistViewer/QualityControl/Dialogs/DescribeImages.h"
#include "WorklistViewer/QualityControl/Dialogs/DescribeReading.h"
#include "WorklistViewer/QualityControl/Dialogs/ElementTable.h"

#include <QLabel>

DMConfirmDeleteDialog::DMConfirmDeleteDialog(DMQCActionDelete& action, const std::string& people, QWidget* parent)
    : Dialog("Confirm Delete", parent) {
    const DMQCAction::Images sources = action.PrepareImageList();
    const std::vector<DMDicomTreeElement*> images(sources.begin(), sources.end());
    auto* const table = New<ElementTable>(20500);
    table->setSelectionMode(QAbstractItemView::NoSelection);
    table->SetElements(images);
    const std::string consequence = DescribeImages(images) + " will be deleted from " +
                                    action.GetArchiveLocation().GetName() + " and cannot be brought back." +
                                    DescribeReading(action);
    SetContent(Column({New<QLabel>(20600, action.GetHint() + people + "\n\n" + consequence), table}));
}
