#pragma once

#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"
#include "Reporting/MammoTechReport.h"

class QPainter;
class QPrinter;

// What the technician of a mammography has seen on the breasts: findings, markers on a drawing, comments.
class DMMammoTechReportDialog : public ReportDialog {
public:
    DMMammoTechReportDialog(DMLumedraDoc& document, const DMImage& image, QWidget* parent);
    // To be read. The date is that of a study that is prior to another one beside it, else empty.
    DMMammoTechReportDialog(MammoTechReport report, DMLumedraDoc& document, const DMImage& image,
                            const std::string& priorDate);

private:
    bool PreTranslateKey(QKeyEvent& event) override;
    QLayout* NewContent();
    void MakeReadOnly();
    void OnPrint();
    void Draw(QPrinter& printer, QPainter& painter);
    bool IsComplete() override;
    std::vector<std::string> GetContent() const override { return {report.Compose()}; }

    MammoTechReport report;
    const std::string subject; // the patient and study, for the sheet of paper
};
