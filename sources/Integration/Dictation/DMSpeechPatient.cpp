#include "Integration/Dictation/DMSpeechPatient.h"

#include "DicomDataModel/DataSets/DicomFormat.h"

#include <algorithm>

void DMSpeechPatient::AddStudy(DMSpeechStudy study) {
    const auto isOlder = [&](const DMSpeechStudy& other) { return other.GetDateTimeKey() < study.GetDateTimeKey(); };
    studies.insert(std::ranges::find_if(studies, isOlder), std::move(study));
}

std::string DMSpeechPerson::Describe() const {
    return FormatPatient(name, id);
}

std::string DMSpeechStudy::Describe() const {
    return accessionNumber + " (" + FormatStudy(modality, studyDate, studyTime) +
           (bodyPart.empty() ? "" : ", " + bodyPart) + ")";
}
