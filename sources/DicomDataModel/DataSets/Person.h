#pragma once

#include <set>
#include <string>

// Whose a study or file is, as it tells that itself.
class Person {
public:
    Person(std::string patientId, const std::string& name, std::string birthDate); // as stored; the name in UTF-8

    // Nobody's images may be taken for another's, though several people may have got one patient ID: better one person
    // in two places than two in one. With the same ID it is the same person when the names agree, since wrong dates of
    // birth get corrected. People marry, and middle names and titles come and go: then the given names and dates of
    // birth have to agree, which tells twins apart, or the family names where a date is missing. Without an ID or a
    // name all has to be the same. Who is not known is the same as nobody.
    bool IsSameAs(const Person& other) const;
    // Several people without an ID may be called "Unknown": then only the study tells whose the images are.
    bool IsKnown() const;

private:
    std::string patientId;
    std::string birthDate;
    // Words, in all the letters that they are written in
    std::set<std::string> name;
    std::set<std::string> familyName;
    std::set<std::string> givenName;
};

// Some archives leave out the letters that they cannot write, or put question marks for them: "^" for "Иванова^Анна".
bool HasLostItsLetters(const std::string& storedName);
// An archive's name against the whole one, of which it may know one writing only: "Kim^Minji=^=^" for
// "Kim^Minji=金^敏智=김^민지".
bool IsNameAsFarAsKept(const std::string& archivedName, const std::string& name);
// "uczak^Adam" is what an answer in Latin-1 has of "Łuczak^Adam". A name that differs otherwise has been corrected.
bool HasLostOnlyLettersBeyond(const std::string& characterSet, const std::string& answeredName,
                              const std::string& name);
// Of one person, though differently written, or by an archive that could not write all of it.
bool DoNamesAgree(const std::string& one, const std::string& other);
