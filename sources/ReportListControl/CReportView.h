#pragma once

#include "Platform/Windows/View.h"
#include "ReportListControl/CReportCtrl.h"

// A view that consists of a report list.
class CReportView : public platform::View {
    Q_OBJECT

public:
    CReportView(const platform::CreateContext& context, QWidget* parent, std::unique_ptr<CReportCtrl> reportCtrl);

    virtual CReportCtrl& GetReportCtrl() { return *list; }

private:
    CReportCtrl* const list;
};
