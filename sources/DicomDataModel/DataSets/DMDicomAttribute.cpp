#include "DicomDataModel/DataSets/DMDicomAttribute.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <compare>

namespace {

int Sign(std::partial_ordering order) {
    return order < 0 ? -1 : order > 0 ? 1 : 0;
}

} // namespace

std::string DMDicomAttribute::GetDisplayValue() const {
    const std::string_view text = WithoutTrailingSpaces(value);
    switch (DMDicomDictionary::GetValueRepresentation(tag)) {
    case DMValueRepresentation::DA:
        return FormatDateWithSeparator(text);
    case DMValueRepresentation::TM:
        return FormatTime(text);
    case DMValueRepresentation::PN:
        return FormatPersonName(text);
    case DMValueRepresentation::IS:
        return tag == tag::InstanceNumber ? PadInstanceNumber(text) : std::string(text);
    default:
        return std::string(text);
    }
}

int DMDicomAttribute::Compare(std::string_view text) const {
    const auto representation = DMDicomDictionary::GetValueRepresentation(tag);
    if (IsNumericRepresentation(representation)) {
        const auto numbers = ParseNumbers(value);
        const auto others = ParseNumbers(text);
        if (numbers && others)
            return Sign(*numbers <=> *others);
    }
    const std::string shown = IsStringRepresentation(representation) ? GetDisplayValue() : value;
    return Sign(std::string_view(shown) <=> text);
}

bool DMDicomAttribute::operator==(const DMDicomAttribute& other) const {
    return tag == other.tag && (value == other.value || HasSameValue(other.GetDisplayValue()));
}
