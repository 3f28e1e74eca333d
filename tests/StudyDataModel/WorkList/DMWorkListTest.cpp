#include "StudyDataModel/WorkList/DMWorkList.h"

#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Sorting/DMIndexSortingDicomTreeElement.h"
#include "StudyDataModel/Sorting/DMSortedDicomTreeElementVector.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/GetPatientNames.h"
#include "Support/Failures.h"

#include <gtest/gtest.h>
#include <random>

namespace {

DMImage& AddImage(DMDicomTreeElement& series) {
    series.AddChild(std::make_unique<DMImage>());
    return dynamic_cast<DMImage&>(*series.GetChildren().back());
}

// Patients in the order of an archive's answer; names sort Ann, Bob, Cid.
struct WorkListTest : testing::Test {
    DMWorkList workList;
    DMDicomTreeElement& cid = Add(workList, {{tag::PatientName, "CID"}, {tag::PatientID, "3"}});
    DMDicomTreeElement& ann = Add(workList, {{tag::PatientName, "ANN"}, {tag::PatientID, "1"}});
    DMDicomTreeElement& bob = Add(workList, {{tag::PatientName, "BOB"}, {tag::PatientID, "2"}});
    DMDicomTreeElement& study = Add(ann, {{tag::StudyInstanceUID, "1.1"}});
    DMDicomTreeElement& otherStudy = Add(ann, {{tag::StudyInstanceUID, "1.2"}});
    DMDicomTreeElement& bobsStudy = Add(bob, {{tag::StudyInstanceUID, "1.3"}});
    DMDicomTreeElement& series = Add(otherStudy, {{tag::Modality, "CT"}});
    DMImage& image = AddImage(series);
    DMImage& otherImage = AddImage(series);
};

} // namespace

TEST_F(WorkListTest, ElementsAreListedByLevel) {
    EXPECT_EQ(workList.GetElementsOfLevel(level::Patient), (Elements{&cid, &ann, &bob}));
    EXPECT_EQ(workList.GetElementsOfLevel(level::Study), (Elements{&study, &otherStudy, &bobsStudy}));
    EXPECT_EQ(workList.GetElementsOfLevel(level::Series), Elements{&series});
    EXPECT_EQ(workList.GetElementsOfLevel(level::Image), (Elements{&image, &otherImage}));
    EXPECT_EQ(workList.FindElements(level::Study, tag::PatientName, "ann*", true), (Elements{&study, &otherStudy}));
    EXPECT_EQ(workList.FindElements(level::Study, tag::PatientName, "ann*", false), Elements{});

    otherImage.SetSelected(true, true, false);
    EXPECT_EQ(workList.GetSelectedImages(), std::vector<DMImage*>{&otherImage});
    EXPECT_EQ(workList.GetSelectedSeries(), Elements{&series});
    EXPECT_EQ(workList.GetSelectedPatient(), &ann);
    Add(series).SetSelected(true, true, false);
    EXPECT_EQ(test::FailureOf([&] { workList.GetSelectedImages(); }), "Tree element is not an image.");
}

TEST_F(WorkListTest, SelectionHasImagesUpToTheFirstStudyWithoutSeries) {
    EXPECT_FALSE(workList.HasSelectedImages());
    image.SetSelected(true, true, false);
    EXPECT_TRUE(workList.HasSelectedImages());
    study.SetSelected(true, true, false);
    EXPECT_FALSE(workList.HasSelectedImages());
}

TEST_F(WorkListTest, SelectionBelongsToOnePatient) {
    EXPECT_NO_THROW(workList.CheckSelectedImagesBelongToSelectedPatient());

    image.SetSelected(true, true, false);
    EXPECT_NO_THROW(workList.CheckSelectedImagesBelongToSelectedPatient());
    image.SetAttributeValue(tag::PatientID, "2");
    EXPECT_EQ(test::FailureOf([&] { workList.CheckSelectedImagesBelongToSelectedPatient(); }),
              "Not all selected images belong to the selected patient.");
}

