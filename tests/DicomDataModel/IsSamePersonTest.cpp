#include "DicomDataModel/IsSamePerson.h"

#include <gtest/gtest.h>

TEST(IsSamePerson, TakesNobodyForAnother) {
    const struct {
        PersonIdentity one, other;
        bool isSame;
    } cases[] = {
        {{"1", "Doe^John", "19610417"}, {"1", "DOE^JOHN^^^", ""}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "Doe^John", "19610418"}, true},
        {{"1", "Doe^Jane", "19610417"}, {"1", "Married^Jane", "19610417"}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "", ""}, true},
        {{"1", "Doe^John", "19610417"}, {"1", "Other^Olga", "19900101"}, false},
        {{"1", "Doe^John", "19610417"}, {"1", "Other^Olga", ""}, false},
        {{"1", "Doe^John", ""}, {"1", "Other^Olga", ""}, false},
        {{"1", "", "19610417"}, {"1", "Other^Olga", "19900101"}, false},
        {{"1", "Doe^John", "19610417"}, {"2", "Doe^John", "19610417"}, false},
        {{"", "Doe^John", "19610417"}, {"", "Doe^John", "19610417"}, true},
        {{"", "Doe^John", "19610417"}, {"", "Doe^John", ""}, false},
        {{"", "Doe^John", "19610417"}, {"1", "Doe^John", "19610417"}, false},
    };
    for (const auto& [one, other, isSame] : cases) {
        EXPECT_EQ(IsSamePerson(one, other), isSame) << one.name << one.birthDate << ", " << other.name;
        EXPECT_EQ(IsSamePerson(other, one), isSame) << other.name << other.birthDate << ", " << one.name;
    }
}
