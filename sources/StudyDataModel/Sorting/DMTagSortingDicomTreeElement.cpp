#include "StudyDataModel/Sorting/DMTagSortingDicomTreeElement.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomStrings.h"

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
