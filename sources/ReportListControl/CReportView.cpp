#include "ReportListControl/CReportView.h"

#include <QVBoxLayout>

CReportView::CReportView(const platform::CreateContext& context, QWidget* parent,
                         std::unique_ptr<CReportCtrl> reportCtrl)
    : View(context, parent), list(reportCtrl.release()) {
    auto* const layout = new QVBoxLayout(this); // which makes the list a child of the view
    layout->setContentsMargins({});
    layout->addWidget(list);
    setFocusProxy(list);
}
