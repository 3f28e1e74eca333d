#include "StudyDataModel/GetPatientNames.h"

#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"

std::string GetPatientNames(const DMDicomTreeElement& patient, NamedBy studies) {
    std::string names;
    for (const auto& study : patient.GetChildren()) {
        if (studies == NamedBy::SelectedStudies && !study->IsSelected())
            continue;
        const auto name = study->GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or("");
        if (names.find(name) == names.npos)
            names += (names.empty() ? "" : " / ") + name;
    }
    return names.empty() ? patient.GetAttributeValue(tag::PatientName).value_or("") : names;
}
