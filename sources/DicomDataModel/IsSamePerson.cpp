#include "DicomDataModel/IsSamePerson.h"

#include "Platform/TextCase.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <set>

namespace {

using Words = std::set<QString>;

// In all the letters that it is written in
struct Name {
    Words all;
    Words family;
    Words given;
};

// MUELLER, Müller and Muller are one name.
QString Simplify(const std::string& name) {
    static const QRegularExpression accents("[\\x{300}-\\x{36F}]");
    auto text = QString::fromStdString(platform::ToUpper(name)).normalized(QString::NormalizationForm_KD);
    text.remove(accents);
    for (const char* const vowel : {"A", "O", "U"})
        text.replace(QString(vowel) + "E", vowel);
    return text;
}

void AddWords(const QString& text, Words& words) {
    static const QRegularExpression separators("[\\s\\p{P}]+");
    const auto found = text.split(separators, Qt::SkipEmptyParts);
    words.insert(found.begin(), found.end());
}

Name ReadName(const std::string& stored) {
    Name name;
    for (const QString& writing : Simplify(stored).split('=')) {
        const auto parts = writing.split('^');
        AddWords(parts.join(' '), name.all);
        AddWords(parts.value(0), name.family);
        AddWords(parts.value(1), name.given);
    }
    return name;
}

// One may tell more than the other.
bool Agree(const Words& one, const Words& other) {
    const auto& [less, more] =
        std::minmax(one, other, [](const auto& a, const auto& b) { return a.size() < b.size(); });
    return !less.empty() && std::ranges::includes(more, less);
}

} // namespace

bool IsSamePerson(const PersonIdentity& one, const PersonIdentity& other) {
    if (one.patientId != other.patientId)
        return false;
    const Name name = ReadName(one.name), otherName = ReadName(other.name);
    const bool isSameBirthDate = one.birthDate == other.birthDate;
    if (name.all == otherName.all)
        return isSameBirthDate || !(one.patientId.empty() || name.all.empty());
    const bool isBirthDateMissing = one.birthDate.empty() || other.birthDate.empty();
    return !one.patientId.empty() && Agree(name.given, otherName.given) &&
           (isBirthDateMissing ? Agree(name.family, otherName.family) : isSameBirthDate);
}
