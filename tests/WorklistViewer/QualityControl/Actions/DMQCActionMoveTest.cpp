#include "WorklistViewer/QualityControl/Actions/DMQCActionMove.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/StringTable.h"
#include "WorklistViewer/QualityControl/Actions/PersonalData.h"
#include "WorklistViewer/QualityControl/QualityControlTest.h"

using testing::ElementsAre;
using testing::SizeIs;

namespace {

class DMQCActionMoveTest : public QualityControlTest {
protected:
    // Anna's CT has two series, of which the second has the slices.
    DMImage& GetSlice() { return *GetImages("A1").back(); }
    std::string GetAccessionNumber(const std::string& patientId) {
        return GetStoredValue(*GetImages(patientId).front(), tag::AccessionNumber);
    }
    std::string GetStudy(const std::string& patientId) {
        return GetStoredValue(*GetImages(patientId).front(), tag::StudyInstanceUID);
    }
    std::vector<std::string> GetHomesOfCtSeries() const {
        auto series = AskArchive("SERIES", {tag::Modality, tag::PatientID, tag::PatientName});
        std::erase_if(series, [](const auto& line) { return !line.starts_with("CT"); });
        return series;
    }

    const Changes toBo{{tag::PatientID, "B1"},
                       {tag::PatientName, "Berg^Bo"},
                       {tag::PatientSex, "M"},
                       {tag::PatientBirthDate, "19710402"}};
};

} // namespace

TEST_F(DMQCActionMoveTest, ImagesOfSeveralStudiesAreMovedByNobody) {
    auto images = GetImages("A1");
    const auto spreadOf = [&](const Images& sources) {
        const DMQCActionMove action("", location, sources, true);
        EXPECT_EQ(action.IsAllowed(false), action.GetSourceSpreadLevel() < level::Patient);
        return action.GetSourceSpreadLevel();
    };
    EXPECT_EQ(spreadOf({images[1], images[2]}), level::Series);
    EXPECT_EQ(spreadOf(images), level::Study);
    images.push_back(GetImages("A1", 1).front());
    EXPECT_EQ(spreadOf(images), level::Patient);
    EXPECT_EQ(DMQCActionMove("", location, GetSlice(), level::Series, false).GetSourceSpreadLevel(), level::Study);
    EXPECT_FALSE(DMQCActionMove("", location, GetSlice(), level::Series, false).IsAllowed(false));
}

TEST_F(DMQCActionMoveTest, ASeriesGoesToAnotherPatientInANewStudy) {
    DMQCActionMove action("", location, GetSlice(), level::Series, false);
    action.SetModifiedAttributes(Edit(action, toBo));
    EXPECT_TRUE(action.IsValid()) << action.GetHint();
    EXPECT_EQ(action.GetHint(), platform::LoadString(20065));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(GetHomesOfCtSeries(), ElementsAre("CT A1 Hansen^Anna", "CT B1 Berg^Bo"));
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID}), SizeIs(4));
}

