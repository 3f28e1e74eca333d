#include "DicomDataModel/Network/DMDicomAssociation.h"

#include "DicomDataModel/DataSets/UidRoot.h"
#include "DicomDataModel/Exchange.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/SilentPeer.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/Failures.h"
#include "Support/ForeignArchive.h"
#include "Support/PracticeArchive.h"

#include <future>
#include <gmock/gmock.h>
#include <thread>

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using State = DMDicomConnection::State;

class DMDicomAssociationTest : public testing::Test {
protected:
    DMDicomAssociationTest() { InitDicomNetwork(0, "WS"); }

    DMDicomAssociation Make(DicomService service = DicomService::Echo, int imageQuality = 0) const {
        return {archive.Address(), service, archive.AeTitle(), DicomConnectionType::Archive, imageQuality};
    }

    // Cancels the association once it waits for its peer. Answers how the operation ended, which nothing else does so
    // soon.
    template <class Operation, class Condition>
    static DMException FailureAfterCancel(DMDicomAssociation& association, Operation operation, Condition waits) {
        auto failure = std::async(std::launch::async, [&] { return Failure(operation); });
        while (!waits())
            std::this_thread::yield();
        association.Cancel();
        EXPECT_EQ(failure.wait_for(10s), std::future_status::ready);
        return failure.get();
    }

    template <class Operation>
    static DMException Failure(Operation operation) {
        try {
            operation();
        } catch (const DMException& exception) {
            return exception;
        }
        return DMException(DMBasicErrorCode::SUCCESS, "nothing was thrown");
    }

    test::PracticeArchive archive;
};

} // namespace

TEST_F(DMDicomAssociationTest, EachServiceProposesItsClassAndOneTransferSyntax) {
    struct Case {
        DicomService service;
        int imageQuality;
        const char* sopClass;
        std::string abstractSyntax;
        const char* transferSyntax;
    };
    const std::string getImage = UidRoot + std::string(".10001.2000.16");
    const char* const implicit = UID_LittleEndianImplicitTransferSyntax;
    const char* const compressed = UID_JPEG2000LosslessOnlyTransferSyntax;
    for (const auto& [service, quality, sopClass, abstractSyntax, transferSyntax] :
         {Case{DicomService::Query, 0, "", UID_FINDStudyRootQueryRetrieveInformationModel, implicit},
          {DicomService::GetImage, 0, UID_CTImageStorage, getImage, implicit},
          {DicomService::GetImage, 1, UID_CTImageStorage, getImage, compressed},
          {DicomService::GetImage, 2, UID_BasicTextSRStorage, getImage, implicit},
          {DicomService::Store, 1, UID_MRImageStorage, UID_MRImageStorage, implicit}}) {
        archive.Order("forget");
        auto association = Make(service, quality);
        association.Connect(sopClass);
        for (int connection = 0; connection < 2; ++connection) {
            const auto context = archive.WaitForSeen("context").front();
            EXPECT_EQ(context["abstract"], abstractSyntax);
            EXPECT_EQ(context["proposed"], transferSyntax);
            archive.Order("forget");
            association.Reconnect(); // for the same class
        }
    }
}

TEST_F(DMDicomAssociationTest, AnArchiveThatAcceptsWhateverIsProposedHasNoPrivateServices) {
    const test::ForeignArchive other(test::ForeignArchive::Maker::OrthancForAnyClass, {});
    const std::string address = "127.0.0.1:" + std::to_string(other.Port());
    const auto connect = [&](DicomService service) {
        DMDicomAssociation association(address, service, other.AeTitle(), DicomConnectionType::Archive, 0);
        association.Connect();
    };
    for (const auto service : {DicomService::GetImage, DicomService::Action, DicomService::SetImageAttributes,
                               DicomService::Modify, DicomService::ActionWithParameters})
        EXPECT_EQ(test::ErrorOf([&] { connect(service); }), DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT)
            << static_cast<int>(service);
    for (const auto service : {DicomService::Query, DicomService::Move, DicomService::StoreKeyObject})
        EXPECT_NO_THROW(connect(service)) << static_cast<int>(service);
}