TEST_F(WorkListTest, PatientsAreWalkedInTheOrderShown) {
    using enum PatientDirection;
    EXPECT_EQ(workList.GetPatientInDirection(First), &ann);
    EXPECT_EQ(workList.GetPatientInDirection(Last), &cid);
    EXPECT_EQ(test::FailureOf([&] { workList.GetPatientInDirection(Next); }),
              "No patient selection in the worklist.\n");
    cid.SetSelected(true, true, false);
    EXPECT_EQ(workList.GetPatientInDirection(Next), &ann);
    EXPECT_EQ(workList.GetPatientInDirection(Previous), &bob);
    workList.SetSelectedPatientId(cid);
    workList.SetSelected(false, false, true);
    EXPECT_EQ(workList.GetPatientInDirection(Next), &ann) << "the archive has not answered";
    cid.SetSelected(true, true, false);

    workList.SetPatientSortKey(tag::PatientID, false);
    EXPECT_EQ(workList.GetSortedPatients(), (Elements{&cid, &bob, &ann}));
    EXPECT_EQ(workList.GetPatientInDirection(Next), &bob);
    EXPECT_EQ(workList.GetPatientInDirection(Previous), &ann);

    workList.SetRemovalHandler([&](const auto&) { workList.GetSortedPatients(); });
    workList.RemoveChildren([&](const DMDicomTreeElement& patient) { return &patient == &cid; });
    auto& dan = Add(workList, {{tag::PatientName, "DAN"}, {tag::PatientID, "0"}});
    EXPECT_EQ(workList.GetSortedPatients(), (Elements{&bob, &ann, &dan})) << "as many as before";
}

TEST(DMWorkList, APatientIsNamedOnceThoughAnArchiveLeavesPlacesForOtherWritings) {
    DMWorkList workList;
    auto& patient = Add(workList, {{tag::PatientID, "1"}});
    for (const char* const name : {"SUZUKI^HANAKO", "Suzuki^Hanako=^="})
        Add(patient, {{tag::PatientName, name}, {tag::StudyInstanceUID, name}});
    EXPECT_EQ(GetPatientNames(patient, NamedBy::AllStudies), "Suzuki, Hanako");
}

TEST(DMWorkList, TheWayGoesOnInThePlaceOfAPatientWhoHasGone) {
    DMWorkList workList;
    const auto fill = [&](const std::vector<const char*>& names) {
        workList.RemoveAllChildren();
        for (const auto* const name : names)
            Add(Add(workList, {{tag::PatientName, name}, {tag::PatientID, name}}), {{tag::StudyInstanceUID, name}});
    };
    const auto getFollower = [&] {
        const auto* const follower = workList.FindFollower();
        return follower ? follower->GetAttributeValue(tag::PatientName).value_or("") : "nobody";
    };
    fill({"Dan", "Ann", "Cid", "Bob"});
    EXPECT_EQ(getFollower(), "Ann") << "nobody was read yet";
    workList.GetSortedPatients().at(2)->SetSelected(true, true, true);
    fill({"Dan", "Ann", "Bob"});
    EXPECT_EQ(getFollower(), "Dan");
    fill({"Dan", "Ann", "Coe"});
    EXPECT_EQ(getFollower(), "Coe") << "who is new";
    fill({"Ann", "Bob"});
    EXPECT_EQ(getFollower(), "nobody");
    fill({"Dan", "Ann", "Eve"});
    workList.SetPatientOrder(workList.GetPatients());
    EXPECT_EQ(getFollower(), "Dan") << "whom the list shows before Ann by now";
}

TEST(DMWorkList, FewPatientsLimitTheDirections) {
    using enum PatientDirection;
    DMWorkList workList;
    for (const auto direction : {Previous, Next, First, Last})
        EXPECT_FALSE(workList.CanNavigatePatients(direction));
    EXPECT_EQ(test::FailureOf([&] { workList.GetSelectedPatient(); }), "Expected to have a selected patient.\n");
    Add(workList);
    EXPECT_TRUE(workList.CanNavigatePatients(First) && workList.CanNavigatePatients(Last));
    EXPECT_EQ(test::FailureOf([&] { workList.GetPatientInDirection(Next); }), "Patient selection is not possible\n");
}

