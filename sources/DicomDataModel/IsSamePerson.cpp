#include "DicomDataModel/IsSamePerson.h"

#include <algorithm>

namespace {

// DOE^JOHN and Doe^John^^^ are one name, in whatever character set they are.
std::string Normalize(std::string name) {
    name.erase(name.find_last_not_of("^= ") + 1);
    std::ranges::transform(name, name.begin(), [](char letter) {
        return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
    });
    return name;
}

} // namespace

bool IsSamePerson(const PersonIdentity& one, const PersonIdentity& other) {
    const std::string names[] = {Normalize(one.name), Normalize(other.name)};
    const bool isSameName = names[0] == names[1];
    const bool isSameBirthDate = one.birthDate == other.birthDate;
    if (one.patientId.empty() || one.patientId != other.patientId)
        return one.patientId == other.patientId && isSameName && isSameBirthDate;
    const bool areNamesKnown = !names[0].empty() && !names[1].empty();
    const bool areBirthDatesKnown = !one.birthDate.empty() && !other.birthDate.empty();
    return (areNamesKnown && isSameName) || (areBirthDatesKnown && isSameBirthDate) ||
           (!areNamesKnown && !areBirthDatesKnown);
}
