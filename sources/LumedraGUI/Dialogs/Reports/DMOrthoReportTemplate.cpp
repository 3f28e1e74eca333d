#include "LumedraGUI/Dialogs/Reports/DMOrthoReportTemplate.h"

#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/StringTable.h"
#include "Reporting/FindingsReports.h"
#include "StudyDataModel/Annotations/Joints/DMTotalHipMeasurementAnnotation.h"

#include <cmath>

namespace {

constexpr int commentsEdit = 5623;

// Values by their edits, with the numbers of their names in the report
using Values = std::vector<std::pair<int, unsigned>>;
const Values leftLeg{{5738, 5293}, {5638, 5287}, {5723, 5290}, {5727, 5291}};
const Values rightLeg{{5739, 5293}, {5639, 5287}, {5724, 5290}, {5728, 5291}};
const Values differences{{5725, 5285}, {5726, 5286}, {5980, 5296}};

// Without a unit the size of the image is not known, and a whole number may be too coarse.
std::string Format(std::optional<double> length, const DMTotalHipMeasurementAnnotation& measurement) {
    if (!length)
        return {};
    const std::string unit = measurement.GetUnitText();
    return unit.empty() ? FormatNumber(*length, 1) : FormatNumber(*length, 0) + " " + unit;
}

// Names the longer leg, unless they are as good as equal.
std::string FormatDifference(std::optional<double> difference, const DMTotalHipMeasurementAnnotation& measurement) {
    if (!difference)
        return "";
    const std::string length = Format(std::abs(*difference), measurement);
    if (length == Format(0.0, measurement))
        return length;
    return (*difference > 0.0 ? "L +" : "R +") + length;
}

std::string ListValues(const platform::Form& form, const Values& values) {
    std::string lines;
    for (const auto& [edit, name] : values)
        lines += (lines.empty() ? "" : "\n") + platform::LoadString(name) + ":    " +
                 platform::GetControlText(*form.Control(edit));
    return lines;
}

} // namespace

DMOrthoReportTemplate::DMOrthoReportTemplate(DMLumedraDoc& document, const DMImage& image,
                                             const DMTotalHipMeasurementAnnotation& measurement, QWidget* parent)
    : ReportDialog({.caption = "Preoperative Report",
                    .seriesDescription = 5243,
                    .refusal = 6206,
                    .settingsKey = "Ortho",
                    .placeName = "OrthoReportPosition"},
                   document, image, std::make_unique<DMOrthoSRDataset>(image), parent) {
    const auto value = [&](int id, std::optional<double> length) { return NewValue(id, Format(length, measurement)); };
    const auto offset = [&](int id, std::optional<double> length) {
        return NewValue(id, length ? Format(length, measurement) : "not measured");
    };
    const auto difference = [&](int id, std::optional<double> length) {
        return NewValue(id, FormatDifference(length, measurement));
    };
    SetContent(Column({
        NewSubject(),
        Group("Measurements",
              Grid({
                  {"Left Leg", "", "Right Leg"},
                  {offset(5738, measurement.GetLeftOffset()), "<=  Offset  =>",
                   offset(5739, measurement.GetRightOffset())},
                  {value(5638, measurement.GetLeftDistanceToMedialLine()), "<=  Distance To Medial Reference Line  =>",
                   value(5639, measurement.GetRightDistanceToMedialLine())},
                  {value(5723, measurement.GetLeftCentreHeight()), "<=  Leg Length - Acetabular Component  =>",
                   value(5724, measurement.GetRightCentreHeight())},
                  {value(5727, measurement.GetLeftLegLength()), "<=  Leg Length - Femoral Component  =>",
                   value(5728, measurement.GetRightLegLength())},
              })),
        Group("Leg Length Difference",
              Grid({
                  {"D1 Leg Length Difference- Acetabular Component",
                   difference(5725, measurement.GetCentreHeightDifference())},
                  {"D2 Leg Length Difference - Femoral Component",
                   difference(5726, measurement.GetLegLengthDifference())},
                  {"Total Leg Length Difference", difference(5980, measurement.GetTotalDifference())},
              })),
        Group("Comments", NewComments(commentsEdit, measurement.GetCalibration())),
    }));
}

std::vector<std::string> DMOrthoReportTemplate::GetContent() const {
    return {ListValues(*this, leftLeg), ListValues(*this, rightLeg), ListValues(*this, differences),
            GetComments(commentsEdit)};
}
