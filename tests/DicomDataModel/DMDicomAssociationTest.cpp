#include "DicomDataModel/DMDicomAssociation.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DicomMessage.h"
#include "DicomDataModel/UidRoot.h"
#include "LumedraInfrastructure/DMException.h"
#include "Support/PracticeArchive.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>

#include <arpa/inet.h>
#include <future>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using State = DMDicomConnection::State;

constexpr auto atOnce = 1s; // as far as can be told on a busy machine

class DMDicomAssociationTest : public testing::Test {
protected:
    DMDicomAssociationTest() { InitDicomNetwork(0, "WS"); }

    DMDicomAssociation Make(DicomService service = DicomService::Echo, int imageQuality = 0) const {
        return {archive.Address(), service, archive.AeTitle(), DicomConnectionType::Archive, imageQuality};
    }

    static void Send(DMDicomAssociation& association, T_DIMSE_Message& request, DcmDataset* dataset = nullptr) {
        association.CheckCondition(DIMSE_sendMessageUsingMemoryData(&association.GetAssociation(),
                                                                    association.GetPresentationContextId(), &request,
                                                                    nullptr, dataset, nullptr, nullptr));
    }

    // One C-FIND that finds nothing.
    static void Find(DMDicomAssociation& association) {
        T_DIMSE_Message request{};
        request.CommandField = DIMSE_C_FIND_RQ;
        request.msg.CFindRQ.MessageID = association.NextMessageId();
        request.msg.CFindRQ.DataSetType = DIMSE_DATASET_PRESENT;
        OFStandard::strlcpy(request.msg.CFindRQ.AffectedSOPClassUID, association.GetAbstractSyntax().c_str(),
                            DIC_UI_LEN);
        DcmDataset identifiers;
        identifiers.putAndInsertString(DCM_QueryRetrieveLevel, "STUDY");
        Send(association, request, &identifiers);
        DicomMessage response;
        association.CheckCondition(ReceiveMessage(association, WaitForEver, response));
        EXPECT_EQ(response.command, DIMSE_C_FIND_RSP);
        EXPECT_EQ(response.status, STATUS_Success);
    }

    // One C-ECHO, as a command would do it.
    static void Echo(DMDicomAssociation& association) {
        T_DIMSE_Message request{};
        request.CommandField = DIMSE_C_ECHO_RQ;
        request.msg.CEchoRQ.MessageID = association.NextMessageId();
        request.msg.CEchoRQ.DataSetType = DIMSE_DATASET_NULL;
        OFStandard::strlcpy(request.msg.CEchoRQ.AffectedSOPClassUID, UID_VerificationSOPClass, DIC_UI_LEN);
        Send(association, request);
        DicomMessage response;
        association.CheckCondition(ReceiveMessage(association, WaitForEver, response));
        EXPECT_EQ(response.command, DIMSE_C_ECHO_RSP);
        EXPECT_EQ(response.messageId, request.msg.CEchoRQ.MessageID);
        EXPECT_EQ(response.status, STATUS_Success);
    }

    // Runs the operation on a thread of its own, cancels the association and answers how the operation ended.
    template <class Operation>
    static DMException FailureAfterCancel(DMDicomAssociation& association, Operation operation) {
        auto failure = std::async(std::launch::async, [&] { return Failure(operation); });
        EXPECT_EQ(failure.wait_for(100ms), std::future_status::timeout); // it waits for the peer
        const auto start = std::chrono::steady_clock::now();
        association.Cancel();
        EXPECT_LT(std::chrono::steady_clock::now() - start, 10ms);
        EXPECT_EQ(failure.wait_for(atOnce), std::future_status::ready);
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
            const auto contexts = archive.WaitForSeen("context", connection + 1);
            ASSERT_EQ(contexts.size(), static_cast<std::size_t>(connection + 1));
            EXPECT_EQ(contexts.back()["abstract"], abstractSyntax);
            EXPECT_EQ(contexts.back()["proposed"], transferSyntax);
            association.Reconnect(); // for the same class
        }
    }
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
    for (const char* order : {"fault association refuse times 1", "fault echo refuse times 1"}) {
        archive.Order(order);
        const auto refused = Failure([&] { association.Connect(); });
        EXPECT_EQ(refused.GetErrorCode(), DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT) << order;
        EXPECT_EQ(refused.GetDescription(), peer + " does not accept this operation.");
        EXPECT_TRUE(association.IsExpired());
    }
    association.Connect();
    Echo(association);

    archive.Stop();
    const auto absent = Failure([&] { association.Reconnect(); });
    EXPECT_EQ(absent.GetErrorCode(), DMDicomErrorCode::ARCHIVE_NOT_FOUND);
    EXPECT_EQ(absent.GetDescription(), "Unable to find " + peer);

    DMDicomAssociation medium("D:\\", DicomService::DicomDir, "", DicomConnectionType::DicomDir, 0);
    EXPECT_EQ(Failure([&] { medium.Connect(); }).GetErrorCode(), DMDicomErrorCode::ILLEGAL_CALL);
}

