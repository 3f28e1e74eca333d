#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraDataModel/ArchiveWorkflowTest.h"
#include "StudyDataModel/Images/DMImage.h"
#include "Support/Failures.h"

using testing::SizeIs;

namespace {

using Workflow = DMLumedraWorkflow;

class QualityControlTest : public ArchiveWorkflowTest {
protected:
    QualityControlTest() {
        QueryWorkList();
        studyUid = workList.GetStudies()[0]->GetAttributeValue(tag::StudyInstanceUID).value();
        imageUid = GetImages()[0]->GetAttributeValue(tag::SOPInstanceUID).value();
    }

    static DMDicomAttributesContainer Attributes(std::initializer_list<std::pair<std::uint32_t, std::string>> values) {
        DMDicomAttributesContainer attributes;
        for (const auto& [tag, value] : values)
            attributes.SetAttributeValue(tag, value);
        return attributes;
    }
    std::string studyUid, imageUid, response;
};

constexpr int pending = 525;

} // namespace

TEST_F(QualityControlTest, TheArchiveDecidesWhoMayLogIn) {
    archive.Order("account anna secret");
    EXPECT_TRUE(Workflow::Authenticate("anna", "secret", location));
    EXPECT_FALSE(Workflow::Authenticate("anna", "wrong", location));
    archive.Order("forget");
    EXPECT_FALSE(Workflow::Authenticate("anna", "", location));
    EXPECT_FALSE(Workflow::Authenticate("", "secret", location));
    EXPECT_THAT(archive.Seen("request"), SizeIs(0));
}

TEST_F(QualityControlTest, AnExpertIsWhoTheArchiveSaysOrWhoMayDoAll) {
    const struct {
        std::string policies;
        bool isExpert;
    } cases[] = {
        {"Expert=Y", true},
        {"Expert=N \"Modify Images=Y\" \"Delete Images=Y\"", false},
        {"\"Modify Images=Y\" \"Delete Images=Y\"", true},
        {"\"Modify Images=Y\" \"Delete Images=N\"", false},
        {"", false},
    };
    int number = 0;
    for (const auto& account : cases) {
        const auto name = "user" + std::to_string(++number);
        archive.Order("account " + name + " secret " + account.policies);
        ASSERT_TRUE(Workflow::Authenticate(name, "secret", location));
        EXPECT_EQ(Workflow::IsExpertUser(location), account.isExpert) << account.policies;
    }
    EXPECT_EQ(Workflow::GetQualityControlPolicy(QualityControlPolicy::Expert, location), PolicyAnswer::NotAnswered);
}

TEST_F(QualityControlTest, AStudyIsChangedInATransaction) {
    const auto changes = Attributes({{tag::StudyInstanceUID, studyUid}, {tag::StudyDescription, "Changed"}});
    EXPECT_EQ(Workflow::ModifyStudy(changes, location, response), pending);
    EXPECT_EQ(archive.Seen("request").at(0)["action"], "0");
    int status = pending;
    while (status == pending) {
        std::unique_ptr<DMDataset> answer;
        status = Workflow::CallSynchronous(response, location, answer);
        EXPECT_NE(answer, nullptr);
    }
    EXPECT_EQ(status, 0);
    QueryWorkList();
    EXPECT_EQ(workList.GetStudies()[0]->GetAttributeValue(tag::StudyDescription), "Changed");
}

TEST_F(QualityControlTest, PatientsAreChangedWithoutATransaction) {
    const auto oldId = workList.GetPatients()[0]->GetAttributeValue(tag::PatientID).value();
    const auto changes = Attributes({{tag::StudyInstanceUID, studyUid},
                                     {tag::PatientID, "NEW"},
                                     {tag::OtherPatientIDs, oldId},
                                     {tag::PatientName, "Müller^Änne"}});
    EXPECT_EQ(Workflow::ModifyStudy(changes, location, response), 0);
    EXPECT_EQ(response, "QC-ResponseID: Changed only patient demographics");
    const auto requests = archive.Seen("request");
    ASSERT_THAT(requests, SizeIs(2)); // the new data, then the new ID
    EXPECT_EQ(requests[0]["00080052"], "PAT_IS");
    EXPECT_FALSE(requests[0].Has("00101000"));
    EXPECT_EQ(requests[1]["00101000"], oldId);
    QueryWorkList();
    EXPECT_EQ(workList.GetPatients()[0]->GetAttributeValue(tag::PatientID), "NEW");
    EXPECT_EQ(workList.GetPatients()[0]->GetAttributeValue(tag::PatientName, Relatives::None, ValueForm::Stored),
              "Müller^Änne");

    archive.Order("forget");
    EXPECT_EQ(Workflow::ModifyStudy(Attributes({{tag::StudyInstanceUID, studyUid},
                                                {tag::PatientID, "NEW"},
                                                {tag::PatientSex, "O"},
                                                {tag::StudyDescription, "Changed"}}),
                                    location, response),
              pending);
    EXPECT_THAT(archive.Seen("request"), SizeIs(2)); // the patient's data, then the study's
}

