#pragma once

#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"

class DMTotalHipMeasurementAnnotation;

// The report of a total hip measurement, before a prosthesis is placed. It shows the values as they are now.
class DMOrthoReportTemplate : public ReportDialog {
public:
    DMOrthoReportTemplate(DMLumedraDoc& document, const DMImage& image,
                          const DMTotalHipMeasurementAnnotation& measurement, QWidget* parent);

private:
    std::vector<std::string> GetContent() const override;
};