// Whoever searches by accession number or dictates would meet the order of another study.
TEST_F(DMQCActionMoveTest, AMovedSeriesBearsTheAccessionNumberAndReferrerOfTheStudyItIsIn) {
    const std::string ofBo = GetAccessionNumber("B1");
    const struct {
        int level;
        std::string typedNumber, numberAfter, referrerAfter;
    } cases[] = {
        {level::Series, "", "", ""},
        {level::Series, "NEW-1", "NEW-1", ""},
        {level::Series, ofBo, ofBo, "Bos^Doctor"},
        {level::Study, "", "OLD", "Former^Doctor"}, // all of the order has come along
    };
    Store(samples::CrThorax(
              {.patient = {.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"}, .matrix = 16}),
          {{tag::ReferringPhysicianName, "Bos^Doctor"}});
    for (int number = 1; const auto& [level, typedNumber, numberAfter, referrerAfter] : cases) {
        const std::string id = "C" + std::to_string(number++);
        Store(samples::CtThorax({.patient = {.id = id, .name = "Wrong^Wilma"}, .matrix = 16}),
              {{tag::AccessionNumber, "OLD"}, {tag::ReferringPhysicianName, "Former^Doctor"}});
        QueryWorkList();
        DMQCActionMove action("", location, *GetImages(id).back(), level, false);
        Changes changes = toBo;
        if (!typedNumber.empty())
            changes.emplace_back(tag::AccessionNumber, typedNumber);
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(
            AskArchive("SERIES", {tag::PatientID, tag::Modality, tag::AccessionNumber, tag::ReferringPhysicianName}),
            testing::Contains("B1 CT " + numberAfter + " " + referrerAfter));
    }
}

// It may have come into that study by mistake, and the archive then gives it the date and time of the other images.
TEST_F(DMQCActionMoveTest, WhatIsTakenOutOfAStudyBearsTheDateAndTimeThatItsImagesTell) {
    const struct {
        Changes studyBefore, imagesTell, typed;
        std::string studyAfter;
    } cases[] = {
        {{{tag::StudyTime, "020000"}}, {}, {}, "20240110 091400"},
        {{{tag::StudyDate, "20240109"}, {tag::StudyTime, "020000"}}, {}, {}, "20240110 091400"},
        {{{tag::StudyTime, "020000"}}, {{tag::SeriesTime, "000000"}, {tag::ContentTime, "0913"}}, {}, "20240110 0913"},
        {{{tag::StudyTime, "020000"}}, {{tag::SeriesTime, ""}, {tag::ContentTime, ""}}, {}, "20240110 020000"},
        {{{tag::StudyDate, "20240109"}, {tag::StudyTime, "020000"}},
         {},
         {{tag::StudyDate, "20240108"}, {tag::StudyTime, "10:00"}},
         "20240108 1000"},
    };
    for (int number = 1; const auto& [studyBefore, imagesTell, typed, studyAfter] : cases) {
        const std::string id = "C" + std::to_string(number++);
        auto headers = studyBefore;
        headers.insert(headers.end(), imagesTell.begin(), imagesTell.end());
        const auto images = samples::CrThorax(
            {.patient = {.id = id, .name = "Twice^Tom"}, .date = "20240110", .time = "091200", .matrix = 16});
        Store({images.front()}, headers);
        QueryWorkList();
        DMQCActionMove action("", location, *GetImages(id).front(), level::Series, false);
        Changes changes{{tag::AccessionNumber, "NEW" + id}};
        changes.insert(changes.end(), typed.begin(), typed.end());
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(AskArchive("STUDY", {tag::AccessionNumber, tag::StudyDate, tag::StudyTime}),
                    testing::Contains("NEW" + id + " " + studyAfter));
    }
}

// Weight and size were taken for the study, but allergies came with the name.
TEST_F(DMQCActionMoveTest, NobodyGetsTheAllergiesOfAnother) {
    Store(samples::CrThorax({.patient = {.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"},
                             .number = 2,
                             .matrix = 16}),
          {{tag::Allergies, "Penicillin"}, {tag::PatientWeight, "90"}});
    const struct {
        int level;
        Changes changes;
        std::string allergies, after;
    } cases[] = {
        {level::Study, {{tag::PatientID, "C2"}}, "-", "C2 60 Latex"}, // the same person
        {level::Study, {{tag::PatientID, "C3"}, {tag::PatientName, "New^Nora"}}, "", "C3 60 "},
        {level::Study, toBo, "Penicillin", "B1 60 Penicillin"},
        {level::Patient, toBo, "Penicillin", "B1 60 Penicillin"},
    };
    for (int number = 1; const auto& [level, changes, allergies, after] : cases) {
        Store(samples::CrThorax({.patient = {.id = "C1", .name = "Latz^Lola"}, .number = number++, .matrix = 16}),
              {{tag::Allergies, "Latex"}, {tag::PatientWeight, "60"}});
        QueryWorkList();
        DMQCActionMove action("", location, *GetImages("C1").front(), level, false);
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(action.GetModifiedAttributes().GetAttributeDisplayValue(tag::Allergies).value_or("-"), allergies);
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientWeight, tag::Allergies}),
                    testing::Contains(after));
    }
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::PatientWeight, tag::Allergies}),
                testing::Contains("B1 90 Penicillin"));
}