TEST_F(QualityControlTest, ImagesMoveIntoAnotherStudy) {
    std::string newStudy;
    const auto images = Attributes({{tag::SOPInstanceUID, imageUid + "\\"}, {tag::PatientName, "Other^Name"}});
    EXPECT_EQ(Workflow::MoveImages(images, location, response, newStudy), pending);
    EXPECT_NE(newStudy, "");
    EXPECT_NE(newStudy, studyUid);
    auto requests = archive.Seen("request");
    ASSERT_THAT(requests, SizeIs(1)); // the patient goes with the images
    EXPECT_EQ(requests[0]["action"], "7");
    EXPECT_EQ(requests[0]["00100010"], "Other^Name");

    archive.Order("forget");
    const auto back = Attributes(
        {{tag::SOPInstanceUID, imageUid}, {tag::StudyInstanceUID, studyUid}, {tag::PatientName, "Sample^Sophie"}});
    Workflow::MoveImages(back, location, response, newStudy);
    EXPECT_EQ(archive.Seen("request").at(0)["action"], "8");
}

TEST_F(QualityControlTest, ImagesAreDeletedAndStored) {
    auto& image = *GetImages()[0];
    auto* loaded = workflow.LoadImagesAndWait({&image}, profile).at(0);
    EXPECT_EQ(workflow.QCDeleteImage(image, location, response), 0);
    EXPECT_EQ(response, "QC-ResponseID: Delete image");
    observer->WaitWhileRunning();
    EXPECT_EQ(observer->GetErrorCount(), 0);
    EXPECT_EQ(Workflow::QCStoreImage(*loaded, Attributes({}), location, response), 0);
    EXPECT_EQ(response, "QC-ResponseID: Store Image");
    EXPECT_EQ(archive.Seen("request").back()["instance"], imageUid);
    EXPECT_EQ(test::FailureOf([&] { Workflow::QCStoreImage(DMImage(), Attributes({}), location, response); }),
              "Dataset is invalid.\n");
}

TEST_F(QualityControlTest, WhatDoesNotNameItsTargetIsRefused) {
    const auto tooLong = std::string(65536, '1');
    const struct {
        DMDicomAttributesContainer attributes;
        std::string error;
    } cases[] = {
        {Attributes({}), "The SOP instance UID attribute is not available.\n"},
        {Attributes({{tag::SOPInstanceUID, ""}}),
         "The SOP instance UID is empty so cannot determine which images to modify.\n"},
        {Attributes({{tag::SOPInstanceUID, tooLong}}), "Too many images are specified.\n"},
        {Attributes({{tag::SOPInstanceUID, imageUid}}), "Nothing left to modify.\n"},
        {Attributes({{tag::SOPInstanceUID, imageUid}, {tag::PatientID, "A"}, {tag::OtherPatientIDs, "A"}}),
         "Old and new patient ID are equal.\n"},
        {Attributes({{tag::SOPInstanceUID, imageUid}, {tag::PatientName, "A"}}), "Patient ID missing from dataset\n"},
    };
    for (const auto& change : cases)
        EXPECT_EQ(test::FailureOf([&] { Workflow::ModifyImages(change.attributes, location, response); }),
                  change.error);
    EXPECT_EQ(test::FailureOf([&] {
                  Workflow::ModifyStudy(Attributes({{tag::StudyInstanceUID, ""}}), location, response);
              }),
              "The study UID is empty.\n");
    EXPECT_THAT(archive.Seen("request"), SizeIs(0));
}
