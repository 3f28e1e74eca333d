#pragma once

#include "Integration/Dictation/DMSpeechStudy.h"

#include <vector>

// Whose studies may be dictated, and those that are.
class DMSpeechPatient {
public:
    void AddStudy(DMSpeechStudy study);
    const std::vector<DMSpeechStudy>& GetStudies() const { return studies; } // the newest first

    std::string patientId;
    std::string patientName;
    std::string birthDate;
    std::string sex;
    std::vector<DMSpeechStudy> dictatedStudies;

private:
    std::vector<DMSpeechStudy> studies;
};
