#include "StudyDataModel/Workflows/StudyNews.h"

#include "StudyDataModel/Workflows/WorkflowTest.h"

namespace {

class StudyNewsTest : public WorkflowTest {
protected:
    StudyNewsTest() {
        Query(workList);
        study = workList.GetSelectedStudies().at(0);
    }

    DMDicomTreeElement& GetSeries() const { return *study->GetChildren().back(); } // the first one has a single image

    StudyNews Ask() const {
        const DMArchiveLocation location = Location();
        return AskForNews(ListedStudy(*study), &location);
    }
    std::string CountImages() const {
        const StudyNews news = Ask();
        return std::to_string(news.newImages.size()) + " new, " + std::to_string(news.goneImages.size()) + " gone";
    }
    std::string FindOwner() const {
        const auto owner = Ask().newOwner;
        return owner ? owner->Describe() : "the same";
    }

    DMDicomTreeElement* study = nullptr;
};

} // namespace

TEST_F(StudyNewsTest, AreTheImagesThatHaveComeOrGone) {
    archive.Order("forget");
    EXPECT_EQ(CountImages(), "0 new, 0 gone");
    for (const auto& request : archive.Seen("request"))
        EXPECT_NE(request["00080052"], "IMAGE") << "the number of slices is enough";

    const auto count = std::to_string(GetSeries().GetChildren().size());
    GetSeries().RemoveChildren([&](const auto& image) { return &image == GetSeries().GetChildren().front().get(); });
    EXPECT_EQ(CountImages(), "1 new, 0 gone");
    GetSeries().RemoveAllChildren();
    EXPECT_EQ(CountImages(), "0 new, 0 gone") << "nobody wanted to see it";
    study->RemoveChildren([&](const auto& series) { return &series == &GetSeries(); });
    EXPECT_EQ(CountImages(), count + " new, 0 gone");

    for (const char* const modality : {"CT", "KO"}) { // which the archive does not have
        auto series = std::make_unique<DMDicomTreeElement>(level::Series);
        series->SetAttributeValue(tag::SeriesInstanceUID, "1.2." + std::to_string(study->GetChildren().size()));
        series->SetAttributeValue(tag::Modality, modality);
        series->AddChild(std::make_unique<DMImage>());
        study->AddChild(std::move(series));
        EXPECT_EQ(CountImages(), count + " new, 1 gone") << "without reports";
    }
    study->SetAttributeValue(tag::StudyInstanceUID, "1.2.3");
    EXPECT_TRUE(Ask().isGone);
}

TEST_F(StudyNewsTest, IncludeARepeatedRadiographWhoseFirstVersionWasDeleted) {
    GetSeries().SetAttributeValue(tag::Modality, "MG");
    EXPECT_EQ(CountImages(), "0 new, 0 gone");
    GetSeries().GetChildren().front()->SetAttributeValue(tag::SOPInstanceUID, "1.2.3");
    EXPECT_EQ(CountImages(), "1 new, 1 gone");
}

TEST_F(StudyNewsTest, TellWhoseTheStudyIsNow) {
    const std::string present = ListedStudy(*study).owner.Describe();
    archive.Order("fault find status 0xA900 times 1");
    EXPECT_EQ(FindOwner(), "the same") << "not every archive tells it of series";
    study->SetAttributeValue(tag::PatientName, "");
    EXPECT_EQ(FindOwner(), "the same") << "which nobody has told before";
    study->SetAttributeValue(tag::PatientName, "Doe^John");
    EXPECT_EQ(FindOwner(), present);
    study->GetParent()->SetAttributeValue(tag::PatientID, "4711");
    archive.Order("fault find status 0xA900 times 1");
    EXPECT_EQ(FindOwner(), present);
}

TEST_F(StudyNewsTest, AreNotWaitedForLong) {
    archive.Order("fault find delay 9000");
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(Ask().isTold);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(7));
    archive.Order("clear");
    EXPECT_TRUE(Ask().isTold);
}
