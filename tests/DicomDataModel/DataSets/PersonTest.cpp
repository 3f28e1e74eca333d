#include "DicomDataModel/DataSets/Person.h"

#include <gtest/gtest.h>

TEST(Person, IsTakenForNobodyElse) {
    struct Identity {
        std::string patientId, name, birthDate;
    };
    const struct {
        Identity one, other;
        bool isSame;
    } cases[] = {
        {{"1", "Doe^John", "19610417"}, {"1", "DOE^JOHN^^^", ""}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "Doe^John", "19610418"}, true},
        {{"1", "Doe^John", ""}, {"1", "Doe John", ""}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "Doe^John^Albert^Dr", "19610417"}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "Doe^John^Albert^Dr", ""}, true},
        {{"1", "Doe^John", "19300101"}, {"1", "Doe^John^^^Jr", "19610417"}, false},
        {{"1", "Müller^José", "19610417"}, {"1", "MUELLER^JOSE", ""}, true},
        {{"1", "Yamada^Tarou=山田^太郎", ""}, {"1", "山田^太郎", ""}, true},
        {{"1", "Παππάς^Μαρία", "19610417"}, {"1", "ΠΑΠΠΑΣ^ΜΑΡΙΑ", ""}, true},
        {{"1", "Doe^Jane", "19610417"}, {"1", "Married^Jane", "19610417"}, true},
        {{"1", "Doe^Jane", "19610417"}, {"1", "Married^Jane", ""}, false},
        {{"1", "Doe^Anna", "19610417"}, {"1", "Doe^Bella", "19610417"}, false}, // twins
        {{"1", "Doe^Twin A", "20260417"}, {"1", "Doe^Twin B", "20260417"}, false},
        {{"1", "Doe^John", "19610417"}, {"1", "Other^Olga", "19610417"}, false},
        {{"1", "Doe^John", "19610417"}, {"1", "Other^Olga", ""}, false},
        {{"1", "Doe^John", ""}, {"1", "Other^Olga", ""}, false},
        {{"1", "Doe^John", "19610417"}, {"1", "", ""}, false}, // else Olga's images could join them there
        {{"1", "", ""}, {"1", "", ""}, true},
        {{"1", "", "19610417"}, {"1", "", "19900101"}, false},
        {{"1", "Doe^John", "19610417"}, {"2", "Doe^John", "19610417"}, false},
        {{"", "Doe^John", "19610417"}, {"", "Doe^John", "19610417"}, true},
        {{"", "Doe^John", "19610417"}, {"", "Doe^John", ""}, false},
        {{"", "Doe^John", "19610417"}, {"", "Doe^John^Albert", "19610417"}, false},
        {{"", "Doe^John", "19610417"}, {"1", "Doe^John", "19610417"}, false},
        {{"", "Unknown", ""}, {"", "Unknown", ""}, false}, // two emergencies
        {{"", "", "19000101"}, {"", "", "19000101"}, false},
    };
    for (const auto& [one, other, isSame] : cases) {
        const auto toPerson = [](const Identity& identity) {
            return Person(identity.patientId, identity.name, identity.birthDate);
        };
        EXPECT_EQ(toPerson(one).IsSameAs(toPerson(other)), isSame) << one.name << one.birthDate << ", " << other.name;
        EXPECT_EQ(toPerson(other).IsSameAs(toPerson(one)), isSame) << other.name << other.birthDate << ", " << one.name;
    }
}

TEST(Person, ANameIsKnownByWhatAnArchiveCouldWriteOfIt) {
    const struct {
        const char* archived;
        const char* name;
        bool isKnown;
    } cases[] = {
        {"Kim^Minji=^=^", "Kim^Minji=金^敏智=김^민지", true},
        {"Kim^Minji=??^??", "Kim^Minji=金^敏智", true},
        {"Lee^Minji=^=^", "Kim^Minji=金^敏智=김^민지", false},
        {"^", "Иванова^Анна", true},
        {"^", "Schmidt^Anna", false},
        {"Dvoák^Jií", "Dvořák^Jiří", true},
        {"Dvo?ák^Ji??í", "Dvořák^Jiří", true},
        {"Dvoák^Jan", "Dvořák^Jiří", false},
        {"Dvorák^Jirí", "Dvořák^Jiří", false},
        {"Schmid^Ana", "Schmidt^Anna", false},
        {"^=;3ED^B@O:", "ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎", true},
        {"^=;3ED^B@O:", "Yamada^Taro=山田^太郎", false},
        {"", "Иванова^Анна", false},
        {"Kim^Minji", "Kim^Minji=金^敏智", false},
    };
    for (const auto& [archived, name, isKnown] : cases)
        EXPECT_EQ(IsNameAsFarAsKept(archived, name), isKnown) << archived;
}

TEST(Person, OnlyLettersThatAnAnswerCannotWriteAreMissingThere) {
    const struct {
        const char* characterSet;
        const char* answered;
        const char* name;
        bool isIncomplete;
    } cases[] = {
        {"ISO_IR 100", "uczak^Adam", "Łuczak^Adam", true},
        {"ISO_IR 100", "?uczak^Adam", "Łuczak^Adam", true},
        {"ISO_IR 100", "ahin^Gül", "Şahin^Gül", true},
        {"ISO_IR 100", "Kim^Minji=^", "Kim^Minji=金^敏智", true},
        {"", "ahin^Gl", "Şahin^Gül", true},
        {"ISO_IR 100", "ahin^Gl", "Şahin^Gül", false}, // corrected: it could write the "ü"
        {"ISO_IR 100", "Sahin^Gül", "Şahin^Gül", false},
        {"ISO_IR 100", "Nowak^Adam", "Łuczak^Adam", false},
        {"ISO_IR 101", "uczak^Adam", "Łuczak^Adam", false},
        {"ISO_IR 192", "Nguyễn^Anh", "Nguyễễn^Anh", false},
        {"", "Nguyễn^Anh", "Nguyễễn^Anh", false},
        {"ISO_IR 100", "Nguyễn^Anh", "Nguyễễn^Anh", false}, // its answers are UTF-8 in truth
    };
    for (const auto& [characterSet, answered, name, isIncomplete] : cases)
        EXPECT_EQ(HasLostOnlyLettersBeyond(characterSet, answered, name), isIncomplete)
            << answered << ", " << characterSet;
}
