#include "WorklistViewer/Lists/DMFieldChooserDlg.h"

#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportSubItemListCtrl.h"

#include <QLayout>

DMFieldChooserDlg::DMFieldChooserDlg(CReportCtrl& list, QWidget* parent) : Dialog("Field Chooser", parent) {
    constexpr QSize firstSize(260, 320);
    setWindowFlags(Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowCloseButtonHint);
    auto* const columns = New<CReportSubItemListCtrl>(5602);
    SetLayout(Column({columns}));
    list.AttachColumnChooser(columns);
    resize(firstSize);
}
