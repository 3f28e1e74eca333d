#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "StudyDataModel/Workflows/DMCMoveObserver.h"
#include "StudyDataModel/Workflows/WorkflowTest.h"
#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

class DMCMoveWorkflowTest : public WorkflowTest {
protected:
    DMCMoveWorkflowTest() { Query(workList); }

    Observer Move(DMDicomTreeElement& element, const std::string& destination) {
        auto observer = StartObserver();
        DMPACSWorkflowProxy::Move(element, Profile(Location()), destination, observer);
        Wait(observer);
        return observer;
    }
};

} // namespace

TEST_F(DMCMoveWorkflowTest, CopiesAnImageToAnotherArchive) {
    test::PracticeArchive destination({.aeTitle = "OTHER"});
    archive.Order("peer OTHER " + destination.Address());
    DMImage& image = *GetImages().at(0);
    EXPECT_THAT(Move(image, "OTHER")->results, ElementsAre(&image));
    EXPECT_THAT(ValuesOf(destination.Seen("request"), "service"), ElementsAre("store"));
}

TEST_F(DMCMoveWorkflowTest, AFailureIsReportedOnceAndAlone) {
    DMImage lonelyImage;
    lonelyImage.SetAttributeValue(tag::SOPInstanceUID, "1.2.3");
    const struct {
        DMDicomTreeElement& element;
        std::string error;
    } cases[] = {
        {*GetImages().at(0), "It has to know the address of this AE title"},
        {lonelyImage, "Wrong Series Instance UID"},
    };
    for (const auto& failure : cases) {
        const auto observer = Move(failure.element, "NOBODY");
        EXPECT_THAT(observer->errors, ElementsAre(testing::HasSubstr(failure.error)));
        EXPECT_THAT(observer->results, IsEmpty());
    }
    EXPECT_THROW(Move(*workList.GetStudies().at(0), "NOBODY"), DMException);
}

TEST_F(DMCMoveWorkflowTest, TellsHowAnImageThatCameUnderAnotherPatientIdCanBeCopied) {
    archive.Order("peer OTHER " + archive.Address());
    FindPatient("Anna").SetAttributeValue(tag::PatientID, "A2");
    EXPECT_THAT(Move(*GetImages().at(0), "OTHER")->errors,
                ElementsAre(testing::AllOf(testing::HasSubstr("under the patient ID A2"),
                                           testing::HasSubstr("Quality Control > Edit > Patient"))));
}

TEST_F(DMCMoveWorkflowTest, AnArchiveOfAnotherMakerSendsImagesToTheWorkstation) {
    const test::ForeignArchive foreignArchive(test::ForeignArchive::Maker::Dcmqrscp, {{"WS", GetListenPort()}},
                                              test::SandboxFolder() / "workflow-studies");
    const auto location = LocationAt(foreignArchive.Port(), foreignArchive.AeTitle());
    EXPECT_THAT(Query(workList, Profile(location))->errors, IsEmpty());
    EXPECT_THAT(workList.GetPatients(), SizeIs(3));
    const auto images = GetImages();
    ASSERT_THAT(images, testing::Not(IsEmpty()));
    for (auto* image : images) {
        EXPECT_THAT(Query(*image, Profile(location))->errors, IsEmpty());
        EXPECT_THAT(image->GetPixelData(), testing::Not(IsEmpty()));
    }
}

TEST_F(DMCMoveWorkflowTest, SaysWhyAnArchiveOfAnotherMakerSendsNothing) {
    const auto compressed = test::SandboxFolder() / "compressed";
    std::filesystem::create_directory(compressed);
    samples::Save(*samples::CtThorax({.matrix = 16, .images = 1}).back()(), compressed / "1",
                  samples::Encoding::Jpeg2000Lossless);
    const auto plain = test::SandboxFolder() / "workflow-studies";
    const int port = GetListenPort();
    for (const auto& [images, knownPort] : {std::pair(compressed, port), {plain, test::FreePort()}}) {
        const test::ForeignArchive foreignArchive(test::ForeignArchive::Maker::Dcmqrscp, {{"WS", knownPort}}, images);
        const auto location = LocationAt(foreignArchive.Port(), foreignArchive.AeTitle());
        Query(workList, Profile(location));
        const auto observer = Query(*GetImages().at(0), Profile(location));
        EXPECT_THAT(observer->GetAppendedText(),
                    testing::StartsWith("The archive did not send the image. Its entry for AE title WS must be this "
                                        "machine, port " +
                                        std::to_string(port) +
                                        ". It may also be unable to send its images uncompressed.\n"));
        EXPECT_THAT(observer->errors, ElementsAre(observer->GetAppendedText()));
    }
}

TEST_F(DMCMoveWorkflowTest, SaysWhenTheArchiveSendsImagesElsewhere) {
    const test::PracticeArchive elsewhere({.aeTitle = "WS"});
    archive.Order("peer WS " + elsewhere.Address());
    archive.Order("fault image refuse");
    EXPECT_THAT(Query(*GetImages().at(0))->errors,
                ElementsAre("The archive says that it has sent the image, but nothing came. Its entry for AE title WS "
                            "must be this machine, port " +
                            std::to_string(GetListenPort()) +
                            ". It may also be unable to send its images uncompressed."));
}

TEST_F(DMCMoveWorkflowTest, GivesNoAdviceWhereImagesHaveComeBefore) {
    archive.Order("fault image refuse");
    EXPECT_THAT(Query(*GetImages().at(0))->errors, IsEmpty());
    archive.Order("fault move status 0xA801");
    EXPECT_THAT(Query(*GetImages().at(1))->errors,
                ElementsAre(testing::StartsWith("The archive did not send the image.\n")));
}

TEST(DMCMoveObserver, WaitsForALateImageUntilItIsCancelled) {
    using namespace std::chrono_literals;
    DMCMoveObserver observer;
    std::stop_source stop;
    EXPECT_EQ(observer.WaitForImage(1ms, stop.get_token()), nullptr);
    std::thread archive([&] { observer.Finish(std::make_unique<DMDataset>()); });
    EXPECT_NE(observer.WaitForImage(1h, stop.get_token()), nullptr);
    archive.join();
    std::thread user([&] { stop.request_stop(); });
    EXPECT_EQ(observer.WaitForImage(1h, stop.get_token()), nullptr);
    user.join();
}
