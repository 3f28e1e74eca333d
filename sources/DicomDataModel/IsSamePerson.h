#pragma once

#include <string>

// What studies and files tell of whose they are, as stored; the name in UTF-8.
struct PersonIdentity {
    std::string patientId;
    std::string name;
    std::string birthDate;
};

// Nobody's images may be taken for another's, though several people may have got one patient ID. Better one person in
// two places than two in one. With the same ID it is the same person
// - when the names agree: a wrong date of birth gets corrected;
// - when the given names and the dates of birth agree: people marry, and middle names and titles come and go. Twins
// have
//   different given names;
// - when the family and given names agree and a date of birth is missing.
// Without an ID or a name all has to be the same.
bool IsSamePerson(const PersonIdentity& one, const PersonIdentity& other);
