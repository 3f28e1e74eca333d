#include "DicomDataModel/DMDicomAssociation.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DicomMessage.h"
#include "DicomDataModel/UidRoot.h"
#include "LumedraInfrastructure/DMException.h"
#include "Support/PracticeArchive.h"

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

constexpr auto AtOnce = 500ms; // generous: machines of tests are busy

class DMDicomAssociationTest : public testing::Test {
protected:
    DMDicomAssociationTest() { InitDicomNetwork(0, "WS"); }

    DMDicomAssociation Make(DicomService service = DicomService::Echo, int imageQuality = 0) const {
        return {archive.Address(), service, archive.AeTitle(), DicomConnectionType::Archive, imageQuality};
    }

    // One C-ECHO, as a command would do it.
    static void Echo(DMDicomAssociation& association) {
        T_DIMSE_Message request{};
        request.CommandField = DIMSE_C_ECHO_RQ;
        request.msg.CEchoRQ.MessageID = association.NextMessageId();
        request.msg.CEchoRQ.DataSetType = DIMSE_DATASET_NULL;
        OFStandard::strlcpy(request.msg.CEchoRQ.AffectedSOPClassUID, UID_VerificationSOPClass, DIC_UI_LEN);
        association.CheckCondition(DIMSE_sendMessageUsingMemoryData(&association.GetAssociation(),
                                                                    association.GetPresentationContextId(), &request,
                                                                    nullptr, nullptr, nullptr, nullptr));
        DicomMessage response;
        association.CheckCondition(ReceiveMessage(association, WaitForEver, response));
        EXPECT_EQ(response.command, DIMSE_C_ECHO_RSP);
        EXPECT_EQ(response.messageId, request.msg.CEchoRQ.MessageID);
        EXPECT_EQ(response.status, STATUS_Success);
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
