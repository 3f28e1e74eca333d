#include "WorklistViewer/QualityControl/Actions/DMDate.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <cstdio>
#include <ctime>

using namespace std::chrono;

namespace {

constexpr year_month_day firstDate = year(1800) / January / 1;

year_month_day GetToday() {
    const std::time_t now = system_clock::to_time_t(system_clock::now());
    std::tm local{};
    localtime_r(&now, &local);
    return year(local.tm_year + 1900) / (local.tm_mon + 1) / local.tm_mday;
}

year_month_day Parse(const std::string& text) {
    if (text.size() != 8 || text.find_first_not_of("0123456789") != text.npos)
        return {};
    const int number = std::stoi(text);
    return year(number / 10000) / (number / 100 % 100) / (number % 100);
}

std::string FormatAge(int count, char unit) {
    char text[16];
    std::snprintf(text, sizeof text, "%03d%c", count, unit);
    return text;
}

void Check(const DMDicomAttribute& attribute, std::uint32_t tag, const DMErrorCode& code, const char* message) {
    if (!attribute.HasTag(tag))
        throw DMException(code, message);
}

} // namespace

DMDate::DMDate(const DMDicomAttribute& attribute) : attribute(attribute), date(Parse(attribute.GetValue())) {}

bool DMDate::IsValid() const {
    const auto* definition = DMPACSMetaModel::GetInstance().FindTagDefinition(attribute.GetTag());
    if (!definition)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "DMDicomTag is invalid.\n");
    if (definition->valueRepresentation != DMValueRepresentation::DA)
        return false;
    if (attribute.GetValue().empty())
        return !attribute.HasTag(tag::StudyDate);
    return date.ok() && date >= firstDate && date <= GetToday();
}

bool DMDate::IsEarlierThan(const DMDate& other) const {
    if (!IsValid() || !other.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Date is invalid.\n");
    return date < other.date;
}

bool DMDate::ComputePatientAge(const DMDate& studyDate, DMDicomAttribute& age) const {
    Check(age, tag::PatientAge, DMBasicErrorCode::ARGUMENT_INVALID, "Dicom attribute is not a patient age.\n");
    Check(studyDate.attribute, tag::StudyDate, DMBasicErrorCode::ARGUMENT_INVALID,
          "Dicom attribute is not the study date.\n");
    Check(attribute, tag::PatientBirthDate, DMBasicErrorCode::OBJECT_INVALID,
          "Dicom attribute is not the patient's birth date.\n");
    age.SetValue(ComputeAge(studyDate));
    return !age.GetValue().empty();
}

std::string DMDate::ComputeAge(const DMDate& studyDate) const {
    const bool areKnown = IsValid() && studyDate.IsValid() && date.ok();
    if (!areKnown || studyDate.date < date)
        return "";
    const auto& then = studyDate.date;
    const int monthsBegun = static_cast<int>((then.year() / then.month() - date.year() / date.month()).count());
    const int months = monthsBegun - (then.day() < date.day() ? 1 : 0);
    if (months >= 24)
        return FormatAge(months / 12, 'Y');
    if (months >= 2)
        return FormatAge(months, 'M');
    const int days = static_cast<int>((sys_days(then) - sys_days(date)).count());
    return days >= 1 && days <= 13 ? FormatAge(days, 'D') : FormatAge(days / 7, 'W');
}
