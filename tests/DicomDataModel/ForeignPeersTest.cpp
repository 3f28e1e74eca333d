#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Requests/DMDicomCEcho.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "DicomDataModel/TestObserver.h"
#include "Support/ForeignArchive.h"
#include "samples/SampleStudies.h"

// The standard services with archives of other makers.

namespace {

constexpr const char* peerTitle = "PEER";

class ForeignPeersTest : public testing::Test {
protected:
    ForeignPeersTest() {
        InitDicomNetwork(0, "WS");
        DMDicomTasking::Instance();
    }
    ~ForeignPeersTest() override { DMDicomTasking::DestroyInstance(); }

    static std::string AddressOf(int port) { return "127.0.0.1:" + std::to_string(port); }
    static void Connect(DMDicomCommandFacade& facade, int port, DicomCommandKind kind,
                        const std::string& sopClassUid = {}) {
        facade.Connect(AddressOf(port), DicomConnectionType::Archive, kind, peerTitle, 0, sopClassUid);
    }

    void GreetAndStore(int port) {
        DMDicomAssociation association(AddressOf(port), DicomService::Echo, peerTitle, DicomConnectionType::Archive, 0);
        association.Connect();
        DMDicomCEcho(association, DicomCommandKind::Echo).Echo();
        association.Close(); // some peers serve only one at a time
        DMDicomCommandFacade facade;
        Connect(facade, port, DicomCommandKind::Store, ValueOf(tag::SOPClassUID));
        facade.CStore(image, false);
    }
    std::string ValueOf(std::uint32_t tag) const {
        std::string value;
        image.FindString(tag, value);
        return value;
    }

    std::unique_ptr<test::ForeignArchive> archive; // ends after the connections to it
    DMDataset image{samples::CtThorax({.matrix = 16, .images = 1}).back()()};
};

class ForeignArchivesTest : public ForeignPeersTest, public testing::WithParamInterface<test::ForeignArchive::Maker> {};

INSTANTIATE_TEST_SUITE_P(, ForeignArchivesTest,
                         testing::Values(test::ForeignArchive::Maker::Dcmqrscp, test::ForeignArchive::Maker::Orthanc));

} // namespace

TEST_F(ForeignPeersTest, OneThatOnlyTakesImages) {
    const int port = test::FreePort();
    const auto folder = test::SandboxFolder() / "storescp";
    std::filesystem::create_directory(folder);
    test::ServerProcess server({"storescp", "-aet", peerTitle, std::to_string(port)}, folder);
    server.WaitForPort(port);
    GreetAndStore(port);
    EXPECT_FALSE(std::filesystem::is_empty(folder));
}

TEST_P(ForeignArchivesTest, TakeFindAndSendAStudy) {
    archive =
        std::make_unique<test::ForeignArchive>(GetParam(), test::ForeignArchive::Workstations{{"WS", GetListenPort()}});
    GreetAndStore(archive->Port());

    DMDataset request;
    request.SetValue(tag::QueryRetrieveLevel, "STUDY");
    request.SetValue(tag::PatientID, ValueOf(tag::PatientID));
    request.SetValue(tag::StudyInstanceUID, "");
    DMDicomCommandFacade finder;
    Connect(finder, archive->Port(), DicomCommandKind::Query);
    const auto studies = finder.Query(request);
    ASSERT_EQ(studies.size(), 1u);
    std::string study;
    studies[0]->FindString(tag::StudyInstanceUID, study);
    EXPECT_EQ(study, ValueOf(tag::StudyInstanceUID));

    DMDataset imageAlone;
    imageAlone.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    imageAlone.SetValue(tag::SOPInstanceUID, ValueOf(tag::SOPInstanceUID));
    imageAlone.SetValue(tag::StudyInstanceUID, "");
    const auto images = finder.Query(imageAlone);
    ASSERT_EQ(images.size(), 1u);
    EXPECT_EQ(images[0]->FindValue(tag::StudyInstanceUID), study);

    DMDataset identifiers;
    identifiers.SetValue(tag::PatientID, ValueOf(tag::PatientID));
    identifiers.SetValue(tag::SOPInstanceUID, ValueOf(tag::SOPInstanceUID));
    identifiers.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    identifiers.SetValue(tag::SeriesInstanceUID, ValueOf(tag::SeriesInstanceUID));
    identifiers.SetValue(tag::StudyInstanceUID, study);
    TestObserver observer;
    const auto expected = DMDicomTasking::Instance().ExpectImage(ValueOf(tag::SOPInstanceUID), observer);
    DMDicomCommandFacade mover;
    Connect(mover, archive->Port(), DicomCommandKind::Move);
    mover.CMove(identifiers, "WS");
    EXPECT_EQ(mover.GetResponseCount(), 1);
    const auto received = observer.TakeValue();
    ASSERT_NE(received, nullptr);
    EXPECT_TRUE(std::ranges::equal(received->GetPixelData(), image.GetPixelData()));
}
