#include "StudyDataModel/Searches/DMRelevantStudy.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/Settings/RegistryStore.h"
#include "StudyDataModel/TreeBuilder.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <gtest/gtest.h>

namespace {

const std::string root = std::string(DMRegistry::defaultBasePath) + "RelevantStudy";

struct RelevantStudyTest : testing::Test {
    ~RelevantStudyTest() override { store.DeleteTree(root); }

    void AddCriterion(const std::string& key, std::uint32_t tag) {
        store.CreateKey(root + key);
        std::string bytes;
        for (int shift = 0; shift < 32; shift += 8)
            bytes += static_cast<char>(tag >> shift);
        store.Write(root + key, "Tag", {platform::RegistryType::Dword, bytes});
    }
    void AddValues(const std::string& key, std::initializer_list<const char*> names) {
        store.CreateKey(root + key);
        for (const char* name : names)
            store.Write(root + key, name, {});
    }
    DMDicomTreeElement& AddStudy(const char* uid, const char* date, const char* time, const char* modality) {
        auto& study = Add(patient, {{tag::StudyInstanceUID, uid}, {tag::StudyDate, date}, {tag::StudyTime, time}});
        Add(study, {{tag::Modality, modality}});
        return study;
    }
    Elements Find() { return DMRelevantStudy().FindRelevantStudies(patient); }

    platform::RegistryStore& store = platform::RegistryStore::Of(platform::RegistryRoot::LocalMachine);
    DMDicomTreeElement patient{level::Patient};
};

} // namespace

TEST_F(RelevantStudyTest, NothingIsFoundWithoutSettings) {
    AddStudy("1", "20040101", "10", "CT").SetSelected(true, true, false);
    AddStudy("2", "20030101", "10", "CT");
    EXPECT_EQ(Find(), Elements{});
}

TEST_F(RelevantStudyTest, FirstSetThatFindsAPriorDecides) {
    AddCriterion("\\Criteria1\\DicomAttribute1", tag::Modality);
    store.CreateKey(root + "\\Criteria2"); // any study
    auto& current = AddStudy("1", "20040101", "1000", "CT");
    auto& recent = AddStudy("2", "20030601", "1000", "MR");
    AddStudy("3", "20040101", "1001", "CT"); // later
    current.SetSelected(true, true, false);
    EXPECT_EQ(Find(), Elements{&recent});

    AddStudy("4", "20020101", "1000", "CT");
    auto& sameModality = AddStudy("5", "20030101", "1000", "CT");
    AddStudy("6", "20030101", "1000", "CT");
    EXPECT_EQ(Find(), Elements{&sameModality});
    auto& sameMoment = AddStudy("7", "20040101", "1000", "CT");
    EXPECT_EQ(Find(), (Elements{&sameMoment, &sameModality})) << "that may be another part of one examination";
}

TEST_F(RelevantStudyTest, AnotherStudyOfTheDayDoesNotHideWhatTheNextSetFindsBeforeThatDay) {
    AddCriterion("\\Criteria1\\DicomAttribute1", tag::StudyDescription);
    AddCriterion("\\Criteria2\\DicomAttribute1", tag::Modality);
    const auto add = [this](const char* uid, const char* date, const char* modality, const char* description) {
        auto& study = AddStudy(uid, date, "10", modality);
        study.SetAttributeValue(tag::StudyDescription, description);
        return &study;
    };
    add("1", "20040101", "CT", "Thorax")->SetSelected(true, true, false);
    auto* const sameDay = add("2", "20040101", "CT", "Thorax");
    auto* const earlier = add("3", "20030101", "CT", "Thorax low dose");
    add("4", "20030601", "SR", "Thorax"); // a report alone
    EXPECT_EQ(Find(), (Elements{sameDay, earlier}));
}

TEST_F(RelevantStudyTest, AConditionThatWasRemovedLeavesTheOthers) {
    AddCriterion("\\Criteria2\\DicomAttribute2", tag::Modality);
    AddStudy("1", "20040101", "10", "CT").SetSelected(true, true, false);
    auto& sameModality = AddStudy("2", "20020101", "10", "CT");
    AddStudy("3", "20030101", "10", "MR");
    EXPECT_EQ(Find(), Elements{&sameModality});
}

