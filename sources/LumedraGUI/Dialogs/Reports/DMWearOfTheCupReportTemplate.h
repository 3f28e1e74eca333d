#pragma once

#include "LumedraGUI/Dialogs/Reports/ReportDialog.h"

class DMCupWearMeasurementAnnotation;

// The report of how far the cup of a hip prosthesis is worn. It shows the values as they are now.
class DMWearOfTheCupReportTemplate : public ReportDialog {
public:
    DMWearOfTheCupReportTemplate(DMLumedraDoc& document, const DMImage& image,
                                 const DMCupWearMeasurementAnnotation& measurement, QWidget* parent);

private:
    std::vector<std::string> GetContent() const override;
};
