#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "StudyDataModel/LoggedText.h"
#include "Support/OrdinaryUser.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>
#include <stdexcept>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::UnorderedElementsAre;

class DMRegistryRecordTest : public testing::Test {
protected:
    DMRegistryRecordTest() { test::ClearSettings(); }

    // A key with one number and a list of texts.
    int Save(int number, std::vector<std::string> texts) {
        return DMRegistryRecord::Save("Key", true, [&](DMRegistryRecord& record) {
            record.Exchange("Number", number);
            record.ExchangeList("Count", static_cast<int>(texts.size()), [&](DMRegistryRecord& element, int index) {
                element.Exchange("Text", texts[static_cast<std::size_t>(index)]);
            });
        });
    }
    std::vector<std::string> LoadTexts() {
        std::vector<std::string> texts;
        DMRegistryRecord::Load("Key", true, [&](DMRegistryRecord& record) {
            record.ExchangeList("Count", 0, [&](DMRegistryRecord& element, int) {
                element.Exchange("Text", texts.emplace_back("unreadable"));
            });
        });
        return texts;
    }
};

} // namespace

TEST_F(DMRegistryRecordTest, SavesWholeOrNotAtAll) {
    EXPECT_EQ(Save(1, {"A", "B"}), 0);
    EXPECT_EQ(Save(2, {"C"}), 0);
    const auto before = test::StoredForm("Key");
    EXPECT_THAT(before,
                UnorderedElementsAre(Pair("|Number", "dword:2"), Pair("|Count", "dword:1"), Pair("0|Text", "text:C")));

    const auto fail = [](DMRegistryRecord& record) {
        int number = 3;
        record.Exchange("Number", number);
        throw std::runtime_error("an object that cannot be stored");
    };
    EXPECT_THROW(DMRegistryRecord::Save("Key", true, fail), std::runtime_error);
    EXPECT_EQ(test::StoredForm("Key"), before);

    const test::OrdinaryUser user;
    EXPECT_EQ(DMRegistryRecord::Save("Key", false, [](DMRegistryRecord&) { FAIL(); }), platform::ERROR_ACCESS_DENIED);
}

TEST_F(DMRegistryRecordTest, UpdateLeavesOtherValues) {
    Save(1, {"A"});
    DMRegistryRecord::Update("Key", true, [](DMRegistryRecord& record) {
        int number = 5;
        record.Exchange("Number", number);
    });
    EXPECT_THAT(test::StoredForm("Key"), Contains(Pair("|Number", "dword:5")));
    EXPECT_THAT(LoadTexts(), ElementsAre("A"));
}

TEST_F(DMRegistryRecordTest, WhatIsDamagedCostsOnlyItself) {
    Save(1, {"A", "B", "C"});
    int number = 7;
    const auto load = [&](int lowest) {
        return DMRegistryRecord::Load("Key", true,
                                      [&](DMRegistryRecord& record) { record.Exchange("Number", number, lowest, 10); });
    };
    EXPECT_THAT(LoggedBy([&] { EXPECT_FALSE(load(2)); }), HasSubstr("Key\\Number' is damaged: 1 is out of range"));
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(load(1));
    EXPECT_EQ(number, 1);

    DMEasyPersist::WriteDWORD("Key\\0", "Text", 1, true);
    EXPECT_THAT(LoggedBy([&] { EXPECT_THAT(LoadTexts(), ElementsAre("unreadable", "B", "C")); }),
                HasSubstr("Key\\0\\Text' is damaged"));
    DMRegistry("Key\\1", {}, true).DeleteKey();
    EXPECT_THAT(LoggedBy([&] { EXPECT_THAT(LoadTexts(), ElementsAre("unreadable", "C")); }),
                HasSubstr("1 of 3 are missing"));
}

TEST_F(DMRegistryRecordTest, ListWithoutItsLengthIsReadToItsEnd) {
    Save(1, {"A", "B"});
    DMEasyPersist::WriteDWORD("Key", "Count", 0xffffffff, true);
    EXPECT_THAT(LoadTexts(), ElementsAre("A", "B"));
    DMRegistry("Key", "Count", true).DeleteValue();
    EXPECT_THAT(LoadTexts(), ElementsAre("A", "B"));
}

TEST_F(DMRegistryRecordTest, AnyNameCanNameAKey) {
    const std::vector<std::string> names{"Chest", "chest", "Hand\\Foot", "", "Hand/Foot"};
    DMRegistryRecord::Save("Key", true, [&](DMRegistryRecord& record) {
        for (int index = 0; const auto& name : names)
            record.SaveNamedKey(name, [&](DMRegistryRecord& element) { element.Exchange("Index", ++index); });
    });
    EXPECT_THAT(test::StoredForm("Key"), Contains(Pair("Chest|Index", "dword:1")));

    std::map<int, std::string> loaded;
    DMRegistryRecord::Load("Key", true, [&](DMRegistryRecord& record) {
        record.LoadNamedKeys([&](DMRegistryRecord& element, const std::string& name) {
            int index = 0;
            element.Exchange("Index", index);
            loaded[index] = name;
        });
    });
    EXPECT_THAT(loaded, ElementsAre(Pair(1, names[0]), Pair(2, names[1]), Pair(3, names[2]), Pair(4, names[3]),
                                    Pair(5, names[4])));
}
