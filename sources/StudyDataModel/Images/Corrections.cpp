#include "StudyDataModel/Images/Corrections.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

namespace {

// "1600" and "160000.000" are one time.
std::string WithWholeSeconds(const std::string& time) {
    std::string digits = time.substr(0, time.find('.'));
    digits.resize(6, '0');
    return digits;
}

bool IsSameValue(std::uint32_t tag, const std::string& one, const std::string& other) {
    const bool areTimes = DMDicomDictionary::GetValueRepresentation(tag) == DMValueRepresentation::TM;
    return one == other || (areTimes && WithWholeSeconds(one) == WithWholeSeconds(other));
}

// Many leave anything else empty that they do not keep.
bool DoAllArchivesTell(std::uint32_t tag) {
    return tag == tag::StudyDate || tag == tag::StudyTime || tag == tag::AccessionNumber;
}

std::string Format(std::uint32_t tag, const std::string& value) {
    if (value.empty())
        return "(none)";
    const bool isDate = DMDicomDictionary::GetValueRepresentation(tag) == DMValueRepresentation::DA;
    return isDate ? FormatDicomDate(value) : DMDicomAttribute(tag, value).GetDisplayValue();
}

} // namespace

std::vector<std::uint32_t> GetCorrectableTags(int level, std::string_view modality) {
    if (level == level::Study)
        return {tag::StudyDate, tag::StudyTime, tag::StudyDescription, tag::AccessionNumber};
    if (level == level::Series)
        return {tag::SeriesDescription, tag::BodyPartExamined};
    if (level == level::Image && !IsStackModality(modality))
        return {tag::PatientOrientation, tag::ImageLaterality, tag::Laterality, tag::ViewPosition};
    return {};
}

std::string NameValue(std::uint32_t tag, const std::string& value) {
    return DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("") + ": " + Format(tag, value);
}

std::optional<std::string> DescribeCorrection(std::uint32_t tag, const std::string& known,
                                              const std::optional<std::string>& present) {
    const bool isTold = present && (!present->empty() || DoAllArchivesTell(tag));
    if (!isTold || IsSameValue(tag, *present, known) || known.starts_with(*present + '\\')) // some tell no others
        return std::nullopt;
    return NameValue(tag, known) + ", now " + Format(tag, *present);
}
