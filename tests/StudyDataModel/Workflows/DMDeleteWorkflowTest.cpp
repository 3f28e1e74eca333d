#include "StudyDataModel/Workflows/WorkflowTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DMDeleteWorkflowTest : public WorkflowTest {
protected:
    DMDeleteWorkflowTest() { Query(workList); }

    Observer Delete(DMDicomTreeElement& element) {
        auto observer = StartObserver();
        DMPACSWorkflowProxy::Delete(element, observer, Profile(Location()));
        Wait(observer);
        return observer;
    }
};

} // namespace

TEST_F(DMDeleteWorkflowTest, TheArchiveDeletesOneImage) {
    DMImage& image = *GetImages().at(0);
    const auto imagesBefore = image.GetParent()->GetParent()->GetDescendants(level::Image).size();
    const auto studyUid = image.GetParent()->GetParent()->GetAttributeValue(tag::StudyInstanceUID);
    EXPECT_THAT(Delete(image)->results, ElementsAre(&image));
    Query(workList);
    const auto& study = *workList.GetSelectedStudies().at(0);
    EXPECT_EQ(study.GetAttributeValue(tag::StudyInstanceUID), studyUid);
    EXPECT_EQ(const_cast<DMDicomTreeElement&>(study).GetDescendants(level::Image).size(), imagesBefore - 1);
}

TEST_F(DMDeleteWorkflowTest, AFailureIsReportedOnceAndAlone) {
    archive.Order("fault delete status 0x0110");
    DMImage nameless; // else the archive might take the request to be about the whole series
    const struct {
        DMDicomTreeElement& element;
        std::string error;
    } cases[] = {
        {*GetImages().at(0), "Failed To Delete Image\nThe archive has failed to do this. Its log may tell why."},
        {nameless, "Wrong Tag ( 00080018 ) for Query Criteria"},
    };
    for (const auto& failure : cases) {
        const auto observer = Delete(failure.element);
        EXPECT_THAT(observer->errors, ElementsAre(failure.error));
        EXPECT_THAT(observer->results, IsEmpty());
    }
    EXPECT_THROW(Delete(*workList.GetStudies().at(0)), DMException);
}
