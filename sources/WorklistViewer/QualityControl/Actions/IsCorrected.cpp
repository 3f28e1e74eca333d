#include "WorklistViewer/QualityControl/Actions/IsCorrected.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"

namespace {

// "1600" and "160000.000" are one time.
std::string WithWholeSeconds(const std::string& time) {
    std::string digits = time.substr(0, time.find('.'));
    digits.resize(6, '0');
    return digits;
}

} // namespace

bool IsCorrected(std::uint32_t tag, const std::string& known, const std::string& present) {
    const bool areTimes = DMDicomDictionary::GetValueRepresentation(tag) == DMValueRepresentation::TM;
    const bool isSame = present == known || (areTimes && WithWholeSeconds(present) == WithWholeSeconds(known));
    return !present.empty() && !isSame && !known.starts_with(present + '\\'); // some tell the first of several only
}
