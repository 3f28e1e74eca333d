#include "StudyDataModel/Workflows/DMModifyWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "Support/Failures.h"

namespace {

class DMModifyWorkflowTest : public WorkflowTest {
protected:
    std::string transactionUid;
    std::unique_ptr<DMDataset> response;
};

} // namespace

TEST_F(DMModifyWorkflowTest, AChangeIsATransactionWhoseProgressCanBeAsked) {
    Query(workList);
    DMDataset request;
    request.SetValue(tag::StudyInstanceUID, *workList.GetStudies().at(0)->GetAttributeValue(tag::StudyInstanceUID));
    request.SetValue(tag::StudyDescription, "Changed");
    EXPECT_EQ(DMPACSWorkflowProxy::Modify(0, &request, transactionUid, Location(), response), 525); // still going on
    EXPECT_NE(transactionUid, "");

    archive.Order("forget");
    response.reset();
    DMPACSWorkflowProxy::ModifyProgress(transactionUid, Location(), response);
    const auto question = archive.Seen("request").at(0);
    EXPECT_EQ(question["action"], "3");
    EXPECT_EQ(question["instance"], transactionUid);
    EXPECT_NE(response, nullptr);
}

TEST_F(DMModifyWorkflowTest, AnArchiveThatDoesNotAnswerHasMadeNoChangeThatAnybodyKnowsOf) {
    transactionUid = "1.2.3";
    const auto nobody = LocationAt(test::FreePort(), "NOBODY");
    EXPECT_THROW(DMPACSWorkflowProxy::Modify(0, nullptr, transactionUid, nobody, response), DMException);
    EXPECT_EQ(transactionUid, "");
    EXPECT_THROW(DMPACSWorkflowProxy::ModifyProgress("1.2.3", nobody, response), DMException);

    DMDataset request;
    request.SetValue(tag::StudyInstanceUID, "1.2.3");
    archive.Order("fault modify drop 0");
    const auto failure =
        test::FailureOf([&] { DMPACSWorkflowProxy::Modify(0, &request, transactionUid, Location(), response); });
    EXPECT_NE(failure.find("It may have done what it was asked for"), failure.npos) << failure;
}
