#pragma once

#include "ReportListControl/CReportView.h"

#include <vector>

class DMDicomTreeElement;
class DMLumedraDoc;

// The studies of the patients whom the last query has found. A click selects one, Ctrl and Shift add others of the same
// patient.
class WorkListView : public CReportView, private ReportListener {
public:
    WorkListView(const platform::CreateContext& context, QWidget* parent);

    void OnUpdate(View* sender, int hint, platform::Payload* payload) override;

private:
    void ShowStudies();
    void ForgetStudiesBelow(const DMDicomTreeElement& ancestor);
    void MarkSelectedStudies();
    std::vector<int> KeepOnePatientSelected(); // the items that are selected then
    bool HasSelectedPatient(const std::vector<int>& items) const;
    void OnSelectionDone() override;

    DMLumedraDoc& document;
    std::vector<DMDicomTreeElement*> studies; // by the items of the list
};
