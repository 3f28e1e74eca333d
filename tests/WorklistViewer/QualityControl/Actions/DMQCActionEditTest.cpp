#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Operations/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"
#include "Platform/Texts/StringTable.h"
#include "Support/Failures.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEditExpert.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"
#include "samples/SampleStudies.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

namespace {

class DMQCActionEditTest : public QualityControlTest {
protected:
    DMQCActionEditExpert MakeAction(const std::string& patientId, int level) {
        return {"Edit", location, *GetImages(patientId).front(), level};
    }

    void StoreAge(const std::string& patientId, int study, const std::string& age) {
        Attributes values;
        values.SetAttributeValue(tag::PatientAge, age);
        values.SetAttributeValue(tag::StudyInstanceUID,
                                 GetStoredValue(*GetImages(patientId, study).front(), tag::StudyInstanceUID));
        std::string transaction;
        ASSERT_EQ(DMLumedraWorkflow::ModifyStudy(values, location, transaction), pending);
        ASSERT_EQ(WaitForTransaction(transaction, location), 0);
    }
};

} // namespace

TEST_F(DMQCActionEditTest, OffersWhatIsConfiguredFromItsLevelUp) {
    const auto offered = [&](int level) {
        const auto action =
            level == level::Image ? DMQCActionEditExpert("Edit", location, GetImages("A1")) : MakeAction("A1", level);
        std::vector<std::uint32_t> tags;
        for (const auto* definition : action.GetEditableAttributes())
            tags.push_back(definition->tag);
        return tags;
    };
    EXPECT_THAT(offered(level::Patient),
                ElementsAre(tag::PatientID, tag::PatientName, tag::PatientSex, tag::PatientBirthDate));
    EXPECT_THAT(offered(level::Study), SizeIs(9));
    EXPECT_THAT(offered(level::Image), SizeIs(16));
    GetQualityControlConfiguration().tags = {tag::PatientID, tag::PatientName, tag::StudyDescription};
    EXPECT_THAT(offered(level::Study),
                ElementsAre(tag::PatientID, tag::PatientName, tag::PatientSex, tag::PatientBirthDate, tag::StudyDate,
                            tag::StudyTime, tag::AccessionNumber, tag::ReferringPhysicianName, tag::StudyDescription))
        << "nobody keeps parts of another patient";
    EXPECT_TRUE(MakeAction("A1", level::Patient).IsAllowed(false));
    EXPECT_FALSE(MakeAction("A1", level::Study).IsAllowed(false));
    EXPECT_TRUE(MakeAction("A1", level::Study).IsAllowed(true));
}

TEST_F(DMQCActionEditTest, AMisspeltNameIsCorrectedInAllStudiesOfThePatientAndNowhereElse) {
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientName, "Hansen^Änne"}}));
    EXPECT_TRUE(action.IsValid());
    EXPECT_EQ(action.GetHint(), platform::LoadString(20052));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::StudyInstanceUID}), SizeIs(3));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::PatientBirthDate}),
                ElementsAre("A1 Hansen^Änne 19600315", "A1 Hansen^Änne 19600315", "B1 Berg^Bo 19710402"));
}

TEST_F(DMQCActionEditTest, StudiesThatTellDifferentlyWhoThePatientIsGetWhatTheUserConfirms) {
    samples::Patient wilma{.id = "C1", .name = "Weight^Wilma", .birthDate = "19600101", .sex = "F"};
    Store(samples::CrThorax({.patient = wilma, .matrix = 16}), {{tag::PatientAge, "065Y"}});
    wilma.birthDate = "19500101";
    wilma.sex = "M";
    Store(samples::CrThorax({.patient = wilma, .number = 2, .matrix = 16}), {{tag::PatientAge, "075Y"}});
    QueryWorkList();
    auto action = MakeAction("C1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {})); // he sees one birth date and sex, and finds them right
    EXPECT_TRUE(action.IsModified(tag::PatientBirthDate) && action.IsModified(tag::PatientSex));
    EXPECT_FALSE(action.IsModified(tag::PatientName));
    EXPECT_EQ(CarryOut(action), 0);
    const std::string shown = GetStoredValue(*GetImages("C1").front(), tag::PatientBirthDate) + ' ' +
                              GetStoredValue(*GetImages("C1").front(), tag::PatientSex);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientBirthDate, tag::PatientSex}),
                testing::IsSupersetOf({"C1 " + shown, "C1 " + shown}));
}

