#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Hanging/DMSeriesDisplaySetContainer.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "StudyDataModel/Looks/DMPictorialIndexConfiguration.h"
#include "StudyDataModel/Sorting/DMSortingElement.h"

#include <gtest/gtest.h>

namespace {

DMCriteriumCollection Criteria(std::vector<DMCriterium> criteria) {
    return DMCriteriumCollection("", std::move(criteria));
}

DMCriterium Is(std::uint32_t tag, const std::string& value) {
    return DMCriterium(tag, CriteriumOperator::IsEqual, {value});
}

class DMDisplaySetTest : public testing::Test {
protected:
    DMDicomTreeElement study{level::Study};
    DMDicomTreeElement series{level::Series, &study};
    std::unique_ptr<DMImage> first = LoadedImage(), second = LoadedImage();
    DMSeriesDisplaySetContainer container{&series};
};

} // namespace

TEST_F(DMDisplaySetTest, AContainerBeginsWithTheSetForLeftOverImages) {
    ASSERT_EQ(container.GetDisplaySetCount(), 1u);
    auto* leftOver = container.GetLeftOverDisplaySet();
    EXPECT_TRUE(leftOver->IsLeftOver());
    EXPECT_EQ(leftOver->GetSeries(), &series);
    EXPECT_EQ(leftOver->GetDescription(), "Left-over images");
    EXPECT_EQ(container.FindDisplaySet(Criteria({})), leftOver);
    EXPECT_TRUE(container.GetAllFilledDisplaySets().empty());

    EXPECT_TRUE(leftOver->AddImage(first.get()));
    EXPECT_FALSE(leftOver->AddImage(first.get())) << "it is not the first image";
    EXPECT_EQ(leftOver->GetFrameCount(), 2u);
    EXPECT_EQ(leftOver->GetImage(1), first.get());
    EXPECT_EQ(leftOver->GetImage(2), nullptr);
    EXPECT_FALSE(leftOver->ContainsImage(second.get()));
    EXPECT_EQ(container.GetAllFilledDisplaySets(), std::vector<DMDisplaySet*>{leftOver});

    DMImage unloaded;
    EXPECT_THROW(leftOver->AddImage(&unloaded), DMException);
    EXPECT_THROW(leftOver->ContainsImage(nullptr), DMException);
    EXPECT_THROW(DMSeriesDisplaySetContainer{nullptr}, DMException);
    EXPECT_THROW(DMSeriesDisplaySetContainer{&study}, DMException);
}

TEST_F(DMDisplaySetTest, IsFoundByTheCriteriaOfAViewPort) {
    struct Case {
        const char* what;
        std::vector<DMCriterium> own, wanted;
        bool isFound;
    };
    const Case cases[] = {
        {"letter case", {Is(tag::Modality, "CT")}, {Is(tag::Modality, "ct")}, true},
        {"one of two values", {Is(tag::Modality, "CT\\MR")}, {Is(tag::Modality, "mr")}, true},
        {"more than the own value", {Is(tag::Modality, "mr")}, {Is(tag::Modality, "CT\\MR")}, false},
        {"part of the own value", {Is(tag::ProtocolName, "T2 FLAIR")}, {Is(tag::ProtocolName, "T2")}, false},
        {"no value", {Is(tag::StudyDate, "")}, {Is(tag::StudyDate, "")}, true},
        {"operator", {Is(tag::Modality, "CT")}, {DMCriterium(tag::Modality, "CT")}, false},
        {"tag", {Is(tag::Modality, "CT")}, {Is(tag::ProtocolName, "CT")}, false},
        {"number of criteria",
         {Is(tag::Modality, "CT")},
         {Is(tag::Modality, "CT"), Is(tag::ProtocolName, "T1")},
         false},
        {"series date of no study",
         {Is(tag::Modality, "CT")},
         {Is(tag::SeriesDate, "INVALID"), Is(tag::SeriesTime, "INVALID"), Is(tag::Modality, "CT")},
         true},
        {"series date", {Is(tag::Modality, "CT")}, {Is(tag::SeriesDate, "2004-01-15"), Is(tag::Modality, "CT")}, false},
    };
    for (const auto& [what, own, wanted, isFound] : cases) {
        DMSeriesDisplaySetContainer filled(&series);
        auto* displaySet = filled.CreateDisplaySet(Criteria(own));
        EXPECT_EQ(filled.FindDisplaySet(Criteria(wanted)), isFound ? displaySet : nullptr) << what;
        EXPECT_EQ(filled.GetMatchingDisplaySets(Criteria(wanted)).size(), isFound ? 1u : 0u) << what;
    }
}

