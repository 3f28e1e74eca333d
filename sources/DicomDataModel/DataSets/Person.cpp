#include "DicomDataModel/DataSets/Person.h"

#include "DicomDataModel/DataSets/CharacterSet.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "Platform/Texts/TextCase.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>
#include <functional>

namespace {

using Words = std::set<std::string>;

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
    for (const QString& word : text.split(separators, Qt::SkipEmptyParts))
        words.insert(word.toStdString());
}

// One may tell more than the other.
bool Agree(const Words& one, const Words& other) {
    const auto& [less, more] =
        std::minmax(one, other, [](const auto& a, const auto& b) { return a.size() < b.size(); });
    return !less.empty() && std::ranges::includes(more, less);
}

// Which each archive can write.
bool HasLatinLetters(const std::string& name) {
    return std::ranges::any_of(name, [](char letter) { return (letter | 0x20) >= 'a' && (letter | 0x20) <= 'z'; });
}

// "Dvoák" of "Dvořák": only letters that may get lost are missing, or question marks.
bool IsLeftOf(const std::string& name, const std::string& archivedName,
              const std::function<bool(char32_t)>& mayBeLost) {
    const auto left = QString::fromStdString(archivedName).remove('?').toStdU32String();
    std::size_t next = 0;
    for (const char32_t letter : QString::fromStdString(name).toStdU32String())
        if (next < left.size() && left[next] == letter)
            ++next;
        else if (!mayBeLost(letter))
            return false;
    return next == left.size();
}

bool IsBeyondAscii(char32_t letter) {
    return letter >= 0x80;
}

} // namespace

Person::Person(std::string patientId, const std::string& storedName, std::string birthDate)
    : patientId(std::move(patientId)), birthDate(std::move(birthDate)) {
    for (const QString& writing : Simplify(storedName).split('=')) {
        const auto parts = writing.split('^');
        AddWords(parts.join(' '), name);
        AddWords(parts.value(0), familyName);
        AddWords(parts.value(1), givenName);
    }
}

bool Person::IsKnown() const {
    return !patientId.empty() || !(name.empty() || birthDate.empty());
}

bool Person::IsSameAs(const Person& other) const {
    if (patientId != other.patientId || !IsKnown())
        return false;
    const bool isSameBirthDate = birthDate == other.birthDate;
    if (name == other.name)
        return isSameBirthDate || !(patientId.empty() || name.empty());
    const bool isBirthDateMissing = birthDate.empty() || other.birthDate.empty();
    return !patientId.empty() && Agree(givenName, other.givenName) &&
           (isBirthDateMissing ? Agree(familyName, other.familyName) : isSameBirthDate);
}

bool IsNameAsFarAsKept(const std::string& archivedName, const std::string& name) {
    if (HasLostItsLetters(archivedName))
        return !HasLatinLetters(name);
    return std::ranges::equal(
        SplitString(archivedName, '='), SplitString(name, '='), [](const auto& archived, const auto& writing) {
            return HasLostItsLetters(archived) ? !HasLatinLetters(writing) : IsLeftOf(writing, archived, IsBeyondAscii);
        });
}

bool HasLostOnlyLettersBeyond(const std::string& characterSet, const std::string& answeredName,
                              const std::string& name) {
    const auto isBeyond = [&](char32_t letter) {
        return !EncodeText(QString::fromUcs4(&letter, 1).toStdString(), characterSet);
    };
    const bool isWrittenInIt = EncodeText(answeredName, characterSet).has_value(); // some archives declare another one
    return isWrittenInIt && IsLeftOf(name, answeredName, isBeyond);
}

bool DoNamesAgree(const std::string& one, const std::string& other) {
    return IsNameAsFarAsKept(one, other) || IsNameAsFarAsKept(other, one) ||
           Person("same", one, "").IsSameAs({"same", other, ""});
}

// Of "ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎" some archives leave "^=;3ED^B@O:", with the codes of the letters.
bool HasLostItsLetters(const std::string& storedName) {
    const bool isAscii = std::ranges::none_of(storedName, [](char letter) { return letter & 0x80; });
    const std::string latin = storedName.substr(0, storedName.find('='));
    const std::string& readable = isAscii && !latin.empty() ? latin : storedName;
    return !readable.empty() && readable.find_first_not_of("^=? ") == std::string::npos;
}
