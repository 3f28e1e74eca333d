#include "LumedraDataModel/Hanging/StudyAge.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "StudyDataModel/WorkList/StudiesOfOneDay.h"

#include <algorithm>

namespace {

const DMDicomTreeElement& GetStudy(const DMDicomTreeElement& element) {
    return element.GetLevel() == level::Study ? element : *element.GetAncestor(level::Study);
}

// "20261224" or "0912", whoever tells it: the archive or the images
std::string GetDigits(const DMDicomTreeElement& study, std::uint32_t tag, std::size_t count) {
    std::string digits = study.GetAttributeValue(tag, Relatives::All, ValueForm::Stored).value_or("");
    std::erase_if(digits, [](char character) { return character < '0' || character > '9'; });
    return digits.substr(0, count);
}

std::string GetDate(const DMDicomTreeElement& study) {
    return GetDigits(study, tag::StudyDate, 8);
}

StudyBegin GetBegin(const DMDicomTreeElement& study) {
    return {GetDate(study), GetDigits(study, tag::StudyTime, 4)};
}

std::string DescribeDateAndTime(const DMDicomTreeElement& study) {
    const auto [date, time] = GetBegin(study);
    return FormatStudy("", date, time);
}

std::string DescribeStudy(const DMDicomTreeElement& element, const std::string& date) {
    const auto getValue = [&](std::uint32_t tag) {
        return element.GetAttributeValue(tag, Relatives::Ancestors).value_or("");
    };
    return FormatPatient(getValue(tag::PatientName), getValue(tag::PatientID)) + ", study of " + date;
}

} // namespace

bool IsOfPriorStudy(const DMDicomTreeElement& element, const DMDisplaySetManager& opened) {
    const auto date = GetDate(GetStudy(element));
    return !date.empty() &&
           std::ranges::any_of(opened.GetStudies(), [&](const auto* study) { return GetDate(*study) > date; });
}

bool IsOtherStudyOfSameDay(const DMDicomTreeElement& element, const DMDisplaySetManager& opened) {
    const auto& own = GetStudy(element);
    const auto date = GetDate(own);
    return !date.empty() && std::ranges::any_of(opened.GetStudies(), [&](const auto* study) {
        return study != &own && GetDate(*study) == date;
    });
}

std::string DescribeStudyDate(const DMDicomTreeElement& element, const DMDisplaySetManager& opened) {
    const auto& study = GetStudy(element);
    return IsOtherStudyOfSameDay(study, opened) ? DescribeDateAndTime(study) : FormatDicomDate(GetDate(study));
}

std::string DescribeTimeAmongStudiesOfSameDay(const DMDicomTreeElement& element) {
    const auto& study = GetStudy(element);
    const bool hasOther = std::ranges::any_of(study.GetParent()->GetChildren(), [&](const auto& other) {
        return other.get() != &study && AreOfOneDay(GetBegin(*other), GetBegin(study));
    });
    return hasOther ? DescribeDateAndTime(study) : "";
}

std::string DescribeStudy(const DMDicomTreeElement& element, const DMDisplaySetManager& opened) {
    return DescribeStudy(element, DescribeStudyDate(element, opened));
}

std::string DescribeStudy(const DMDicomTreeElement& element) {
    return DescribeStudy(element, DescribeDateAndTime(GetStudy(element)));
}
