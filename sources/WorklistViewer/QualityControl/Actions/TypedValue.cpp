#include "WorklistViewer/QualityControl/Actions/TypedValue.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/DMDate.h"

#include <QTime>

#include <algorithm>
#include <limits>

namespace {

constexpr unsigned valueCannotBeStored = 20123, sexCannotBeStored = 20124, invalidTime = 20125;
constexpr std::uint32_t codeTags[] = {tag::PatientSex,     tag::Modality,           tag::BodyPartExamined,
                                      tag::ViewPosition,   tag::PatientOrientation, tag::Laterality,
                                      tag::ImageLaterality};

DMValueRepresentation GetRepresentation(std::uint32_t tag) {
    return DMPACSMetaModel::GetInstance().GetTagValueRepresentation(tag);
}

bool IsSex(const std::string& value) {
    constexpr std::string_view sexes[] = {"", "F", "M", "O"};
    return std::ranges::find(sexes, value) != std::end(sexes);
}

bool IsInvalidDate(const DMDicomAttribute& value) {
    const auto* const definition = DMPACSMetaModel::GetInstance().FindTagDefinition(value.GetTag());
    return definition && definition->valueRepresentation == DMValueRepresentation::DA && !DMDate(value).IsValid();
}

bool IsInvalidTime(const DMDicomAttribute& value) {
    const auto text = QString::fromStdString(value.GetValue());
    return GetRepresentation(value.GetTag()) == DMValueRepresentation::TM && !text.isEmpty() &&
           !QTime::fromString(text, "HHmm").isValid() && !QTime::fromString(text, "HHmmss").isValid();
}

// An archive cuts off what is too long, and takes a backslash for the end of a value: patient "A\2" would become "A".
bool CanBeStored(const DMDicomAttribute& value) {
    using VR = DMValueRepresentation;
    constexpr std::uint32_t singleValues[] = {tag::PatientID, tag::PatientName, tag::AccessionNumber};
    const bool hasOneValue = std::ranges::find(singleValues, value.GetTag()) != std::end(singleValues);
    const auto representation = GetRepresentation(value.GetTag());
    const bool isShort = representation == VR::SH || representation == VR::CS;
    const bool isLong = representation == VR::LO || representation == VR::PN;
    const int longest = isShort ? 16 : isLong ? 64 : std::numeric_limits<int>::max();
    int length = 0;
    for (const char c : value.GetValue()) {
        if (c == '\\' && hasOneValue)
            return false;
        const bool beginsAnew = c == '\\' || (representation == VR::PN && c == '='); // the name in other letters
        const bool beginsLetter = (c & 0xC0) != 0x80;
        length = beginsAnew ? 0 : length + beginsLetter;
        if (length > longest)
            return false;
    }
    return true;
}

std::string GetName(std::uint32_t tag, const char* unknown) {
    return DMPACSMetaModel::GetInstance().GetTagName(tag).value_or(unknown);
}

} // namespace

// Archives drop the blanks around a value: with them an ID would look new, and be another patient's.
std::string Trim(const std::string& text) {
    const auto first = text.find_first_not_of(' ');
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

std::string ToStoredForm(std::uint32_t tag, const std::string& typed) {
    if (std::ranges::find(codeTags, tag) != std::end(codeTags))
        return platform::ToUpper(typed);
    const auto representation = GetRepresentation(tag);
    if (representation == DMValueRepresentation::DA)
        return ParseShownDate(typed);
    if (representation == DMValueRepresentation::TM)
        return QString::fromStdString(typed).remove(':').toStdString();
    const auto comma = typed.find(',');
    const bool isName = representation == DMValueRepresentation::PN;
    if (!isName || comma == typed.npos || typed.find_first_of("^=") != typed.npos)
        return typed;
    return Trim(typed.substr(0, comma)) + '^' + Trim(typed.substr(comma + 1));
}

std::string FindFaultOfDate(const DMDicomAttribute& value) {
    return IsInvalidDate(value) ? platform::FormatString(text::InvalidDicomDate, {GetName(value.GetTag(), "date")})
                                : "";
}

std::string FindFault(const DMDicomAttribute& value) {
    if (!CanBeStored(value))
        return platform::FormatString(valueCannotBeStored, {GetName(value.GetTag(), "value")});
    if (value.GetTag() == tag::PatientSex && !IsSex(value.GetValue()))
        return platform::LoadString(sexCannotBeStored);
    return IsInvalidTime(value) ? platform::LoadString(invalidTime) : FindFaultOfDate(value);
}
