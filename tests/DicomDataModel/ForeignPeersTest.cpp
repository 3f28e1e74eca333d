#include "DicomDataModel/CommandTest.h"
#include "DicomDataModel/DMDicomCEcho.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DMDicomTasking.h"
#include "DicomDataModel/DicomTags.h"
#include "DicomDataModel/TestObserver.h"
#include "samples/SampleStudies.h"

#include <fstream>

// The standard services with archives of other makers.

namespace {

struct Peer {
    const char* name;
    std::vector<std::string> (*prepare)(const std::filesystem::path& folder, int port); // answers the command
    bool isArchive = true;                                                              // else it only takes images
};

void PrintTo(const Peer& peer, std::ostream* output) {
    *output << peer.name;
}

std::vector<std::string> PrepareDcmqrscp(const std::filesystem::path& folder, int port) {
    std::filesystem::create_directory(folder / "images");
    std::ofstream(folder / "settings") << "NetworkTCPPort = " << port << "\nMaxPDUSize = 16384\nMaxAssociations = 16\n"
                                       << "HostTable BEGIN\nws = (WS, 127.0.0.1, " << GetListenPort()
                                       << ")\nHostTable END\nVendorTable BEGIN\nVendorTable END\n"
                                       << "AETable BEGIN\nPEER images RW (200, 1024mb) ANY\nAETable END\n";
    return {"dcmqrscp", "-c", "settings"};
}

std::vector<std::string> PrepareOrthanc(const std::filesystem::path& folder, int port) {
    std::ofstream(folder / "settings.json")
        << R"({ "StorageDirectory": "images", "IndexDirectory": "images", "HttpServerEnabled": false,
                "DicomAet": "PEER", "DicomPort": )"
        << port << R"(, "DicomModalities": { "ws": ["WS", "127.0.0.1", )" << GetListenPort() << "] } }";
    return {"Orthanc", "settings.json"};
}

std::vector<std::string> PrepareStorescp(const std::filesystem::path&, int port) {
    return {"storescp", "-aet", "PEER", std::to_string(port)};
}

class ForeignPeersTest : public testing::TestWithParam<Peer> {
protected:
    ForeignPeersTest() {
        InitDicomNetwork(0, "WS");
        std::filesystem::create_directory(folder);
        server = std::make_unique<test::ServerProcess>(GetParam().prepare(folder, port), folder);
        server->WaitForPort(port);
        DMDicomTasking::Instance();
    }
    ~ForeignPeersTest() override { DMDicomTasking::DestroyInstance(); }

    void Connect(DMDicomCommandFacade& facade, DicomCommandKind kind, const std::string& sopClassUid = {}) {
        facade.Connect(Address(), DicomConnectionType::Archive, kind, "PEER", 0, sopClassUid);
    }
    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }

    const std::filesystem::path folder = test::SandboxFolder() / GetParam().name;
    const int port = test::FreePort();
    std::unique_ptr<test::ServerProcess> server;
};

INSTANTIATE_TEST_SUITE_P(, ForeignPeersTest,
                         testing::Values(Peer{"dcmqrscp", PrepareDcmqrscp}, Peer{"Orthanc", PrepareOrthanc},
                                         Peer{"storescp", PrepareStorescp, false}),
                         [](const auto& test) { return std::string(test.param.name); });

} // namespace

TEST_P(ForeignPeersTest, TakeFindAndSendAStudy) {
    DMDicomAssociation association(Address(), DicomService::Echo, "PEER", DicomConnectionType::Archive, 0);
    association.Connect();
    DMDicomCEcho(association, DicomCommandKind::Echo).Echo();
    association.Close(); // some peers serve only one at a time

    const DMDataset image(samples::CtThorax({.matrix = 16, .images = 1}).back()());
    const auto valueOf = [&](std::uint32_t tag) {
        std::string value;
        image.FindString(tag, value);
        return value;
    };
    {
        DMDicomCommandFacade facade;
        Connect(facade, DicomCommandKind::Store, valueOf(tag::SOPClassUID));
        facade.CStore(const_cast<DMDataset&>(image), false);
    }
    if (!GetParam().isArchive)
        return;

    DMDataset request;
    request.SetValue(tag::QueryRetrieveLevel, "STUDY");
    request.SetValue(tag::PatientID, valueOf(tag::PatientID));
    request.SetValue(tag::StudyInstanceUID, "");
    DMDicomCommandFacade finder;
    Connect(finder, DicomCommandKind::Query);
    const auto studies = finder.Query(request);
    ASSERT_EQ(studies.size(), 1u);
    std::string study;
    studies[0]->FindString(tag::StudyInstanceUID, study);
    EXPECT_EQ(study, valueOf(tag::StudyInstanceUID));

    DMDataset identifiers;
    identifiers.SetValue(tag::PatientID, valueOf(tag::PatientID));
    identifiers.SetValue(tag::SOPInstanceUID, valueOf(tag::SOPInstanceUID));
    identifiers.SetValue(tag::QueryRetrieveLevel, "IMAGE");
    identifiers.SetValue(tag::SeriesInstanceUID, valueOf(tag::SeriesInstanceUID));
    identifiers.SetValue(tag::StudyInstanceUID, study);
    TestObserver observer;
    const auto expected = DMDicomTasking::Instance().ExpectImage(valueOf(tag::SOPInstanceUID), observer);
    DMDicomCommandFacade mover;
    Connect(mover, DicomCommandKind::Move);
    mover.CMove(identifiers, "WS");
    EXPECT_EQ(mover.GetResponseCount(), 1);
    const auto received = observer.TakeValue();
    ASSERT_NE(received, nullptr);
    EXPECT_TRUE(std::ranges::equal(received->GetPixelData(), image.GetPixelData()));
}