TEST_F(DMQCActionEditTest, ImagesThatComeAfterACorrectionOfTheirSeriesGetItWithoutBeingChangedAnyMore) {
    const auto images = samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .matrix = 16});
    Store({images.front()}, {{tag::SeriesInstanceUID, "1.2.3"}, {tag::SeriesDescription, "Schulter links"}});
    Store({images.back()}, {{tag::SeriesInstanceUID, "1.2.3"}, {tag::SeriesDescription, "Schulter rechts"}});
    QueryWorkList();
    auto action = MakeAction("C1", level::Series);
    const std::string shown = GetStoredValue(*GetImages("C1").front(), tag::SeriesDescription);
    action.SetModifiedAttributes(Edit(action, {}));
    EXPECT_THAT(action.GetModifiedAttributes().GetAttributes(), SizeIs(1));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("IMAGE", {tag::PatientID, tag::SeriesDescription}),
                testing::IsSupersetOf({"C1 " + shown, "C1 " + shown}));
    action.SetModifiedAttributes(Edit(action, {}));
    EXPECT_EQ(action.GetHint(), platform::LoadString(20045));
}

TEST_F(DMQCActionEditTest, WhatAColleagueHasCorrectedMeanwhileStays) {
    struct Correction {
        int level;
        std::uint32_t tag;
        std::string value;
    };
    const std::pair<Correction, Correction> cases[] = {
        {{level::Study, tag::AccessionNumber, "RIGHT"}, {level::Study, tag::StudyDescription, "Chest"}},
        {{level::Series, tag::SeriesDescription, "Scout"}, {level::Series, tag::BodyPartExamined, "ABDOMEN"}},
        {{level::Study, tag::StudyDescription, "Belly"}, {level::Series, tag::BodyPartExamined, "PELVIS"}},
    };
    for (const auto& [colleagues, own] : cases) {
        QueryWorkList();
        auto first = MakeAction("A1", colleagues.level), second = MakeAction("A1", own.level);
        first.SetModifiedAttributes(Edit(first, {{colleagues.tag, colleagues.value}}));
        EXPECT_EQ(CarryOut(first), 0);
        second.SetModifiedAttributes(Edit(second, {{own.tag, own.value}}));
        EXPECT_THAT(second.GetModifiedAttributes().GetAttributes(), SizeIs(1));
        EXPECT_EQ(CarryOut(second), 0);
        EXPECT_THAT(AskArchive("IMAGE", {colleagues.tag, own.tag}),
                    testing::Contains(colleagues.value + " " + own.value));
    }
}

TEST_F(DMQCActionEditTest, WhatCannotBeRightIsRefusedWithAReason) {
    const auto accessionNumberOfBo = GetStoredValue(*GetImages("B1").front(), tag::AccessionNumber);
    const struct {
        int level;
        Changes changes;
        unsigned hint;
    } cases[] = {
        {level::Patient, {}, 20045},
        {level::Patient, {{tag::PatientName, "Hansen^Anna "}}, 20045},
        {level::Patient, {{tag::PatientName, "Hansen^A*"}}, 20035},
        {level::Patient, {{tag::PatientBirthDate, "19600231"}}, 20036},
        {level::Patient, {{tag::PatientBirthDate, "20240312"}}, 20040},
        {level::Patient, {{tag::PatientID, " "}}, 20042},
        {level::Patient, {{tag::PatientID, "A\\2"}}, 20123},
        {level::Patient, {{tag::PatientName, std::string(65, 'x')}}, 20123},
        {level::Study, {{tag::AccessionNumber, "12345678901234567"}}, 20123},
        {level::Patient, {{tag::PatientSex, "W"}}, 20124},
        {level::Patient, {{tag::PatientID, "B1"}}, 20037},
        {level::Patient, {{tag::PatientID, " B1"}, {tag::PatientName, "Berg^Bo"}}, 20037}, // born on another day
        {level::Patient, {{tag::PatientID, "B1"}, {tag::PatientBirthDate, "02.04.1971"}}, 20036},
        {level::Study, {{tag::PatientID, "B1"}}, 20037}, // else Bo would get Anna's name
        {level::Series, {{tag::PatientID, "B1"}}, 20037},
        {level::Study, {{tag::AccessionNumber, accessionNumberOfBo}}, 20038},
        {level::Study, {{tag::StudyDate, ""}}, 20036},
        {level::Study, {{tag::StudyTime, "25:00"}}, 20125},
    };
    for (const auto& [level, changes, hint] : cases) {
        auto action = MakeAction("A1", level);
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_FALSE(action.IsValid()) << hint;
        const auto expected = platform::LoadString(hint);
        EXPECT_THAT(action.GetHint(), HasSubstr(expected.substr(expected.rfind('.', expected.size() - 2) + 1))) << hint;
        EXPECT_THAT(test::FailureOf([&] { action.Execute(); }), HasSubstr(action.GetHint()));
    }
    for (const auto* const service : {"set", "modify"})
        for (const auto& request : archive.Seen("request"))
            EXPECT_NE(request["service"], service);
}

