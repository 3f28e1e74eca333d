#include "LumedraDataModel/Hanging/CriteriaMatching.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/Queries/RecentStudies.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using enum CriteriumOperator;

namespace {

class CriteriaMatchingTest : public testing::Test {
protected:
    DMWorkList workList;
    DMDicomTreeElement& patient = Add(workList);
    DMDicomTreeElement& study = Add(patient, {{tag::StudyDate, "20240115"}});
    DMDicomTreeElement& ct = Add(study, {{tag::Modality, "CT"}, {tag::SeriesDescription, "Thorax"}});
    DMDicomTreeElement& mr = Add(study, {{tag::Modality, "MR"}});
};

DMCriterium WithSubCriterium(DMCriterium criterium, DMCriterium subCriterium) {
    criterium.SetSubCriteria({std::move(subCriterium)});
    return criterium;
}

} // namespace

TEST_F(CriteriaMatchingTest, AllElementsOrOneOfThemMustMatch) {
    const struct {
        const char* what;
        DMCriterium criterium;
        bool matchesCt, matchesBoth, matchesNone;
        MatchOptions options = {};
    } cases[] = {
        {"all are CT", {tag::Modality, IsEqual, {"ct"}}, true, false, true},
        {"one contains CT", {tag::Modality, Contains, {"CT"}}, true, true, true},
        {"one does not contain CT", {tag::Modality, ContainsNot, {"CT"}}, false, true, true},
        {"a value of the study", {tag::StudyDate, LessThan, {"2024-02-01"}}, true, true, true},
        {"a missing value", {tag::BodyPartExamined, IsEqual, {"CHEST"}}, false, false, true},
        {"a missing value that does not count", {tag::BodyPartExamined, IsEqual, {"CHEST"}}, true, true, true, {true}},
        {"a missing value is another", {tag::BodyPartExamined, NotEqual, {"CHEST"}}, true, true, true},
        {"a missing time is known as such", {tag::StudyTime, IsEqual, {"NULL"}}, true, true, true},
        {"a missing time is 0", {tag::StudyTime, GreaterThan, {"1"}}, false, false, true},
        {"the age of a study", {tag::StudyDate, IsEqual, {"MostRecent"}}, true, true, true},
        {"a criterium for other elements",
         WithSubCriterium({tag::Modality, IsEqual, {"US"}}, {tag::Modality, Contains, {"MR"}}), true, false, true},
        {"one for all after all",
         WithSubCriterium({tag::Modality, IsEqual, {"US"}}, {tag::Modality, Contains, {"MR"}}),
         false,
         false,
         true,
         {false, true}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        EXPECT_EQ(MatchCriteria({test.criterium}, {&ct}, test.options), test.matchesCt);
        EXPECT_EQ(MatchCriteria({test.criterium}, {&ct, &mr}, test.options), test.matchesBoth);
        EXPECT_EQ(MatchCriteria({test.criterium}, {}, test.options), test.matchesNone);
    }
    EXPECT_TRUE(MatchCriteria({}, {&ct}, {}));
}

TEST_F(CriteriaMatchingTest, ViewsOfTheBreastHaveASide) {
    const struct {
        const char *view, *side;
        bool isRightCC;
    } cases[] = {{"CC", "R", true},   {"RCC", "R", true},  {"RCC", "", true}, {"CC", "L", false},
                 {"CC", "", false},   {"CC", "B", false},  {"", "R", false},  {"XCCL", "R", false},
                 {"MLO", "R", false}, {"LCC", "L", false}, {"cc", "r", true}};
    for (const auto& [view, side, isRightCC] : cases) {
        SCOPED_TRACE(view + std::string(" ") + side);
        auto& image = Add(study, {{tag::Modality, "MG"}, {tag::ViewPosition, view}, {tag::ImageLaterality, side}});
        for (const auto operation : {IsEqual, Contains})
            EXPECT_EQ(MatchCriteria({{tag::ViewPosition, operation, {"RCC"}}}, {&image}, {}), isRightCC);
        for (const auto operation : {NotEqual, ContainsNot})
            EXPECT_EQ(MatchCriteria({{tag::ViewPosition, operation, {"RCC"}}}, {&image}, {}), !isRightCC);
    }
}

TEST_F(CriteriaMatchingTest, ModalitiesAreRemoved) {
    auto& report = Add(study, {{tag::Modality, "sr"}});
    Elements elements{&ct, nullptr, &report, &mr};
    RemoveModalities(elements, {"SR", "PR"});
    EXPECT_THAT(elements, ElementsAre(&ct, &mr));
}

TEST(RecentStudies, StandForWordsInCriteria) {
    struct Answer {
        const char* word;
        std::vector<const char*> dates; // with one, two and four studies
    };
    const Answer answers[] = {
        {"MostRecent", {"2021-01-01", "2022-01-01", "2024-01-01"}},
        {"LeastRecent", {"INVALID", "2021-01-01", "2021-01-01"}},
        {"secondmostrecent", {"INVALID", "2021-01-01", "2023-01-01"}},
        {"SecondLeastRecent", {"INVALID", "2022-01-01", "2022-01-01"}},
        {"FourthMostRecent", {"INVALID", "INVALID", "2021-01-01"}},
        {"2019-05-05", {"2021-01-01", "2021-01-01", "2021-01-01"}},
    };
    DMWorkList workList;
    auto& patient = Add(workList);
    const std::size_t studyCounts[] = {1, 2, 4};
    for (std::size_t i = 0; i < 3; ++i) {
        while (patient.GetChildren().size() < studyCounts[i]) {
            const auto year = std::to_string(2021 + patient.GetChildren().size());
            auto& series = Add(Add(patient, {{tag::StudyDate, (year + "0101").c_str()}, {tag::StudyTime, "101500"}}));
            Add(series);
            Add(series);
        }
        workList.SetSelected(true, false, true);
        for (const auto& [word, dates] : answers) {
            DMCriteriumCollection criteria;
            criteria.AddCriterium({tag::StudyTime, IsEqual, {"123000"}});
            criteria.AddCriterium({tag::StudyDate, IsEqual, {word, "MostRecent"}});
            const auto resolved = RecentStudies(workList.GetSelectedSeries(), DMHangingProtocol()).Resolve(criteria);
            EXPECT_EQ(resolved.GetCriteriumByTag(tag::StudyDate).GetValue(0), dates[i]) << word;
            const bool isThere = dates[i] != std::string("INVALID");
            EXPECT_THAT(resolved.GetCriteriumByTag(tag::StudyTime).GetValues(),
                        ElementsAre(isThere ? "10:15:00" : "INVALID", "10:15:00"));
        }
    }
    DMCriteriumCollection plain;
    plain.AddCriterium({tag::StudyDate, IsEqual, {"2019-05-05"}});
    EXPECT_EQ(RecentStudies(workList.GetSelectedSeries(), DMHangingProtocol())
                  .Resolve(plain)
                  .GetCriteriumByTag(tag::StudyDate)
                  .GetValue(0),
              "2019-05-05");
}

// Some devices call each of them 1.
TEST(SortNewestFirst, PutsSeriesWithTheSameNumberInTheOrderInWhichTheyWereTaken) {
    DMWorkList workList;
    auto& study = Add(Add(workList), {{tag::StudyDate, "20240101"}});
    auto& second = Add(study, {{tag::SeriesNumber, "1"}, {tag::SeriesTime, "101630"}});
    auto& first = Add(study, {{tag::SeriesNumber, "1"}, {tag::SeriesTime, "101500"}});
    std::vector<DMDicomTreeElement*> series{&second, &first};
    SortNewestFirst(series);
    EXPECT_THAT(series, ElementsAre(&first, &second));
}

TEST(SortNewestFirst, CountsUpTheUidsOfSeriesWithoutNumberAndTime) {
    DMWorkList workList;
    auto& study = Add(Add(workList), {{tag::StudyDate, "20240101"}});
    auto& tenth = Add(study, {{tag::SeriesInstanceUID, "1.2.10"}});
    auto& last = Add(study, {{tag::SeriesInstanceUID, "1.10"}});
    auto& ninth = Add(study, {{tag::SeriesInstanceUID, "1.2.9"}});
    auto& second = Add(study, {{tag::SeriesInstanceUID, "1.2.2.30"}});
    std::vector<DMDicomTreeElement*> series{&tenth, &last, &ninth, &second};
    SortNewestFirst(series);
    EXPECT_THAT(series, ElementsAre(&second, &ninth, &tenth, &last));
}

// An archive that does not tell the time of a study leaves that to the images, in whatever order they come.
TEST(RecentStudies, LearnFromTheImages) {
    DMWorkList workList;
    auto& series = Add(Add(Add(workList), {{tag::StudyDate, "20240101"}}));
    Add(series);
    series.AddChild(LoadedImage({{tag::StudyTime, "101500"}}));
    workList.SetSelected(true, false, true);
    DMCriteriumCollection criteria;
    criteria.AddCriterium({tag::StudyDate, IsEqual, {"MostRecent"}});
    const auto resolved = RecentStudies(workList.GetSelectedSeries(), DMHangingProtocol()).Resolve(criteria);
    EXPECT_THAT(resolved.GetCriteriumByTag(tag::StudyTime).GetValues(), ElementsAre("10:15:00"));
}
