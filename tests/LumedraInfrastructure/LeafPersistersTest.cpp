#include "LumedraInfrastructure/SettingTypes/DMRegistryBoolean.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORDVector.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryFloat.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryRect.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryStringVector.h"
#include "Support/CommaLocale.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;
using Texts = std::vector<std::string>;

class LeafPersisters : public testing::Test {
protected:
    LeafPersisters() { test::ClearSettings(); }

    // Stores one value and reads it into a fresh setting.
    template <class Persister, class Setting, class Value>
    std::pair<std::string, Value> StoreAndRead(const Value& value) {
        Setting stored("N", value);
        EXPECT_TRUE(Persister("K", stored, true).Write());
        Setting read("N");
        EXPECT_TRUE(Persister("K", read, true).Read());
        return {test::StoredForm("K")["|N"], read.GetValue()};
    }
};

} // namespace

TEST_F(LeafPersisters, EachTypeHasItsFormAndComesBack) {
    const test::CommaLocale locale;

    EXPECT_THAT((StoreAndRead<DMRegistryBoolean, DMBooleanSetting>(true)), Pair("dword:1", true));
    EXPECT_THAT((StoreAndRead<DMRegistryDWORD, DMDWORDSetting>(DWORD{513})), Pair("dword:513", 513));
    EXPECT_THAT((StoreAndRead<DMRegistryFloat, DMFloatSetting>(0.25f)), Pair("text:0.250000", 0.25f));
    EXPECT_THAT((StoreAndRead<DMRegistryFloat, DMFloatSetting>(-1234.5f)), Pair("text:-1234.500000", -1234.5f));
    EXPECT_THAT((StoreAndRead<DMRegistryString, DMStringSetting>(std::string(300, 'x'))),
                Pair("text:" + std::string(300, 'x'), std::string(300, 'x')));
    EXPECT_THAT((StoreAndRead<DMRegistryStringVector, DMStringVectorSetting>(Texts{"a", "", "b"})),
                Pair("texts:a,b,", Texts{"a", "b"}));
    EXPECT_THAT((StoreAndRead<DMRegistryStringVector, DMStringVectorSetting>(Texts{})), Pair("texts:", Texts{}));
    EXPECT_THAT((StoreAndRead<DMRegistryRect, DMRectSetting>(RECT{10, -20, 410, 320})),
                Pair("texts:10,-20,410,320,", RECT{10, -20, 410, 320}));
}

TEST_F(LeafPersisters, WhatIsMissingOrOfAnotherTypeLeavesTheValue) {
    DMBooleanSetting flag("Missing", true);
    EXPECT_FALSE(DMRegistryBoolean("K", flag, true).Read());
    EXPECT_TRUE(test::StoredForm("").empty());

    DMStringSetting text("N", "1");
    EXPECT_TRUE(DMRegistryString("K", text, true).Write());
    DWORD number = 7;
    DMRegistryDWORD persister("K", "N", number, true);
    EXPECT_FALSE(persister.Read());
    EXPECT_EQ(persister.GetLastResult(), platform::ERROR_INVALID_DATA);
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(flag.GetValue());
}

TEST_F(LeafPersisters, OddValuesAreTakenCalmly) {
    DWORD five = 5;
    DMRegistryDWORD("K", "Flag", five, true).Write();
    DMBooleanSetting flag("Flag");
    EXPECT_TRUE(DMRegistryBoolean("K", flag, true).Read());
    EXPECT_TRUE(flag.GetValue());

    DMStringSetting letters("Number", "abc");
    DMRegistryString("K", letters, true).Write();
    DMFloatSetting number("Number", 3);
    EXPECT_TRUE(DMRegistryFloat("K", number, true).Read());
    EXPECT_EQ(number.GetValue(), 0);

    DMStringVectorSetting three("Rectangle", {"1", "2", "3"});
    DMRegistryStringVector("K", three, true).Write();
    DMRectSetting rectangle("Rectangle", {5, 6, 7, 8});
    EXPECT_TRUE(DMRegistryRect("K", rectangle, true).Read());
    EXPECT_EQ(rectangle.GetValue(), (RECT{5, 6, 7, 8}));
}

TEST_F(LeafPersisters, ListOfNumbersHasASubKeyForEach) {
    std::vector<DWORD> tags{0x20, 0x10};
    EXPECT_TRUE(DMRegistryDWORDVector("QualityControl\\Tags", "Tags", tags, true).Write());
    EXPECT_THAT(
        test::StoredForm("QualityControl\\Tags"),
        UnorderedElementsAre(Pair("|Number Of Tags", "dword:2"), Pair("0|Tag", "dword:32"), Pair("1|Tag", "dword:16")));

    std::vector<DWORD> read{1};
    EXPECT_TRUE(DMRegistryDWORDVector("QualityControl\\Tags", "Tags", read, true).Read());
    EXPECT_THAT(read, ElementsAre(1, 0x20, 0x10)); // behind what was there

    DWORD tooMany = 0xffffffff;
    DMRegistryDWORD("QualityControl\\Tags", "Number Of Tags", tooMany, true).Write();
    EXPECT_FALSE(DMRegistryDWORDVector("QualityControl\\Tags", "Tags", read, true).Read());
}