TEST_F(WorkListTest, SelectedPatientIsFoundAgainAfterAQuery) {
    workList.SetSelectedPatientId(bob);
    EXPECT_EQ(test::FailureOf([&] { workList.SetSelectedPatientId(study); }),
              "Passed tree element is not a patient.\n");
    workList.RemoveAllChildren();
    EXPECT_EQ(workList.FindSelectedPatient(), nullptr);
    Add(workList, {{tag::PatientID, "12"}, {tag::PatientName, "BOB"}});
    const auto& again = Add(workList, {{tag::PatientID, "2"}, {tag::PatientName, "BOB"}});
    EXPECT_EQ(workList.FindSelectedPatient(), &again);

    auto& other = *workList.GetPatients().front(); // whom the user has chosen since
    Add(other, {{tag::StudyInstanceUID, "1.4"}}).SetSelected(true, true, false);
    workList.RemoveAllChildren();
    Add(workList, {{tag::PatientID, "12"}, {tag::PatientName, "EVE"}});
    EXPECT_EQ(workList.FindSelectedPatient(), nullptr) << "somebody else with this ID";
    auto& corrected = Add(workList, {{tag::PatientID, "13"}, {tag::PatientName, "ROB"}});
    Add(corrected, {{tag::StudyInstanceUID, "1.4"}});
    EXPECT_EQ(workList.FindSelectedPatient(), &corrected);
    auto& renamed = Add(workList, {{tag::PatientID, "12"}, {tag::PatientName, "ROB"}});
    Add(renamed, {{tag::StudyInstanceUID, "1.4"}});
    EXPECT_EQ(workList.FindSelectedPatient(), &renamed) << "both have that study";

    auto& emergency = Add(workList, {{tag::PatientID, ""}, {tag::PatientName, "UNKNOWN"}});
    Add(emergency, {{tag::StudyInstanceUID, "1.5"}}); // which could not be opened
    workList.SetSelectedPatientId(emergency);
    EXPECT_EQ(workList.FindSelectedPatient(), &emergency);
}

TEST_F(WorkListTest, QueriedStudiesComeInTheOrderOfTheQuery) {
    for (const char* uid : {"1.3", "1.9", "1.1", "1.3"})
        workList.AddQueriedStudyUid(uid);
    EXPECT_EQ(workList.GetQueriedStudies(), (Elements{&bobsStudy, &study, &bobsStudy}));
    workList.ClearQueriedStudyUids();
    EXPECT_EQ(workList.GetQueriedStudies(), Elements{});
}

TEST(DMSortedDicomTreeElementVector, SortsTextsByBytesAndNumbersBySize) {
    struct Case {
        std::uint32_t tag;
        std::vector<const char*> ascending; // null: without the attribute
    };
    const Case cases[] = {
        {tag::StationName, {nullptr, "B", "a", "aa", "b"}},
        {tag::SliceLocation, {nullptr, "unknown", "-10", "9.5", "10", "10.5"}},
        {tag::InstanceNumber, {"2", "10", "100000"}},
        {tag::EchoTime, {"50", "102"}},
        {tag::StudyDate, {}},
    };
    for (const auto& [tag, ascending] : cases) {
        SCOPED_TRACE(tag);
        DMDicomTreeElement parent(level::Series);
        Elements expected;
        for (const char* value : ascending)
            expected.push_back(value ? &Add(parent, {{tag, value}}) : &Add(parent));
        Elements elements = expected;
        std::ranges::shuffle(elements, std::mt19937(1));
        EXPECT_EQ(DMSortedDicomTreeElementVector::Sort(tag, elements, true), expected);
        std::ranges::reverse(expected);
        EXPECT_EQ(DMSortedDicomTreeElementVector::Sort(tag, elements, false), expected);
    }
    EXPECT_LT(DMIndexSortingDicomTreeElement(2, nullptr), DMIndexSortingDicomTreeElement(10, nullptr));
}
