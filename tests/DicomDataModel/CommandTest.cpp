#include "DicomDataModel/CommandTest.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <thread>

namespace {

const std::filesystem::path& StudyFolder() {
    static const auto folder =
        samples::Save({samples::CtThorax({.matrix = 16, .images = 6})}, test::SandboxFolder() / "command-study");
    return folder;
}

std::vector<std::string> ReadUids() {
    std::vector<std::string> uids;
    for (const auto& file : std::filesystem::directory_iterator(StudyFolder()))
        DMDataset(file.path()).FindString(tag::SOPInstanceUID, uids.emplace_back());
    return uids;
}

} // namespace

bool WaitUntil(const std::function<bool()>& condition) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (!condition() && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return condition();
}

CommandTest::CommandTest() : images(ReadUids()), archive({.objects = {StudyFolder()}}) {
    InitDicomNetwork(0, "WS");
    archive.Order("peer ARCHIVE " + archive.Address());
}

CommandTest::~CommandTest() {
    CloseAssociations();
}

void CommandTest::CloseAssociations() {
    auto& pool = DMDicomConnectionPool::Instance();
    EXPECT_TRUE(WaitUntil([&] {
        pool.CleanupConnections(true);
        return pool.GetSize() == 0;
    }));
    archive.WaitForSeen("end", archive.Seen("association").size());
}

void CommandTest::Connect(DMDicomCommandFacade& facade, Kind kind, int imageQuality, const std::string& sopClassUid) {
    facade.Connect(archive.Address(), DicomConnectionType::Archive, kind, archive.AeTitle(), imageQuality, sopClassUid);
}

std::unique_ptr<DMDataset> CommandTest::MakeIdentifiers(const std::string& level, const std::string& uid) {
    auto identifiers = std::make_unique<DMDataset>();
    identifiers->SetValue(tag::QueryRetrieveLevel, level);
    identifiers->SetValue(tag::StudyInstanceUID, level == "STUDY" ? uid : "");
    if (level == "IMAGE")
        identifiers->SetValue(tag::SOPInstanceUID, uid);
    return identifiers;
}

DMDicomCommand::Datasets CommandTest::Find(const std::string& level) {
    DMDicomCommandFacade facade;
    Connect(facade, Kind::Query);
    return facade.Query(*MakeIdentifiers(level));
}

std::unique_ptr<DMDataset> CommandTest::GetImage(const std::string& uid, int imageQuality) {
    DMDicomCommandFacade facade;
    Connect(facade, Kind::GetImage, imageQuality, UID_CTImageStorage);
    return facade.NAction(uid);
}

int CommandTest::Store(DMDataset& image, bool releaseAfterwards) {
    std::string sopClassUid;
    image.FindString(tag::SOPClassUID, sopClassUid);
    DMDicomCommandFacade facade;
    Connect(facade, Kind::Store, 0, sopClassUid);
    facade.CStore(image, releaseAfterwards);
    return facade.GetResponseCount();
}

int CommandTest::Move(const std::string& uid, const std::string& destination) {
    DMDicomCommandFacade facade;
    Connect(facade, Kind::Move);
    facade.CMove(*MakeIdentifiers("IMAGE", uid), destination);
    return facade.GetResponseCount();
}
