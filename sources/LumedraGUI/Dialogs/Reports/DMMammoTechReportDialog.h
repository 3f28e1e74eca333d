#pragma once

#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"
#include "Reporting/MammoTechReport.h"

class QPainter;
class QPrinter;

// What the technician of a mammography has seen on the breasts: findings, markers on a drawing, comments.
class DMMammoTechReportDialog : public ReportDialog {
public:
    DMMammoTechReportDialog(DMLumedraDoc& document, const DMImage& image, QWidget* parent);
    DMMammoTechReportDialog(MammoTechReport report, DMLumedraDoc& document, const DMImage& image); // to be read

private:
    bool PreTranslateKey(QKeyEvent& event) override;
    QLayout* NewContent();
    void MakeReadOnly();
    void OnPrint();
    void Draw(QPrinter& printer, QPainter& painter);
    bool IsComplete() override;
    std::vector<std::string> GetContent() const override { return {report.Compose()}; }

    MammoTechReport report;
    // For the sheet of paper
    const std::string heading;
    const std::string subject; // the patient and study
};
