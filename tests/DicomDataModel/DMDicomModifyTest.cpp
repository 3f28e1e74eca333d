#include "DicomDataModel/DMDicomModify.h"

#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DicomTags.h"

#include <thread>

namespace {

constexpr int editImages = 9, askForProgress = 3, editStudy = 0; // action types of the archive
constexpr int pending = 525, studyNotFound = 513;

class DMDicomModifyTest : public CommandTest {
protected:
    DMDicomModifyTest() { Connect(facade, Kind::Modify); }

    DMDicomCommandFacade facade;
    std::string transaction = "of before";
    std::unique_ptr<DMDataset> response;
};

} // namespace

TEST_F(DMDicomModifyTest, FollowsATransactionToItsEnd) {
    archive.Order("fault progress pending 2 times 3");
    DMDataset request;
    request.SetValue(tag::SOPInstanceUID, images[0]);
    request.SetValue(tag::SeriesDescription, "Changed");
    EXPECT_EQ(facade.Modify(editImages, &request, transaction, response), pending);
    EXPECT_NE(transaction, "");

    int status = pending;
    for (int asked = 0; status == pending; ++asked) {
        ASSERT_LT(asked, 1000);
        status = facade.ModifyProgress(askForProgress, transaction, response);
        ASSERT_NE(response, nullptr);
        DMDataset item;
        EXPECT_EQ(response->GetSequenceItem(tag::FeedbackSequence, 0, item), DMBasicErrorCode::SUCCESS);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(status, 0);
    std::string description;
    GetImage(images[0])->FindString(tag::SeriesDescription, description);
    EXPECT_EQ(description, "Changed");
}

TEST_F(DMDicomModifyTest, FailuresAreAnswersWithNothingElse) {
    DMDataset request;
    request.SetValue(tag::StudyInstanceUID, "1.2.3");
    EXPECT_EQ(facade.Modify(editStudy, &request, transaction, response), studyNotFound);
    EXPECT_EQ(transaction, "");
    EXPECT_EQ(response, nullptr);
    EXPECT_NE(facade.ModifyProgress(askForProgress, "1.2.3", response), 0);
    EXPECT_EQ(response, nullptr);
    EXPECT_EQ(archive.Seen("association").size(), 1u);
}
