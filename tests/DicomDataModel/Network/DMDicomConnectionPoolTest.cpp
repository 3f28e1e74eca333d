#include "DicomDataModel/Network/DMDicomConnectionPool.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Requests/DMDicomCommandFacade.h"
#include "DicomDataModel/SilentPeer.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/Failures.h"
#include "Support/PracticeArchive.h"

#include <future>
#include <gtest/gtest.h>
#include <thread>

namespace {

using namespace std::chrono_literals;
using State = DMDicomConnection::State;

class DMDicomConnectionPoolTest : public testing::Test {
protected:
    DMDicomConnectionPoolTest() { InitDicomNetwork(0, "WS"); }
    ~DMDicomConnectionPoolTest() override {
        pool.CancelAll();
        pool.CleanupConnections(true);
    }

    std::shared_ptr<DMDicomConnection> Get(DicomService service = DicomService::Query) {
        return pool.GetAssociation(archive.Address(), service, archive.AeTitle(), DicomConnectionType::Archive, 0);
    }
    std::size_t Negotiations() { return archive.Seen("association").size(); }

    DMDicomConnectionPool& pool = DMDicomConnectionPool::Instance();
    test::PracticeArchive archive;
};

} // namespace

TEST_F(DMDicomConnectionPoolTest, RequestsOfOneKindShareAnAssociationOneAfterTheOther) {
    const auto first = Get();
    const auto second = Get();
    EXPECT_NE(first, second);
    first->SetIdle();
    EXPECT_EQ(Get(), first);
    EXPECT_EQ(Negotiations(), 2u);
    second->SetIdle();
    EXPECT_NE(Get(DicomService::Move), second);
    EXPECT_EQ(Negotiations(), 3u);
}

TEST_F(DMDicomConnectionPoolTest, CancelReachesOnlyWhatIsInUse) {
    const auto busy = Get();
    const auto idle = Get(DicomService::Echo);
    idle->SetIdle();
    pool.CancelAll();
    EXPECT_EQ(busy->GetState(), State::Cancelled);
    EXPECT_EQ(idle->GetState(), State::Idle);
    busy->SetIdle();
    EXPECT_NE(Get(), busy);
}

TEST_F(DMDicomConnectionPoolTest, AnArchiveThatDoesNotAnswerHoldsUpNobodyElse) {
    const test::SilentPeer peer;
    auto stuck = std::async(std::launch::async, [&] {
        return test::ErrorOf(
            [&] { pool.GetAssociation(peer.Address(), DicomService::Query, "X", DicomConnectionType::Archive, 0); });
    });
    while (pool.GetSize() == 0)
        std::this_thread::yield();
    Get()->SetIdle();
    pool.CleanupConnections(true);
    EXPECT_EQ(pool.GetSize(), 1u);
    EXPECT_EQ(stuck.wait_for(0s), std::future_status::timeout);
    pool.CancelAll();
    EXPECT_EQ(stuck.get(), DMDicomErrorCode::USER_CANCELLED);
    EXPECT_EQ(pool.GetSize(), 0u);
}

TEST_F(DMDicomConnectionPoolTest, ABusyArchiveIsAskedAgainAndGetsRoom) {
    Get(DicomService::Echo)->SetIdle();
    archive.Order("fault association busy times 2");
    EXPECT_EQ(Get()->GetState(), State::InUse);
    EXPECT_EQ(Negotiations(), 4u);
    EXPECT_EQ(pool.GetSize(), 1u);
}

TEST_F(DMDicomConnectionPoolTest, TheWaitForABusyArchiveEndsWithAnIdleConnectionOrACancel) {
    const auto first = Get();
    archive.Order("fault association busy");
    const auto getAnother = [&] {
        archive.Order("forget");
        auto another = std::async(std::launch::async, [&] { return Get(); });
        archive.WaitForSeen("association");
        return another;
    };
    auto second = getAnother();
    first->SetIdle();
    EXPECT_EQ(second.get(), first);
    auto third = getAnother();
    pool.CancelAll();
    EXPECT_EQ(test::ErrorOf([&] { third.get(); }), DMDicomErrorCode::USER_CANCELLED);
}