TEST_F(DMQCActionEditTest, NamesAndCodesAreStoredAsArchivesWriteThemHoweverTheyAreTyped) {
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientName, "Hansen, Änne "}, {tag::PatientSex, "o"}}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientName, tag::PatientSex}),
                testing::IsSupersetOf({"Hansen^Änne O", "Hansen^Änne O"}));
}

TEST_F(DMQCActionEditTest, DatesAndTimesAreTypedAsTheyAreShown) {
    auto study = MakeAction("B1", level::Study);
    study.SetModifiedAttributes(Edit(study, {{tag::StudyTime, "09:12:30"}}));
    EXPECT_EQ(CarryOut(study), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::StudyTime}), testing::Contains("B1 091230"));

    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientBirthDate, FormatDicomDate("19600316")}}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientBirthDate}), testing::IsSupersetOf({"19600316", "19600316"}));

    auto merge = MakeAction("A1", level::Patient);
    merge.SetModifiedAttributes(Edit(merge, {{tag::PatientID, "B1"},
                                             {tag::PatientName, "Berg, Bo"},
                                             {tag::PatientBirthDate, FormatDicomDate("19710402")},
                                             {tag::PatientSex, "M"}}));
    EXPECT_TRUE(merge.IsValid()) << merge.GetHint();
}

TEST_F(DMQCActionEditTest, NamesMayBeWrittenInSeveralWays) {
    const std::string name = "Wang^" + std::string(50, 'x') + "=王^小東";
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientName, name}}));
    EXPECT_TRUE(action.IsValid()) << action.GetHint();
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientName}), ElementsAre("Berg^Bo", name, name));
}

TEST_F(DMQCActionEditTest, APatientGetsANewIdWithAllStudies) {
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "A2"}}));
    EXPECT_EQ(action.GetHint(), platform::LoadString(20052));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName}),
                ElementsAre("A2 Hansen^Anna", "A2 Hansen^Anna", "B1 Berg^Bo"));
}

// Two emergencies of one night, whom the work list cannot tell apart
TEST_F(DMQCActionEditTest, WhoHasNoPatientIdGetsOneAndNobodyElseDoes) {
    const auto ask = [&] {
        return AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::NumberOfStudyRelatedInstances});
    };
    const samples::Patient unknown{.id = "NONE", .name = "Unknown", .birthDate = ""};
    Store(samples::CtThorax({.patient = unknown, .number = 3, .matrix = 16, .images = 3}), {{tag::PatientID, ""}});
    Store(samples::CrThorax({.patient = unknown, .number = 4, .matrix = 16}), {{tag::PatientID, ""}});
    const auto before = ask();
    const auto correct = [&](const Changes& changes) {
        QueryWorkList();
        auto action = MakeAction("", level::Patient);
        action.PrepareImageList();
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_FALSE(action.ChangesPatient()) << "the archive would take the empty ID for anybody";
        if (!action.IsValid())
            return action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        return std::string();
    };
    EXPECT_THAT(correct({{tag::PatientID, "B1"}}), HasSubstr("Berg, Bo")) << "it is somebody else's";
    EXPECT_EQ(ask(), before);
    const auto studies = AskArchive("STUDY", {tag::StudyInstanceUID});
    EXPECT_EQ(correct({{tag::PatientID, "C1"}, {tag::PatientName, "Found^Frida"}}), "");
    EXPECT_THAT(ask(), testing::IsSupersetOf({"C1 Found^Frida 4", "Unknown 2"}));
    EXPECT_EQ(correct({{tag::PatientID, "B1"},
                       {tag::PatientName, "Berg^Bo"},
                       {tag::PatientSex, "M"},
                       {tag::PatientBirthDate, "19710402"}}),
              "");
    EXPECT_THAT(ask(), testing::IsSupersetOf({"C1 Found^Frida 4", "B1 Berg^Bo 2"}));
    EXPECT_THAT(AskArchive("STUDY", {tag::StudyInstanceUID}), testing::UnorderedElementsAreArray(studies));
}

