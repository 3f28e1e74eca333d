#pragma once

#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"

// The radiologist's report of a mammography: a class for each breast, and what is to follow.
class DMMammoReportTemplateDialog : public ReportDialog {
public:
    DMMammoReportTemplateDialog(DMLumedraDoc& document, const DMImage& image, QWidget* parent);

private:
    QLayout* NewClassification();
    bool IsComplete() override;
    std::vector<std::string> GetContent() const override;

    const std::string onlySide; // "R" or "L" when the study has images of one breast alone
};