TEST_F(DMDicomConnectionPoolTest, RefusedConnectionsLeaveNothingBehind) {
    archive.Order("fault find refuse");
    EXPECT_EQ(test::ErrorOf([&] { Get(); }), DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT);
    EXPECT_EQ(test::ErrorOf([&] {
                  pool.GetAssociation("127.0.0.1:1", DicomService::Query, "X", DicomConnectionType::Archive, 0);
              }),
              DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    EXPECT_EQ(pool.GetSize(), 0u);
}

TEST_F(DMDicomConnectionPoolTest, ForgetsWhatIsReleased) {
    const auto connection = Get();
    pool.ReleaseConnection(*connection);
    EXPECT_EQ(pool.GetSize(), 0u);
    EXPECT_EQ(archive.WaitForSeen("end").back()["how"], "released");

    DMDicomAssociation own(archive.Address(), DicomService::Echo, archive.AeTitle(), DicomConnectionType::Archive, 0);
    own.Connect();
    pool.ReleaseConnection(own);
    EXPECT_EQ(archive.WaitForSeen("end", 2).back()["how"], "released");
}

TEST_F(DMDicomConnectionPoolTest, AnotherPortEndsIdleAssociationsAnotherTitleDoesNot) {
    Get()->SetIdle();
    pool.ReinitNetwork(GetListenPort(), "OTHER");
    EXPECT_EQ(GetLocalAeTitle(), "OTHER");
    EXPECT_EQ(pool.GetSize(), 1u);
    pool.ReinitNetwork(test::FreePort(), "OTHER");
    EXPECT_EQ(pool.GetSize(), 0u);
}

// The facade, without the commands themselves.

TEST_F(DMDicomConnectionPoolTest, TheFacadeRefusesWhatAConnectionDoesNotOffer) {
    DMDicomCommandFacade facade;
    const auto connect = [&](int type, int kind) {
        return test::ErrorOf([&] {
            facade.Connect(archive.Address(), DicomConnectionType(type), DicomCommandKind(kind), "ARCHIVE", 0);
        });
    };
    for (const auto& [type, kind] : {std::pair(1, 7), {1, 8}, {1, 12}, {1, 13}, {2, 1}, {0, 2}, {3, 0}})
        EXPECT_EQ(connect(type, kind), DMDicomErrorCode::ILLEGAL_CALL) << type << ", " << kind;
    EXPECT_EQ(Negotiations(), 0u);
    EXPECT_EQ(test::ErrorOf([&] { facade.CreateCommand(DicomCommandKind::Query); }), DMBasicErrorCode::OBJECT_INVALID);
    DMDataset request;
    EXPECT_EQ(test::ErrorOf([&] { facade.Query(request); }), DMBasicErrorCode::OBJECT_INVALID);

    auto response = std::make_unique<DMDataset>();
    std::string uid;
    EXPECT_EQ(connect(1, 9), DMBasicErrorCode::SUCCESS);
    EXPECT_EQ(test::ErrorOf([&] { facade.Modify(1, nullptr, uid, response); }), DMBasicErrorCode::POINTER_INVALID);
}

TEST_F(DMDicomConnectionPoolTest, TheFacadeGivesItsConnectionBackUnlessItFailed) {
    DMDataset request;
    for (int round = 0; round < 2; ++round) {
        DMDicomCommandFacade facade;
        facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::Query, "ARCHIVE", 0);
        EXPECT_EQ(Negotiations(), 1u);
        if (round == 1) { // not offered by this command
            EXPECT_EQ(test::ErrorOf([&] { facade.CMove(request, "WS"); }), DMDicomErrorCode::ILLEGAL_CALL);
        }
    }
    EXPECT_EQ(archive.WaitForSeen("end").back()["how"], "aborted");
    DMDicomCommandFacade facade;
    facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::Query, "ARCHIVE", 0);
    EXPECT_EQ(Negotiations(), 2u);

    facade.Connect(archive.Address(), DicomConnectionType::Archive, DicomCommandKind::Query, "ARCHIVE", 0);
    EXPECT_EQ(Negotiations(), 2u); // its own will do

    pool.CancelAll();
    EXPECT_EQ(test::ErrorOf([&] { facade.CMove(request, "WS"); }), DMDicomErrorCode::USER_CANCELLED);
}
