#include "LumedraGUI/Dialogs/Reports/DMWearOfTheCupReportTemplate.h"

#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Reporting/FindingsReports.h"
#include "StudyDataModel/Annotations/Joints/DMCupWearMeasurementAnnotation.h"

#include <numbers>

namespace {

enum Controls { commentsEdit = 5623, lengthEdit = 5982, headEdit = 5986, angleEdit = 5988, cupEdit = 5990 };

std::string Format(double length, const DMCupWearMeasurementAnnotation& measurement) {
    const std::string unit = measurement.GetUnitText();
    return FormatNumber(length, 1) + (unit.empty() ? "" : " " + unit);
}

std::string Format(const DMVector2d& place, const DMCupWearMeasurementAnnotation& measurement) {
    return "(" + Format(place.x, measurement) + ", " + Format(place.y, measurement) + ")";
}

} // namespace

DMWearOfTheCupReportTemplate::DMWearOfTheCupReportTemplate(DMLumedraDoc& document, const DMImage& image,
                                                           const DMCupWearMeasurementAnnotation& measurement,
                                                           QWidget* parent)
    : ReportDialog({.caption = "Wear Of The Cup",
                    .seriesDescription = 5139,
                    .refusal = 6207,
                    .settingsKey = "Ortho",
                    .placeName = "WearOfTheCupReportPosition"},
                   document, image, std::make_unique<DMCupWearSRDataset>(image, measurement.HasCupCircle()), parent) {
    constexpr unsigned metalBackedCupCentre = 5341, metalRingCentre = 5342;
    const double degrees = measurement.GetWearAngle() * 180 / std::numbers::pi;
    SetContent(Column({
        NewSubject(),
        Group("Wear of the Cup",
              Grid({
                  {platform::LoadString(measurement.HasCupCircle() ? metalBackedCupCentre : metalRingCentre),
                   NewValue(cupEdit, Format(DMVector2d(), measurement))}, // the others are seen from there
                  {"Center of the femoral head", NewValue(headEdit, Format(measurement.GetWearVector(), measurement))},
                  {"Wear of the cup length", NewValue(lengthEdit, Format(measurement.GetWearLength(), measurement))},
                  {"Wear of the cup angle", NewValue(angleEdit, FormatNumber(degrees, 1) + " deg")},
              })),
        Group("Comments", NewComments(commentsEdit, measurement.GetCalibration())),
    }));
}

std::vector<std::string> DMWearOfTheCupReportTemplate::GetContent() const {
    std::vector<std::string> content;
    for (const int edit : {cupEdit, headEdit, lengthEdit, angleEdit})
        content.push_back(platform::GetControlText(*Control(edit)));
    content.push_back(GetComments(commentsEdit));
    return content;
}