TEST_F(DMDicomAssociationTest, TellsWhoItIs) {
    auto association = Make();
    association.Connect();
    const auto seen = archive.WaitForSeen("association").front();
    EXPECT_EQ(seen["calling"], "WS");
    EXPECT_EQ(seen["called"], archive.AeTitle());
    EXPECT_EQ(seen["pdu"], "65520");
    EXPECT_EQ(seen["implementation"], UidRoot + std::string(".0.204"));
    EXPECT_EQ(seen["version"], "VELTO_DICOM_204");
}

TEST_F(DMDicomAssociationTest, SaysWhyThereIsNoAssociation) {
    const std::string peer = "AET[ARCHIVE] at (" + archive.Address() + ")";
    auto association = Make();
    const std::string refusal = peer + " does not accept this operation.";
    const struct {
        const char* order;
        DMErrorCode code;
        std::string description;
    } refusals[] = {{"fault association refuse times 1", DMDicomErrorCode::ASSOCIATION_REJECTED,
                     refusal + "\nEnter this workstation there as \"WS\", and check here "
                               "whether the title of the archive is right."},
                    {"fault echo refuse times 1", DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT, refusal}};
    for (const auto& [order, code, description] : refusals) {
        archive.Order(order);
        const auto refused = Failure([&] { association.Connect(); });
        EXPECT_EQ(refused.GetErrorCode(), code) << order;
        EXPECT_EQ(refused.GetDescription(), description);
        EXPECT_TRUE(association.IsExpired());
    }
    archive.Order("fault association busy times 1");
    const auto busy = Failure([&] { association.Connect(); });
    EXPECT_EQ(busy.GetErrorCode(), DMDicomErrorCode::ARCHIVE_TIMEOUT);
    EXPECT_EQ(busy.GetDescription(), peer + " is busy. Try again later.");
    association.Connect();
    EXPECT_EQ(test::Echo(association), STATUS_Success);

    archive.Stop();
    const auto absent = Failure([&] { association.Reconnect(); });
    EXPECT_EQ(absent.GetErrorCode(), DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    EXPECT_EQ(absent.GetDescription(),
              "Unable to find " + peer + "\nCheck whether it runs there, at this address and port.");

    DMDicomAssociation medium("D:\\", DicomService::DicomDir, "", DicomConnectionType::DicomDir, 0);
    EXPECT_EQ(Failure([&] { medium.Connect(); }).GetErrorCode(), DMDicomErrorCode::ILLEGAL_CALL);
}

TEST_F(DMDicomAssociationTest, CancelEndsTheWaitForAnAnswer) {
    archive.Order("fault find silence times 1");
    auto association = Make(DicomService::Query);
    association.Connect();
    const auto failure = FailureAfterCancel(
        association, [&] { test::Find(association); }, [&] { return archive.Seen("request").size() == 1; });
    EXPECT_EQ(failure.GetErrorCode(), DMDicomErrorCode::USER_CANCELLED);
    EXPECT_EQ(archive.WaitForSeen("cancel").front()["message"], archive.Seen("request").front()["message"]);
    EXPECT_EQ(archive.WaitForSeen("end").back()["how"], "aborted");

    EXPECT_EQ(Failure([&] { association.Connect(); }).GetErrorCode(), DMDicomErrorCode::USER_CANCELLED);
    auto next = Make(DicomService::Query);
    next.Connect();
    EXPECT_EQ(test::Find(next), STATUS_Success);
}

TEST_F(DMDicomAssociationTest, CancelEndsTheNegotiation) {
    for (const auto kind : {test::SilentPeer::Connects, test::SilentPeer::Unreachable}) {
        const test::SilentPeer peer(kind);
        DMDicomAssociation association(peer.Address(), DicomService::Echo, "X", DicomConnectionType::Archive, 0);
        const auto failure = FailureAfterCancel(
            association, [&] { association.Connect(); }, [&] { return association.GetState() == State::InUse; });
        EXPECT_EQ(failure.GetErrorCode(), DMDicomErrorCode::USER_CANCELLED) << kind;
    }
}

TEST_F(DMDicomAssociationTest, LostConnectionsAreWorthAnotherTryButNotForEver) {
    auto association = Make();
    association.Connect();
    archive.Order("fault echo abort 0");
    for (int abort = 1; abort <= 6; ++abort) {
        const auto failure = Failure([&] { test::Echo(association); });
        EXPECT_EQ(failure.GetErrorCode(),
                  abort < 5 ? DMDicomErrorCode::ARCHIVE_NOT_FOUND : DMDicomErrorCode::COMMAND_FAILED)
            << abort << ": " << failure.GetDescription();
        if (abort == 6)
            archive.Order("clear");
        association.Reconnect();
    }
    EXPECT_EQ(test::Echo(association), STATUS_Success);
    archive.Order("fault echo drop 0 times 1");
    association.Reconnect();
    EXPECT_EQ(Failure([&] { test::Echo(association); }).GetErrorCode(), DMDicomErrorCode::ARCHIVE_NOT_FOUND);
}

TEST_F(DMDicomAssociationTest, IsReusedForTheSamePurposeOnly) {
    auto association = Make(DicomService::Store);
    association.Connect(UID_CTImageStorage);
    const auto reuse = [&](const std::string& address, const char* sopClass = UID_CTImageStorage, int quality = 0,
                           const std::string& title = "ARCHIVE") {
        return association.TryReuse(address, DicomService::Store, title, DicomConnectionType::Archive, quality,
                                    sopClass);
    };
    EXPECT_FALSE(reuse(archive.Address())); // still in use
    association.SetIdle();
    EXPECT_FALSE(reuse("localhost:" + std::to_string(archive.Port())));
    EXPECT_FALSE(reuse(archive.Address(), UID_KeyObjectSelectionDocumentStorage));
    EXPECT_FALSE(reuse(archive.Address(), UID_CTImageStorage, 1));
    EXPECT_FALSE(reuse(archive.Address(), UID_CTImageStorage, 0, "archive"));
    EXPECT_EQ(association.GetState(), State::Idle);
    EXPECT_TRUE(reuse(archive.Address()));
    EXPECT_EQ(association.GetState(), State::InUse);

    association.SetIdle();
    archive.Stop(); // and with it the association
    EXPECT_FALSE(reuse(archive.Address()));
    EXPECT_TRUE(association.IsExpired());
}

TEST_F(DMDicomAssociationTest, ImagesOfAllClassesShareAnAssociationUnlessTheirTransferSyntaxDiffers) {
    auto association = Make(DicomService::GetImage, 1);
    association.Connect(UID_CTImageStorage);
    const auto reuse = [&](const char* sopClass) {
        association.SetIdle();
        return association.TryReuse(archive.Address(), DicomService::GetImage, "ARCHIVE", DicomConnectionType::Archive,
                                    1, sopClass);
    };
    EXPECT_TRUE(reuse(UID_MRImageStorage));
    EXPECT_FALSE(reuse(UID_BasicTextSRStorage));
}

TEST_F(DMDicomAssociationTest, ExpiresAfterFourAndAHalfMinutesWithoutUse) {
    auto association = Make();
    const auto now = DMDicomConnection::Clock::now();
    EXPECT_TRUE(Make(DicomService::Move).IsExpired(now + 10s)); // which may come in great numbers
    EXPECT_FALSE(association.IsExpired(now + 269s));
    EXPECT_TRUE(association.IsExpired(now + 271s));
    association.Connect();
    EXPECT_FALSE(association.IsExpired(now + 1h)); // somebody holds it
    association.Release();
    EXPECT_TRUE(association.IsExpired(now));
}
