#include "StudyDataModel/DMTagSortingDicomTreeElement.h"

#include "DicomDataModel/DMDicomDictionary.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomStrings.h"

#include <tuple>

DMTagSortingDicomTreeElement::DMTagSortingDicomTreeElement(std::uint32_t tag, DMDicomTreeElement* element)
    : element(element), text(element->GetAttributeValue(tag).value_or("")) {
    const auto representation = DMDicomDictionary::FindValueRepresentation(tag);
    if (representation && IsNumericRepresentation(*representation))
        numbers = ParseNumbers(text);
}

bool DMTagSortingDicomTreeElement::operator<(const DMTagSortingDicomTreeElement& other) const {
    return std::tie(numbers, text) < std::tie(other.numbers, other.text);
}