TEST_F(DMDicomAssociationTest, CancelEndsTheWaitForAnAnswer) {
    archive.Order("fault find silence times 1");
    auto association = Make(DicomService::Query);
    association.Connect();
    const auto failure = FailureAfterCancel(association, [&] { Find(association); });
    EXPECT_EQ(failure.GetErrorCode(), DMDicomErrorCode::USER_CANCELLED);
    EXPECT_EQ(archive.WaitForSeen("end").back()["how"], "aborted");

    EXPECT_EQ(Failure([&] { association.Connect(); }).GetErrorCode(), DMDicomErrorCode::USER_CANCELLED);
    auto next = Make(DicomService::Query);
    next.Connect();
    Find(next);
}

// A peer that does not take part in the protocol: it only has a socket.
class SilentPeerTest : public DMDicomAssociationTest {
protected:
    explicit SilentPeerTest(int backlog = 5) : listening(socket(AF_INET, SOCK_STREAM, 0)) {
        EXPECT_EQ(listen(listening, backlog), 0); // on any free port
        socklen_t length = sizeof address;
        getsockname(listening, reinterpret_cast<sockaddr*>(&address), &length);
        inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
    }
    ~SilentPeerTest() override { close(listening); }

    void ExpectCancelEndsConnect() {
        DMDicomAssociation association("127.0.0.1:" + std::to_string(ntohs(address.sin_port)), DicomService::Echo, "X",
                                       DicomConnectionType::Archive, 0);
        const auto failure = FailureAfterCancel(association, [&] { association.Connect(); });
        EXPECT_EQ(failure.GetErrorCode(), DMDicomErrorCode::USER_CANCELLED);
    }

    const int listening;
    sockaddr_in address{};
};

TEST_F(SilentPeerTest, CancelEndsTheNegotiation) {
    ExpectCancelEndsConnect();
}

// Its queue is full, and so it does not even answer the first packet: as if its machine were switched off.
class UnreachablePeerTest : public SilentPeerTest {
protected:
    UnreachablePeerTest() : SilentPeerTest(0) {
        for (int& caller : callers) {
            caller = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
            connect(caller, reinterpret_cast<sockaddr*>(&address), sizeof address);
        }
    }
    ~UnreachablePeerTest() override { std::ranges::for_each(callers, close); }

    std::array<int, 3> callers;
};

TEST_F(UnreachablePeerTest, CancelEndsTheSearchForIt) {
    ExpectCancelEndsConnect();
}

TEST_F(DMDicomAssociationTest, LostConnectionsAreWorthAnotherTryButNotForEver) {
    auto association = Make();
    association.Connect();
    archive.Order("fault echo abort 0");
    for (int abort = 1; abort <= 6; ++abort) {
        const auto failure = Failure([&] { Echo(association); });
        EXPECT_EQ(failure.GetErrorCode(),
                  abort < 5 ? DMDicomErrorCode::ARCHIVE_NOT_FOUND : DMDicomErrorCode::COMMAND_FAILED)
            << abort << ": " << failure.GetDescription();
        if (abort == 6)
            archive.Order("clear");
        association.Reconnect();
    }
    Echo(association);
    archive.Order("fault echo drop 0 times 1");
    association.Reconnect();
    EXPECT_EQ(Failure([&] { Echo(association); }).GetErrorCode(), DMDicomErrorCode::ARCHIVE_NOT_FOUND);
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
    EXPECT_EQ(association.GetState(), State::Closed);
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
    EXPECT_FALSE(association.IsExpired(now + 269s));
    EXPECT_TRUE(association.IsExpired(now + 271s));
    association.Connect();
    EXPECT_FALSE(association.IsExpired(now + 1h)); // somebody holds it
    association.Release();
    EXPECT_TRUE(association.IsExpired(now));
}
