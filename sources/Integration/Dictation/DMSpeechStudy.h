#pragma once

#include <string>

// Who was examined.
struct DMSpeechPerson {
    std::string id;
    std::string name;
    std::string birthDate;
    std::string sex;

    std::string Describe() const; // for the user: name and ID
};

// A study as it may be dictated. The texts are those of the archive, empty where it has none.
struct DMSpeechStudy {
    std::string studyInstanceUid;
    DMSpeechPerson person{}; // as this study tells it
    std::string accessionNumber;
    std::string modality;
    std::string studyDescription;
    std::string bodyPart;
    std::string studyDate;
    std::string studyTime;
    std::string requestingPhysician;
    std::string studyStatusId;
    std::string diagnosedStatus; // what the site's attribute says
    bool isDiagnosed = false;    // which that means here

    std::string GetDateTimeKey() const { return studyDate + " " + studyTime; }
    std::string Describe() const; // for the user, who does not know the numbers: "A123 (CT 30-12-2026 10:15, CHEST)"
};
