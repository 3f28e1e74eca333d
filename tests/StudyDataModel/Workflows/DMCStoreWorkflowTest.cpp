#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DMCStoreWorkflowTest : public WorkflowTest {
protected:
    DMCStoreWorkflowTest() {
        Query(workList);
        image = GetImages().at(0);
        Query(*image);
    }

    Observer Store(DMDicomTreeElement& element, bool releaseAfterwards) {
        auto observer = StartObserver();
        DMPACSWorkflowProxy::Store(element, releaseAfterwards, observer,
                                   Profile(LocationAt(receiver.Port(), receiver.AeTitle())));
        Wait(observer);
        return observer;
    }

    DMImage* image;
    test::PracticeArchive receiver{{.aeTitle = "RECEIVER"}};
};

} // namespace

TEST_F(DMCStoreWorkflowTest, SendsImagesOnOneAssociationUntilItIsReleased) {
    EXPECT_THAT(Store(*image, false)->results, ElementsAre(image));
    EXPECT_THAT(Store(*image, true)->results, ElementsAre(image));
    EXPECT_EQ(receiver.WaitForSeen("end").size(), 1u);
    EXPECT_THAT(Store(*image, false)->results, ElementsAre(image));
    const auto requests = receiver.Seen("request");
    EXPECT_THAT(ValuesOf(requests, "association"), ElementsAre("1", "1", "2"));
    EXPECT_EQ(requests[0]["instance"], image->GetAttributeValue(tag::SOPInstanceUID));
}

TEST_F(DMCStoreWorkflowTest, AFailureIsReportedOnceAndAlone) {
    receiver.Order("fault store status 0xA700");
    const auto refused = Store(*image, false);
    EXPECT_THAT(refused->errors, ElementsAre("The archive has no time or no room for this. It may be full."));
    EXPECT_THAT(refused->results, IsEmpty());
    EXPECT_THAT(Store(*GetImages().at(1), false)->errors, ElementsAre("Data set is invalid.\n"));
}