TEST_F(DMQCActionEditTest, WhatComesWhileAnEmergencyWithoutAnIdIsGivenHisNameGoesAlong) {
    const auto images = samples::CrThorax({.patient = {.id = "NONE", .name = "Unknown"}, .matrix = 16});
    Store({images.front()}, {{tag::PatientID, ""}});
    QueryWorkList();
    auto action = MakeAction("", level::Patient);
    action.PrepareImageList();
    Store({images.back()}, {{tag::PatientID, ""}});
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "C1"}, {tag::PatientName, "Found^Frida"}}));
    EXPECT_EQ(action.GetImagesOfPatient().size(), 2u) << "which the last step tells";
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("IMAGE", {tag::PatientID, tag::PatientName}), testing::Contains("C1 Found^Frida").Times(2));
}

TEST_F(DMQCActionEditTest, AnImageThatComesUnderTheProvisionalNameAfterTheCorrectionCanBeCorrectedToo) {
    const auto images = samples::CrThorax(
        {.patient = {.id = "C1", .name = "Found^Frida", .birthDate = "19600101", .sex = "F"}, .matrix = 16});
    Store({images.front()});
    Store(samples::CrThorax(
        {.patient = {.id = "TEMP1", .name = "Next^Emergency", .birthDate = "19800101"}, .number = 2, .matrix = 16}));
    constexpr struct {
        const char* provisionalId;
        bool moves;
        bool isLoaded = true;
    } cases[] = {{"", false}, {"", false, false}, {"", true}, {"TEMP1", false}, {"TEMP1", true}};
    for (const auto& [provisionalId, moves, isLoaded] : cases) {
        SCOPED_TRACE(std::string(provisionalId) + (moves ? " moved" : " edited") + (isLoaded ? " when loaded" : ""));
        Store({images.back()},
              {{tag::PatientID, provisionalId}, {tag::PatientName, "Unknown"}, {tag::PatientBirthDate, ""}});
        QueryWorkList();
        auto next = MakeAction("TEMP1", level::Patient);
        next.SetModifiedAttributes(Edit(next, {{tag::PatientID, "C2"}}));
        EXPECT_EQ(next.GetRemarks().find("1 of them came into a study of Found, Frida") != std::string::npos,
                  *provisionalId != 0);
        const auto shown = GetImages("C1");
        DMQCActionEditExpert edit("", location, *shown.front(), level::Patient);
        DMQCActionMove move("", location, shown, true);
        DMQCActionEdit& action = moves ? move : edit;
        if (isLoaded)
            action.LoadValues(shown);
        action.SetModifiedAttributes(Edit(action, {}));
        ASSERT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_THAT(testing::PrintToString(action.FindOtherNamesInImages()) + action.GetRemarks(), HasSubstr("Unknown"))
            << "which the last step tells";
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(AskArchive("IMAGE", {tag::PatientID, tag::PatientName, tag::PatientBirthDate}),
                    testing::IsSupersetOf({"C1 Found^Frida 19600101", "C1 Found^Frida 19600101",
                                           "TEMP1 Next^Emergency 19800101", "TEMP1 Next^Emergency 19800101"}));
    }
}

TEST_F(DMQCActionEditTest, ACorrectedIdentityLeavesWhatEachStudyTellsBesides) {
    const samples::Patient wilma{.id = "C1", .name = "Weight^Wilma"};
    Store(samples::CrThorax({.patient = wilma, .matrix = 16}), {{tag::PatientWeight, "60"}});
    Store(samples::CrThorax({.patient = wilma, .number = 2, .matrix = 16}),
          {{tag::PatientWeight, "90"}, {tag::Allergies, "Latex"}});
    QueryWorkList();
    auto action = MakeAction("C1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "C2"}, {tag::PatientName, "Waite^Wilma"}}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::PatientWeight, tag::Allergies}),
                testing::IsSupersetOf({"C2 Waite^Wilma 60 ", "C2 Waite^Wilma 90 Latex"}));
}