// A device copies it from the order, also from a wrong one. Who has no ID had no order: it was typed for him.
TEST_F(DMQCActionMoveTest, WhatADeviceHasCopiedFromTheWrongOrderDoesNotGoAlong) {
    Store(samples::CrThorax({.patient = {.id = "B1", .name = "Berg^Bo", .birthDate = "19710402", .sex = "M"},
                             .number = 2,
                             .matrix = 16}),
          {{tag::MedicalAlerts, "Asthma"}});
    Changes ofWilma{{tag::MedicalAlerts, "MRSA"},      {tag::PatientComments, "Pacemaker"},
                    {tag::PregnancyStatus, "3"},       {tag::OtherPatientIDs, "OLD"},
                    {tag::OtherPatientNames, "Wrong"}, {tag::AdditionalPatientHistory, "Stroke"},
                    {tag::PatientWeight, "60"},        {tag::PatientID, ""}};
    const struct {
        std::string id;
        int level;
        Changes changes;
        std::string after;
    } cases[] = {
        {"C1", level::Study, {{tag::PatientID, "C2"}}, "C2 60 MRSA Pacemaker 3 OLD Wrong Stroke"}, // the same person
        {"C1", level::Study, toBo, "B1 60 Asthma     "},
        {"C1", level::Series, {{tag::PatientID, "C3"}, {tag::PatientName, "New^Nora"}}, "C3 60      "},
        {"", level::Study, toBo, "B1 60 MRSA Pacemaker 3 OLD Wrong Stroke"},
    };
    for (int number = 1; const auto& [id, level, changes, after] : cases) {
        ofWilma.back().second = id;
        Store(samples::CrThorax({.patient = {.id = "C1", .name = "Wrong^Wilma"}, .number = number++, .matrix = 16}),
              ofWilma);
        QueryWorkList();
        DMQCActionMove action("", location, *GetImages(id).front(), level, false);
        action.PrepareImageList();
        action.SetModifiedAttributes(Edit(action, changes));
        EXPECT_TRUE(action.IsValid()) << action.GetHint();
        EXPECT_EQ(CarryOut(action), 0);
        EXPECT_THAT(AskArchive("IMAGE", {tag::PatientID, tag::PatientWeight, tag::MedicalAlerts, tag::PatientComments,
                                         tag::PregnancyStatus, tag::OtherPatientIDs, tag::OtherPatientNames,
                                         tag::AdditionalPatientHistory}),
                    testing::Contains(after));
    }

    Store({samples::CrThorax({.patient = {.id = "C4", .name = "Plain^Paula"}, .matrix = 16}).front()});
    QueryWorkList();
    DMQCActionMove action("", location, *GetImages("C4").front(), level::Study, false);
    action.PrepareImageList();
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "C5"}, {tag::PatientName, "New^Nina"}}));
    EXPECT_EQ(CarryOut(action), 0);
    for (const auto& request : archive.Seen("request"))
        EXPECT_FALSE(request["service"] == "modify" && request.Has("00104000")) << "no empty ones where there was none";
}

TEST_F(DMQCActionMoveTest, NoImageStaysBehindThatTheWorkListDoesNotKnow) {
    DMQCActionMove action("", location, GetSlice(), level::Study, false);
    EXPECT_THAT(action.GetSources(), SizeIs(4));
    Store(samples::CtThorax({.patient = {.id = "A1", .name = "Hansen^Anna"}, .matrix = 16, .images = 5}));
    EXPECT_THAT(action.PrepareImageList(), SizeIs(6));
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "A2"}}));
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::NumberOfStudyRelatedInstances}),
                testing::IsSupersetOf({"A1 2", "A2 6"}));

    archive.Order("fault find status 0xA700");
    EXPECT_THROW(DMQCActionMove("", location, *GetImages("B1").front(), level::Study, false).PrepareImageList(),
                 DMException);
}

TEST_F(DMQCActionMoveTest, ASeriesGoesIntoTheStudyThatTheUserSees) {
    auto intoStudy = toBo;
    intoStudy.emplace_back(tag::AccessionNumber, GetAccessionNumber("B1"));
    intoStudy.emplace_back(tag::StudyInstanceUID, GetStudy("B1"));
    DMQCActionMove action("", location, GetSlice(), level::Series, false);
    action.SetModifiedAttributes(Edit(action, intoStudy));
    EXPECT_EQ(action.GetHint(), platform::LoadString(20067));

    // The user types the old patient again: the study that he had chosen is another patient's now.
    DMQCActionMove retyped("", location, GetSlice(), level::Series, false);
    retyped.SetModifiedAttributes(
        Edit(retyped, {{tag::StudyInstanceUID, GetStudy("B1")}, {tag::StudyDescription, "Changed"}}));
    EXPECT_EQ(retyped.GetModifiedAttributes().GetAttributeDisplayValue(tag::StudyInstanceUID), GetStudy("A1"));

    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::StudyInstanceUID}), SizeIs(3));
    EXPECT_THAT(GetHomesOfCtSeries(), ElementsAre("CT A1 Hansen^Anna", "CT B1 Berg^Bo"));
}

