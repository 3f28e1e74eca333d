#include "StudyDataModel/WorkList/GetPatientNames.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"

#include <algorithm>
#include <vector>

std::string GetPatientNames(const DMDicomTreeElement& patient, NamedBy studies) {
    std::vector<std::string> names;
    std::string text;
    for (const auto& study : patient.GetChildren()) {
        if (studies == NamedBy::SelectedStudies && !study->IsSelected())
            continue;
        const auto told = study->GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or("");
        const std::string name(WithoutTrailingSpaces(told)); // some archives leave empty places for other writings
        if (name.empty() || std::ranges::find(names, name) != names.end())
            continue;
        names.push_back(name);
        text += (text.empty() ? "" : " / ") + name;
    }
    return text.empty() ? patient.GetAttributeValue(tag::PatientName).value_or("") : text;
}
