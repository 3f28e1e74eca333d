#pragma once

#include "Integration/Dictation/DMSpeechStudy.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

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

    DMSpeechPerson person; // as the newest study tells it, then that which is dictated
    std::vector<DMSpeechStudy> dictatedStudies;
    std::optional<DMArchiveLocation> archive; // where the studies are from

private:
    std::vector<DMSpeechStudy> studies;
};
