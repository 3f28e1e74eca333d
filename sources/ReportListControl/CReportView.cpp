#include "ReportListControl/CReportView.h"

#include <QVBoxLayout>

CReportView::CReportView(const platform::CreateContext& context, QWidget* parent, DWORD reportStyle)
    : View(context, parent), list(new CReportCtrl(this, reportStyle)) {
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(list);
    setFocusProxy(list);
}
