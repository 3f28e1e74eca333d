#pragma once

#include "ReportListControl/CReportCtrl.h"

// A report list whose columns together are as wide as the window around it. It keeps the sort column with the layout.
class DMAutoColumnResizeReportCtrl : public CReportCtrl {
    Q_OBJECT

public:
    using CReportCtrl::CReportCtrl;

    void SetTargetWidth(int width); // only above 0
    bool FitLastColumn();           // false when nothing had to change

    int ActivateColumn(int definition, int position) override;

protected:
    ReportLayout GetLayout() const override;
    void ApplyLayout(const ReportLayout& layout) override;
    void OnColumnDroppedOff(int definition) override;

private:
    int GetRoom(int definition) const; // that the other columns leave

    int targetWidth = 250;
};