TEST_F(DMQCActionEditTest, ACorrectedWeightIsThatOfOneStudyWhoeverGetsIt) {
    GetQualityControlConfiguration().tags.push_back(tag::PatientWeight);
    const samples::Patient wilma{.id = "C1", .name = "Weight^Wilma"};
    Store(samples::CrThorax({.patient = wilma, .matrix = 16}), {{tag::PatientWeight, "60"}});
    Store(samples::CrThorax({.patient = wilma, .number = 2, .matrix = 16}), {{tag::PatientWeight, "90"}});
    const auto correct = [&](const Changes& changes) {
        QueryWorkList();
        auto action = MakeAction("C1", level::Study);
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        return AskArchive("STUDY", {tag::PatientID, tag::PatientWeight});
    };
    EXPECT_THAT(correct({{tag::PatientWeight, "65"}}), testing::IsSupersetOf({"C1 65", "C1 90"}));
    const Changes toBo{{tag::PatientID, "B1"},
                       {tag::PatientName, "Berg^Bo"},
                       {tag::PatientSex, "M"},
                       {tag::PatientBirthDate, "19710402"},
                       {tag::PatientWeight, "70"}};
    EXPECT_THAT(correct(toBo), testing::IsSupersetOf({"B1 ", "B1 70", "B1 90"}));
    EXPECT_THAT(MakeAction("A1", level::Patient).GetEditableAttributes(), SizeIs(4)); // it is another in each study
}

TEST_F(DMQCActionEditTest, WhatTheWorkListWasNotToldStaysAsItIs) {
    for (DMDicomTreeElement* element = GetImages("A1").front(); element; element = element->GetParent())
        element->RemoveAttribute(tag::PatientSex);
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "A2"}}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientSex}), ElementsAre("A2 F", "A2 F", "B1 M"));
}

// One of them may have been misspelt.
TEST_F(DMQCActionEditTest, TwoRecordsOfOnePatientBecomeOneWithoutOverwritingWhatIsKnownOfHim) {
    for (const std::string name : {"Berg^Bo", "Bergh^Bo"}) {
        Store(samples::CrThorax(
                  {.patient = {.id = "B2", .name = name, .birthDate = "19710402", .sex = "M"}, .matrix = 16}),
              {{tag::Allergies, "Latex"}});
        QueryWorkList();
        auto action = MakeAction("B2", level::Patient);
        action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "B1"}, {tag::PatientName, "Berg^Bo"}}));
        EXPECT_EQ(action.GetHint(), platform::LoadString(20063));
        EXPECT_TRUE(action.IsValid());
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientName, tag::Allergies}),
                    testing::IsSupersetOf({"B1 Berg^Bo ", "B1 Berg^Bo Latex"}))
            << name;
    }
    for (const auto& request : archive.Seen("request"))
        for (const auto* const tag : {"00101030", "00102110", "00101010"}) // weight, allergies, age
            EXPECT_FALSE(request["service"] == "set" && request.Has(tag)) << tag;
}

TEST_F(DMQCActionEditTest, AnIdThatTwoPeopleShareIsNoPlaceForAThird) {
    Store(samples::CrThorax({.patient = {.id = "B1", .name = "Other^Olga"}, .number = 2, .matrix = 16}));
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "B1"},
                                               {tag::PatientName, "Berg^Bo"},
                                               {tag::PatientSex, "M"},
                                               {tag::PatientBirthDate, "19710402"}}));
    EXPECT_FALSE(action.IsValid());
    EXPECT_THAT(action.GetHint(), AllOf(StartsWith(platform::FormatString(20037, {"B1"})), HasSubstr("Other, Olga")));
}

TEST_F(DMQCActionEditTest, ASearchThatFailsDoesNotMeanThatThereIsNoSuchPatient) {
    auto action = MakeAction("A1", level::Patient);
    for (const auto* const fault : {"status 0xA700", "drop 0"}) {
        archive.Order("fault find " + std::string(fault));
        action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "A2"}}));
        EXPECT_FALSE(action.IsValid()) << fault;
        EXPECT_THAT(action.GetHint(), HasSubstr("could not be searched"));
        archive.Order("clear");
    }
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "A2"}}));
    EXPECT_TRUE(action.IsValid());
}

TEST_F(DMQCActionEditTest, TheAgeFollowsTheDatesInTheStudyThatIsEditedOnly) {
    auto study = MakeAction("A1", level::Study);
    study.SetModifiedAttributes(Edit(study, {{tag::StudyDate, "20200314"}}));
    ASSERT_TRUE(study.IsValid());
    EXPECT_EQ(study.GetModifiedAttributes().GetAttributeDisplayValue(tag::PatientAge), "059Y");
    EXPECT_EQ(CarryOut(study), 0);
    const auto requests = archive.Seen("request");
    EXPECT_TRUE(std::ranges::none_of(requests, [](const auto& request) { return request["service"] == "set"; }));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::StudyDate, tag::PatientAge}),
                ElementsAre("A1 20120311 ", "A1 20200314 059Y", "B1 20240311 "));
}