TEST_F(RelevantStudyTest, ValuesMayBeIgnoredOrCountAsEqual) {
    AddCriterion("\\Criteria1\\DicomAttribute1", tag::Modality);
    AddValues("\\Criteria1\\DicomAttribute1\\IgnoreValues", {" ", "OT"});
    AddValues("\\Criteria1\\DicomAttribute1\\EqualValues1", {"CR", "DX"});
    AddValues("\\Criteria1\\DicomAttribute1\\EqualValues3", {"US", "MG"});
    struct Case {
        const char *current, *prior;
        bool isRelevant;
    };
    const Case cases[] = {{"CR", "DX", true}, {"CR", "MR", false}, {"MR", "MR", true}, {"OT", "OT", false},
                          {"", "", false},    {"mr", "MR", false}, {"US", "MG", true}, {"cr", "DX", true}};
    for (const auto& [current, prior, isRelevant] : cases) {
        patient.RemoveAllChildren();
        AddStudy("1", "20040101", "10", current).SetSelected(true, true, false);
        AddStudy("2", "20030101", "10", prior);
        EXPECT_EQ(!Find().empty(), isRelevant) << current << " " << prior;
    }
}

TEST_F(RelevantStudyTest, ReportsAndSeriesWithoutAValueMakeStudiesAlikeOnlyWhereThereIsNothingElse) {
    AddCriterion("\\Criteria1\\DicomAttribute1", tag::Modality);
    AddCriterion("\\Criteria1\\DicomAttribute2", tag::BodyPartExamined);
    using Series = std::vector<std::pair<const char*, const char*>>; // with their body parts
    const struct {
        Series current, prior;
        bool isRelevant;
    } cases[] = {
        {{{"DX", "HAND"}, {"SR", ""}}, {{"SR", ""}, {"DX", "HAND"}}, true},
        {{{"DX", "HAND"}, {"SR", ""}}, {{"DX", "KNEE"}, {"SR", ""}}, false},
        {{{"SR", "HAND"}, {"DX", "HAND"}}, {{"US", "HAND"}, {"SR", "HAND"}}, false},
        {{{"DX", "HAND"}, {"OT", "HAND"}}, {{"US", "HAND"}, {"OT", "HAND"}}, false},
        {{{"CT", "CHEST"}, {"CT", ""}}, {{"CT", "HEAD"}, {"CT", ""}}, false}, // with a picture of the dose
        {{{"CT", ""}, {"SR", ""}}, {{"CT", ""}}, true},
        {{{"SR", ""}}, {{"SR", ""}}, true},
    };
    for (const auto& [current, prior, isRelevant] : cases) {
        patient.RemoveAllChildren();
        auto& study = Add(patient, {{tag::StudyInstanceUID, "1"}, {tag::StudyDate, "20040101"}});
        auto& earlier = Add(patient, {{tag::StudyInstanceUID, "2"}, {tag::StudyDate, "20030101"}});
        for (const auto& [modality, part] : current)
            Add(study, {{tag::Modality, modality}, {tag::BodyPartExamined, part}});
        for (const auto& [modality, part] : prior)
            Add(earlier, {{tag::Modality, modality}, {tag::BodyPartExamined, part}});
        study.SetSelected(true, true, false);
        EXPECT_EQ(!Find().empty(), isRelevant)
            << current.front().first << current.front().second << " " << prior.front().first << prior.front().second;
    }
}

TEST_F(RelevantStudyTest, DamagedSettingsSwitchItOff) {
    store.CreateKey(root + "\\Criteria1");
    store.CreateKey(root + "\\Criteria2\\DicomAttribute1"); // without a tag
    AddStudy("1", "20040101", "10", "CT").SetSelected(true, true, false);
    AddStudy("2", "20030101", "10", "CT");
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    EXPECT_EQ(Find(), Elements{});
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
    EXPECT_EQ(boxes.Texts(), std::vector<std::string>{"Initialising Relevant Study using registry failed.\n\n"
                                                      "Relevant Study will be disabled\n"});
}
