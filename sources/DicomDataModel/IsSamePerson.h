#pragma once

#include <string>

// What studies and files tell of whose they are, as stored; the name in UTF-8.
struct PersonIdentity {
    std::string patientId;
    std::string name;
    std::string birthDate;
};

// Nobody's images may be taken for another's, though several people may have got one patient ID: better one person in
// two places than two in one. With the same ID it is the same person when the names agree, since wrong dates of birth
// get corrected. People marry, and middle names and titles come and go: then the given names and dates of birth have to
// agree, which tells twins apart, or the family names where a date is missing. Without an ID or a name all has to be
// the same.
bool IsSamePerson(const PersonIdentity& one, const PersonIdentity& other);
