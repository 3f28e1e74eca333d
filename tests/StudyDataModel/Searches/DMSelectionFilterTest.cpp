#include "StudyDataModel/Searches/DMSelectionFilter.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <gtest/gtest.h>

namespace {

// Two patients. Ann has three studies, two of them of the same last day; Bob has one without a date.
struct SelectionFilterTest : testing::Test {
    DMWorkList workList;
    DMDicomTreeElement& bob = Add(workList, {{tag::PatientName, "BOB"}, {tag::PatientID, "B"}});
    DMDicomTreeElement& onlyStudy = Add(bob, {{tag::AccessionNumber, "B1"}});
    DMDicomTreeElement& ann = Add(workList, {{tag::PatientName, "ANN"}, {tag::PatientID, "A"}});
    DMDicomTreeElement& late = Add(ann, {{tag::StudyDate, "20040630"}, {tag::AccessionNumber, "A1"}});
    DMDicomTreeElement& early = Add(ann, {{tag::StudyDate, "20031231"}, {tag::AccessionNumber, "A2"}});
    DMDicomTreeElement& alsoLate = Add(ann, {{tag::StudyDate, "20040630"}, {tag::AccessionNumber, "A12"}});
    DMDicomTreeElement& series = Add(late, {{tag::Modality, "CT"}});

    void Select(DMDicomTreeElement& element, SelectionType type, std::vector<DMDicomAttribute> keys = {}) {
        DMSelectionFilter(type, std::move(keys)).ApplySelection(element, true);
    }
};

} // namespace

TEST_F(SelectionFilterTest, MostRecentStudiesOfTheFirstPatientAreSelected) {
    Select(workList, SelectionType::MostRecentStudy);
    EXPECT_EQ(workList.GetSelectedChildren(), Elements{&ann});
    EXPECT_EQ(workList.GetSelectedStudies(), (Elements{&late, &alsoLate}));
    EXPECT_TRUE(series.IsSelected());
}

TEST_F(SelectionFilterTest, PatientOfTheLastSelectionIsChosenAgain) {
    workList.SetSelectedPatientId(bob);
    Select(workList, SelectionType::MostRecentStudy);
    EXPECT_EQ(workList.GetSelectedChildren(), Elements{&bob});
    EXPECT_EQ(workList.GetSelectedStudies(), Elements{&onlyStudy});
}

TEST_F(SelectionFilterTest, OnePatientIsSelectedAtATime) {
    Select(ann, SelectionType::Element);
    EXPECT_EQ(workList.GetSelectedStudies().size(), 3U);
    Select(bob, SelectionType::MostRecentStudy);
    EXPECT_EQ(workList.GetSelectedStudies(), Elements{&onlyStudy});

    DMSelectionFilter().ApplySelection(bob, false);
    EXPECT_FALSE(workList.IsSelected() || onlyStudy.IsSelected());
}

TEST_F(SelectionFilterTest, AnyKeySuffices) {
    const DMDicomAttribute first(tag::AccessionNumber, "A1"), second(tag::AccessionNumber, "A2");
    const DMDicomAttribute unknown(tag::AccessionNumber, "X");
    Select(workList, SelectionType::MatchingStudies, {first, second});
    EXPECT_EQ(workList.GetSelectedStudies(), (Elements{&late, &early})) << "A1 is not A12";
    Select(ann, SelectionType::MatchingStudies, {DMDicomAttribute(tag::AccessionNumber, "a1*")});
    EXPECT_EQ(workList.GetSelectedStudies(), (Elements{&late, &alsoLate}));

    Select(ann, SelectionType::MatchingStudies, {unknown});
    EXPECT_FALSE(workList.HasSelectedPatient());
    EXPECT_THROW(Select(ann, SelectionType::MatchingStudiesWithPriors, {unknown}), DMException);
}

TEST_F(SelectionFilterTest, ANumberSelectsOnlyWhomItNames) {
    DMDicomTreeElement& ben = Add(workList, {{tag::PatientName, "BEN"}, {tag::PatientID, "B7"}});
    Add(ben, {{tag::AccessionNumber, "A1"}});
    const struct {
        std::uint32_t tag;
        const char* number;
        Elements selected;
    } cases[] = {
        {tag::PatientID, "B", {&bob}}, {tag::PatientID, "b7", {&ben}},       {tag::PatientID, "B*", {}},
        {tag::PatientID, "X", {}},     {tag::AccessionNumber, "B1", {&bob}}, {tag::AccessionNumber, "A1", {}},
    };
    for (const auto& [tag, number, selected] : cases) {
        workList.SetSelectedPatientId(ann); // who was read before
        Select(workList, SelectionType::MostRecentStudy, {DMDicomAttribute(tag, number)});
        EXPECT_EQ(workList.GetSelectedChildren(), selected) << number;
    }
}

TEST_F(SelectionFilterTest, AMovedStudyIsSelectedWithItsNewPatientAndNobodyElseInHisPlace) {
    const struct {
        const char* number;
        Elements selected;
    } cases[] = {{"B1", {&onlyStudy}}, {"A2", {&early}}, {"X", {}}};
    for (const auto& [number, selected] : cases) {
        workList.SetSelectedPatientId(ann); // who had it before
        DMSelectionFilter moved(SelectionType::MatchingStudies, {DMDicomAttribute(tag::AccessionNumber, number)});
        moved.ReplaceNoPatient();
        moved.ApplySelection(workList, true);
        EXPECT_EQ(workList.GetSelectedStudies(), selected) << number;
    }
}

TEST_F(SelectionFilterTest, ARefreshSelectsTheSameStudyUntilItHasLeftTheListOfUnreadOnes) {
    late.SetAttributeValue(tag::StudyInstanceUID, "1");
    alsoLate.SetAttributeValue(tag::StudyInstanceUID, "2");
    early.SetAttributeValue(tag::StudyInstanceUID, "3");
    const auto refresh = [&](const std::vector<std::string>& unread) {
        workList.SetSelectedPatientId(ann);
        workList.SetSelected(false, true, true);
        workList.ClearQueriedStudyUids();
        workList.SetSearchedForStudies(true);
        for (const auto& uid : unread)
            workList.AddQueriedStudyUid(uid);
        DMSelectionFilter selection(SelectionType::MostRecentStudy);
        selection.ReplaceNoPatient();
        selection.KeepStudies();
        selection.ApplySelection(ann, true);
        return workList.GetSelectedStudies();
    };
    EXPECT_EQ(refresh({"1", "3"}), (Elements{&late, &alsoLate}));
    EXPECT_EQ(refresh({"1", "3"}), (Elements{&late, &alsoLate}));
    EXPECT_EQ(refresh({"3"}), Elements{&early});
    Select(late, SelectionType::Element); // to compare it
    early.SetSelected(false, true, true);
    EXPECT_EQ(refresh({"3"}), Elements{&late});
}

TEST_F(SelectionFilterTest, LowerElementsAreSelectedWhole) {
    for (const auto type : {SelectionType::Element, SelectionType::MostRecentStudy, SelectionType::MatchingStudies,
                            SelectionType::Patient}) {
        Select(late, type);
        EXPECT_TRUE(series.IsSelected() && ann.IsSelected() && workList.IsSelected());
        DMSelectionFilter().ApplySelection(workList, false);
    }
    Select(workList, SelectionType::Patient);
    EXPECT_EQ(workList.GetSelectedStudies().size(), 3U);
    DMWorkList empty;
    EXPECT_NO_THROW(Select(empty, SelectionType::Patient));
}