// Else they would be in no list of unread studies.
TEST_F(DMQCActionMoveTest, ImagesThatWereReadDoNotMarkTheUnreadOnesThatTheyJoin) {
    Store(samples::CrThorax({.patient = {.id = "C1", .name = "Wrong^Wilma"}, .matrix = 16}), {{tag::Diagnosed, "Y"}});
    Store(samples::CrThorax({.patient = {.id = "C2", .name = "Right^Rita"}, .matrix = 16}));
    QueryWorkList();
    DMQCActionMove action("", location, *GetImages("C1").front(), level::Series, false);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "C2"},
                                               {tag::PatientName, "Right^Rita"},
                                               {tag::AccessionNumber, GetAccessionNumber("C2")},
                                               {tag::StudyInstanceUID, GetStudy("C2")}}));
    EXPECT_TRUE(action.IsValid()) << action.GetHint();
    EXPECT_EQ(CarryOut(action), 0);
    EXPECT_EQ(AskForMark(location, "C1"), "Y");
    EXPECT_EQ(AskForMark(location, "C2"), "N");
}

// What has been moved out of its order has no accession number, and the scanner still sends to the former patient.
TEST_F(DMQCActionMoveTest, LateImagesFollowTheOthersIntoAStudyWithoutAccessionNumber) {
    for (const int level : {level::Image, level::Series, level::Study}) {
        const std::string id = "C" + std::to_string(level);
        const auto images =
            samples::CtThorax({.patient = {.id = id, .name = "Wrong^Wilma"}, .matrix = 16, .images = 3});
        const Changes ofOneSeries{{tag::SeriesInstanceUID, "1.2." + std::to_string(level)}};
        Store({images.begin(), images.begin() + 2}, ofOneSeries);
        QueryWorkList();
        DMQCActionMove first("", location, *GetImages(id).front(), level::Series, false);
        first.SetModifiedAttributes(Edit(first, toBo));
        EXPECT_EQ(CarryOut(first), 0);
        const auto study = first.GetModifiedAttributes().GetAttributeDisplayValue(tag::StudyInstanceUID).value_or("");

        Store({images.begin() + 2, images.end()}, ofOneSeries);
        QueryWorkList();
        auto intoStudy = toBo;
        intoStudy.insert(intoStudy.end(), {{tag::AccessionNumber, ""}, {tag::StudyInstanceUID, study}});
        auto rest = level == level::Image ? DMQCActionMove("", location, GetImages(id), false)
                                          : DMQCActionMove("", location, *GetImages(id).front(), level, false);
        rest.SetModifiedAttributes(Edit(rest, intoStudy));
        EXPECT_TRUE(rest.IsValid()) << rest.GetHint();
        EXPECT_EQ(CarryOut(rest), 0);
        EXPECT_THAT(AskArchive("STUDY", {tag::PatientID, tag::StudyInstanceUID, tag::NumberOfStudyRelatedInstances}),
                    testing::Contains("B1 " + study + " 4"));
    }
}

TEST_F(DMQCActionMoveTest, ManyImagesGoInSeveralTransactionsIntoOneNewStudy) {
    Store(samples::CtThorax({.patient = {.id = "C1", .name = "Many^Mona"}, .matrix = 16, .images = 1001}));
    QueryWorkList();
    const Changes toNewPatient{{tag::PatientID, "C2"}};
    {
        DMQCActionMove action("", location, *GetImages("C1").front(), level::Study, false);
        action.SetModifiedAttributes(Edit(action, toNewPatient));
        EXPECT_EQ(action.GetTransactionCount(), 2); // of the localizer and 999 slices, and of 2 slices
        EXPECT_EQ(action.GetHint(), platform::LoadString(20068));
        EXPECT_EQ(CarryOut(action), 0);
    }
    const auto homes = [&] { return AskArchive("STUDY", {tag::PatientID, tag::NumberOfStudyRelatedInstances}); };
    EXPECT_THAT(homes(), testing::Contains("C2 1002"));
    EXPECT_THAT(homes(), SizeIs(4));

    QueryWorkList();
    archive.Order("fault modify status 514 after 1");
    DMQCActionMove action("", location, *GetImages("C2").front(), level::Study, false);
    action.SetModifiedAttributes(Edit(action, {{tag::PatientID, "C3"}}));
    EXPECT_EQ(CarryOut(action), 514);
    EXPECT_THAT(homes(), testing::IsSupersetOf({"C2 1000", "C3 2"}));
}
