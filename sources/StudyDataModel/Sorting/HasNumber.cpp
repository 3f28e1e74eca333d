#include "StudyDataModel/Sorting/HasNumber.h"

#include "Platform/Texts/TextCase.h"

bool HasNumber(const DMDicomTreeElement& study, const DMDicomAttribute& key) {
    const std::string value = platform::ToUpper(study.GetAttributeValue(key.GetTag(), Relatives::All).value_or("")),
                      wanted = platform::ToUpper(key.GetDisplayValue());
    const auto asterisk = wanted.find('*');
    return asterisk == wanted.npos ? value == wanted : value.starts_with(wanted.substr(0, asterisk));
}
