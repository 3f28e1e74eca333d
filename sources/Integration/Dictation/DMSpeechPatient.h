#pragma once

#include "Integration/Dictation/DMSpeechStudy.h"
#include "StudyDataModel/DMArchiveLocation.h"

#include <optional>
#include <vector>

// Whose studies may be dictated, and those that are.
class DMSpeechPatient {
public:
    void AddStudy(DMSpeechStudy study);
    template <class Predicate>
    void RemoveStudies(Predicate predicate) {
        std::erase_if(studies, predicate);
    }
    const std::vector<DMSpeechStudy>& GetStudies() const { return studies; } // the newest first
    std::string Describe() const;                                            // for the user: name and ID

    std::string patientId;
    std::string patientName;
    std::string birthDate;
    std::string sex;
    std::vector<DMSpeechStudy> dictatedStudies;
    std::optional<DMArchiveLocation> archive; // where the studies are from

private:
    std::vector<DMSpeechStudy> studies;
};