TEST_F(DMQCActionEditTest, ACorrectedBirthDateCorrectsTheAgeInEachStudy) {
    StoreAge("A1", 0, "063Y");
    StoreAge("A1", 1, "051Y");
    auto action = MakeAction("A1", level::Patient);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientBirthDate, "20130101"}}));
    EXPECT_EQ(action.GetHint(), platform::LoadString(20040)); // the other study is older than that
    action.SetModifiedAttributes(Edit(action, {{tag::PatientBirthDate, "19600310"}}));
    EXPECT_EQ(action.GetTransactionCount(), 3);
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientBirthDate, tag::PatientAge}),
                ElementsAre("A1 19600310 052Y", "A1 19600310 064Y", "B1 19710402 "));
}

TEST_F(DMQCActionEditTest, AnAgeStaysWhereNobodyKnowsTheBirthDate) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Unknown", .birthDate = ""}, .matrix = 16}));
    QueryWorkList();
    StoreAge("C1", 0, "040Y");
    QueryWorkList();
    GetQualityControlConfiguration().tags.push_back(tag::PatientAge);
    auto study = MakeAction("C1", level::Study);
    study.SetModifiedAttributes(Edit(study, {{tag::StudyDate, "20200314"}}));
    EXPECT_TRUE(study.IsValid()) << study.GetHint();
    EXPECT_FALSE(study.IsModified(tag::PatientAge));
    EXPECT_THAT(MakeAction("C1", level::Patient).GetEditableAttributes(), SizeIs(4)); // it is another in each study

    StoreAge("A1", 0, "063Y");
    QueryWorkList();
    auto unknown = MakeAction("A1", level::Study);
    unknown.SetModifiedAttributes(Edit(unknown, {{tag::PatientBirthDate, ""}}));
    EXPECT_TRUE(unknown.IsValid()) << unknown.GetHint();
    EXPECT_FALSE(unknown.IsModified(tag::PatientAge));
}

TEST_F(DMQCActionEditTest, WhatTheArchiveHasNotDoneCountsAsFailed) {
    const struct {
        const char* fault;
        const char* reason;
    } cases[] = {{"set status 0x0124", "Your login may have expired"}, {"set drop 0", "It may have done"}};
    for (const auto& [fault, reason] : cases) {
        auto action = MakeAction("A1", level::Patient);
        action.SetModifiedAttributes(Edit(action, {{tag::PatientName, "Hansen^Änne"}}));
        archive.Order("fault " + std::string(fault));
        EXPECT_THAT(test::FailureOf([&] { CarryOut(action); }), HasSubstr(reason));
        EXPECT_EQ(action.GetFailedTransactionCount(), 1);
        EXPECT_EQ(action.GetTransactionId(), "");
        archive.Order("clear");
    }
    EXPECT_THAT(AskArchive("PATIENT", {tag::PatientName}), ElementsAre("Berg^Bo", "Hansen^Anna"));
}

// An image has told in which letters the archive writes, and the list shows the name in them.
TEST_F(DMQCActionEditTest, WhoseNameAnArchiveWritesInUntoldLettersDoesNotSeemToBeChangedElsewhere) {
    Store(samples::CrThorax(
        {.patient = {.id = "C1", .name = "Διονυσιος^Αννα", .characterSet = "ISO_IR 126"}, .matrix = 16}));
    archive.Order("no-character-set");
    QueryWorkList();
    MakeAction("C1", level::Study).LoadValues({GetImages("C1").front()});
    QueryWorkList();
    EXPECT_THAT(MakeAction("C1", level::Study).FindOwners(), SizeIs(1));
}

TEST_F(DMQCActionEditTest, ImagesThatHaveGoneMeanwhileEndTheActionButNotOneThatRuns) {
    auto running = MakeAction("A1", level::Study);
    running.SetModifiedAttributes(Edit(running, {{tag::StudyDescription, "Changed"}}));
    auto late = MakeAction("A1", level::Study);
    const auto values = Edit(late, {{tag::StudyDescription, "Late"}});
    workList.RemoveAllChildren();
    EXPECT_EQ(CarryOut(running), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::StudyDescription}), testing::Contains("Changed"));
    EXPECT_THROW(late.SetModifiedAttributes(values), DMException);
}
