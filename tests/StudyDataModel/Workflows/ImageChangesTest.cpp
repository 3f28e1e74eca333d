#include "StudyDataModel/Workflows/ImageChanges.h"

#include "StudyDataModel/Workflows/WorkflowTest.h"

using namespace std::chrono_literals;

namespace {

class ImageChangesTest : public WorkflowTest {
protected:
    ImageChangesTest() {
        Query(workList);
        study = workList.GetSelectedStudies().at(0);
    }

    DMDicomTreeElement& GetSeries() const { return *study->GetChildren().back(); } // the first one has a single image

    std::string Find() const {
        const auto [added, removed] = FindImageChanges(*study, Profile(Location()), 5s);
        return std::to_string(added) + " new, " + std::to_string(removed) + " gone";
    }

    void AddSeriesThatTheArchiveLacks(const std::string& modality) const {
        auto series = std::make_unique<DMDicomTreeElement>(level::Series);
        series->SetAttributeValue(tag::SeriesInstanceUID, "1.2");
        series->SetAttributeValue(tag::Modality, modality);
        series->AddChild(std::make_unique<DMImage>());
        study->AddChild(std::move(series));
    }

    DMDicomTreeElement* study = nullptr;
};

} // namespace

TEST_F(ImageChangesTest, AreThoseOfTheSeriesThatWereOpened) {
    archive.Order("forget");
    EXPECT_EQ(Find(), "0 new, 0 gone");
    EXPECT_THAT(archive.Seen("request"), testing::SizeIs(1)) << "the number of images is enough to know that";

    const auto count = std::to_string(GetSeries().GetChildren().size());
    GetSeries().RemoveChildren([&](const auto& image) { return &image == GetSeries().GetChildren().front().get(); });
    EXPECT_EQ(Find(), "1 new, 0 gone");
    GetSeries().RemoveAllChildren();
    EXPECT_EQ(Find(), "0 new, 0 gone") << "nobody wanted to see it";
    study->RemoveChildren([&](const auto& series) { return &series == &GetSeries(); });
    EXPECT_EQ(Find(), count + " new, 0 gone");
}

TEST_F(ImageChangesTest, AreNoReports) {
    AddSeriesThatTheArchiveLacks("CT");
    EXPECT_EQ(Find(), "0 new, 1 gone");
    AddSeriesThatTheArchiveLacks("KO");
    EXPECT_EQ(Find(), "0 new, 1 gone");
}

TEST_F(ImageChangesTest, AreNoneOfSeriesThatTheProfileDoesNotSearchFor) {
    const auto wanted = GetSeries().GetAttributeValue(tag::SeriesDescription).value();
    const DMSearchFilter filter("", {DMDicomAttribute(tag::SeriesDescription, wanted)});
    const auto location = Location();
    const DMQueryProfile profile(&location, &filter, DMSelectionFilter(), true);
    study->RemoveChildren(
        [&](const auto& series) { return series.GetAttributeValue(tag::SeriesDescription) != wanted; });
    ASSERT_EQ(study->GetChildren().size(), 1U);
    EXPECT_EQ(FindImageChanges(*study, profile, 5s).added, 0U);
}