TEST_F(DMDisplaySetTest, SetsWithTheSameFramesBecomeOne) {
    const auto ct = Criteria({Is(tag::Modality, "CT")}), head = Criteria({Is(tag::BodyPartExamined, "HEAD")}),
               other = Criteria({Is(tag::ProtocolName, "T1")});
    auto* kept = container.CreateDisplaySet(ct);
    auto* empty = container.CreateDisplaySet(other);
    const auto merged = container.CreateDisplaySet(head)->weak_from_this();
    EXPECT_FALSE(container.MergeDisplaySets()) << "empty ones are for images to come";
    for (auto* image : {first.get(), second.get()})
        kept->AddImage(image);
    for (auto* image : {second.get(), first.get()})
        merged.lock()->AddImage(image);

    EXPECT_TRUE(container.MergeDisplaySets());
    EXPECT_TRUE(merged.expired());
    EXPECT_EQ(container.GetAllDisplaySets(),
              (std::vector<DMDisplaySet*>{container.GetLeftOverDisplaySet(), kept, empty}));
    ASSERT_EQ(kept->GetCriteriaVector().size(), 2u);
    EXPECT_EQ(container.FindDisplaySet(head), kept);
    EXPECT_FALSE(container.MergeDisplaySets());
}

TEST_F(DMDisplaySetTest, SetsStayWhereTheyAreUnlessTheirContainerIsCopied) {
    auto* displaySet = container.CreateDisplaySet(Criteria({}));
    displaySet->AddImage(first.get());
    const DMSeriesDisplaySetContainer copy = container;
    EXPECT_FALSE(copy.Contains(displaySet));
    EXPECT_TRUE(copy.GetDisplaySet(1)->FramesEqual(*displaySet));
    EXPECT_TRUE(copy.GetLeftOverDisplaySet()->IsLeftOver());

    std::vector<DMSeriesDisplaySetContainer> containers;
    containers.push_back(std::move(container));
    for (int i = 0; i < 10; ++i)
        containers.emplace_back(&series);
    EXPECT_TRUE(containers[0].Contains(displaySet));
    EXPECT_FALSE(containers[0].Contains(nullptr));
}

TEST_F(DMDisplaySetTest, IsDescribedAndSortedByDateAndTimeOfItsStudy) {
    study.SetAttributeValue(tag::StudyDate, "20040115");
    study.SetAttributeValue(tag::StudyTime, "143015");
    auto* displaySet = container.CreateDisplaySet(Criteria({}));
    EXPECT_EQ(displaySet->GetDescription(), "Study date: 15-01-2004\nStudy time: 14:30:15");
    EXPECT_EQ(container.GetLeftOverDisplaySet()->GetDescription(),
              "Study date: 15-01-2004\nStudy time: 14:30:15\nLeft-over images");
    const DMSortingElement earlier({"2004-01-15", "14:30:15"}, displaySet), later({"2004-01-15", "14:30:25"}, nullptr);
    EXPECT_TRUE(earlier < later);
    EXPECT_FALSE(later < earlier);
}

TEST_F(DMDisplaySetTest, ModalitiesDecideOnNavigationAndThumbnails) {
    DMNavigationConfiguration navigation({"MR", "CT"});
    const DMPictorialIndexConfiguration thumbnails({"CT"});
    const auto& displaySet = *container.GetLeftOverDisplaySet();
    study.SetAttributeValue(tag::Modality, "CT"); // only the series counts
    for (const auto& [modality, isListed] : {std::pair("", false), {"CT", true}, {"ct", false}, {"US", false}}) {
        if (*modality)
            series.SetAttributeValue(tag::Modality, modality);
        EXPECT_EQ(navigation.NavigatesOverAllSeries(displaySet), isListed) << modality;
        EXPECT_EQ(thumbnails.ShowsAllThumbnails(&series), isListed) << modality;
    }
    EXPECT_THROW(thumbnails.ShowsAllThumbnails(nullptr), DMException);
    EXPECT_THROW(navigation.NavigatesOverAllSeries(DMDisplaySet(nullptr)), DMException);
}
