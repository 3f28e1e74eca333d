#pragma once

#include <string>

// What studies and files tell of whose they are, as stored.
struct PersonIdentity {
    std::string patientId;
    std::string name;
    std::string birthDate;
};

// Nobody's images may be taken for another's, though several people may have got one patient ID. With the same ID it is
// the same person when the name or the date of birth agrees, since people marry and slips get corrected, or when there
// is nothing to compare. Without one all has to be the same.
bool IsSamePerson(const PersonIdentity& one, const PersonIdentity& other);
