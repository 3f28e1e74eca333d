#include "DicomDataModel/DMDicomTaskSCP.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomConnectionPool.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DMDicomTasking.h"
#include "DicomDataModel/DicomTags.h"
#include "DicomDataModel/Exchange.h"
#include "DicomDataModel/RawDicom.h"
#include "DicomDataModel/TestObserver.h"
#include "Support/PracticeArchive.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using testing::HasSubstr;

// The service on a free port, with peers that are other programs.
class DMDicomTaskSCPTest : public testing::Test {
protected:
    DMDicomTaskSCPTest() {
        InitDicomNetwork(0, "WS");
        DMDicomTasking::Instance();
    }
    ~DMDicomTaskSCPTest() override { DMDicomTasking::DestroyInstance(); }

    static std::filesystem::path WriteImage(const std::string& uid) {
        DMDataset image;
        image.SetValue(tag::SOPClassUID, UID_SecondaryCaptureImageStorage);
        image.SetValue(tag::SOPInstanceUID, uid);
        image.SetValue(tag::PatientID, "PATIENT-" + uid);
        const std::filesystem::path path = test::SandboxFolder() / (uid + ".dcm");
        image.SaveToFile(path);
        return path;
    }

    static std::string Port() { return std::to_string(GetListenPort()); }

    // Answers the exit status of the toolkit's client, which is 0 when every image was taken.
    static int Store(const std::vector<std::filesystem::path>& files, const std::string& calledTitle = "WS") {
        std::vector<std::string> command{"storescu", "-R", "-aec", calledTitle, "127.0.0.1", Port()};
        command.insert(command.end(), files.begin(), files.end());
        return test::ServerProcess(command).WaitForEnd();
    }

    static int Echo(const std::string& calledTitle = "WS") {
        return test::ServerProcess({"echoscu", "-aec", calledTitle, "127.0.0.1", Port()}).WaitForEnd();
    }

    static std::string PatientOf(DMDicomObserver& observer) {
        std::string patient;
        if (const auto image = observer.TakeValue())
            image->FindString(tag::PatientID, patient);
        return patient;
    }

    // As a peer of the service that goes by its rules, at first.
    static std::unique_ptr<DMDicomAssociation> Connect(const char* sopClass = UID_SecondaryCaptureImageStorage) {
        auto association = std::make_unique<DMDicomAssociation>(GetLocalAddress(), DicomService::Store, "WS",
                                                                DicomConnectionType::Archive, 0);
        association->Connect(sopClass);
        return association;
    }

    static void ExpectItServes() { EXPECT_EQ(test::Echo(*Connect(UID_VerificationSOPClass)), STATUS_Success); }

    // Sends a part of a message byte by byte.
    static void SendRaw(DMDicomAssociation& association, DUL_DATAPDV kind, const std::string& bytes) {
        DUL_PDV fragment{bytes.size(), association.GetPresentationContextId(), kind, OFTrue,
                         const_cast<char*>(bytes.data())};
        DUL_PDVLIST fragments{};
        fragments.count = 1;
        fragments.pdv = &fragment;
        DUL_WritePDVs(&association.GetAssociation().DULassociation, &fragments);
    }

    static std::string Command(T_DIMSE_Command command, bool hasDataset) {
        return test::Element(0x00000002, std::string(UID_VerificationSOPClass) + '\0') +
               test::Element(0x00000100, test::Number(command, 2)) + test::Element(0x00000110, test::Number(7, 2)) +
               test::Element(0x00000800, test::Number(hasDataset ? 1 : DIMSE_DATASET_NULL, 2)) +
               test::Element(0x00001000, "1.23");
    }

    // Says something to the port that is no proper beginning of an association, and hangs up when it is told to.
    static void SayOnPort(const std::string& bytes, bool hangUp) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<std::uint16_t>(GetListenPort()));
        inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        const int connection = socket(AF_INET, SOCK_STREAM, 0);
        ASSERT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        ASSERT_EQ(send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL), std::ssize(bytes));
        if (hangUp)
            close(connection);
    }
};

} // namespace

TEST_F(DMDicomTaskSCPTest, AnImageGoesToWhoeverAskedForItFirst) {
    TestObserver first, second, other;
    auto& tasking = DMDicomTasking::Instance();
    const auto expectedFirst = tasking.ExpectImage("1.2.3", first);
    const auto expectedSecond = tasking.ExpectImage("1.2.3", second);
    const auto expectedOther = tasking.ExpectImage("1.2.4", other);
    const auto image = WriteImage("1.2.3");

    EXPECT_EQ(Store({image}), 0);
    EXPECT_EQ(PatientOf(first), "PATIENT-1.2.3");
    EXPECT_EQ(PatientOf(second), "");
    EXPECT_EQ(Store({image, WriteImage("1.2.4")}), 0);
    EXPECT_EQ(PatientOf(second), "PATIENT-1.2.3");
    EXPECT_EQ(PatientOf(other), "PATIENT-1.2.4");
}

TEST_F(DMDicomTaskSCPTest, NobodyIsToldThatAnUnwantedImageWasTaken) {
    const auto image = WriteImage("1.2.3");
    TestObserver observer;
    { const auto expected = DMDicomTasking::Instance().ExpectImage("1.2.3", observer); }
    test::PracticeArchive archive({{image}, {}, {"peer WS 127.0.0.1:" + Port()}});
    EXPECT_THAT(archive.Order("send 1.2.3 WS"), HasSubstr("0124")); // refused: not authorised
    EXPECT_EQ(observer.TakeValue(), nullptr);

    const auto expected = DMDicomTasking::Instance().ExpectImage("1.2.3", observer);
    EXPECT_THAT(archive.Order("send 1.2.3 WS"), HasSubstr("0000"));
    EXPECT_EQ(PatientOf(observer), "PATIENT-1.2.3");
}

TEST_F(DMDicomTaskSCPTest, AnswersEchoesToItsOwnTitleOnly) {
    EXPECT_EQ(Echo(), 0);
    EXPECT_NE(Echo("SOMEBODY"), 0);
    InitDicomNetwork(GetListenPort(), "ATITLEOFNINETEENLET"); // on the network a title has 16 letters
    EXPECT_EQ(Echo("ATITLEOFNINETEEN"), 0);
}

TEST_F(DMDicomTaskSCPTest, FiftyAssociationsAreServedAtOnce) {
    std::vector<std::unique_ptr<DMDicomAssociation>> associations;
    for (int i = 0; i < 50; ++i)
        associations.push_back(Connect(UID_VerificationSOPClass));
    for (int round = 0; round < 2; ++round)
        for (const auto& association : associations) // all of the others stay open and say nothing
            EXPECT_EQ(test::Echo(*association), STATUS_Success);
}

TEST_F(DMDicomTaskSCPTest, SurvivesWhateverComesToItsPort) {
    const std::string header("\x01\0\0\0\0\x48", 6); // of a request for an association with 72 bytes
    const std::string request = header + std::string("\0\x01\0\0", 4) + std::string(32, 'X') + std::string(32, '\0');
    for (const std::string& bytes :
         {std::string("GET / HTTP/1.1\r\n\r\n"), std::string(), std::string("\x01"), header, request, request + "\x10",
          std::string("\x01\0\xFF\xFF\xFF\xFF", 6), std::string("\x04\0\0\0\0\x04????", 10),
          std::string("\x07\0\0\0\0\x04\0\0\0\0", 10), std::string(100'000, '\xFF')}) {
        SayOnPort(bytes, true);
        ExpectItServes();
    }
    for (int i = 0; i < 20; ++i)
        SayOnPort("", false);
    ExpectItServes();
}

TEST_F(DMDicomTaskSCPTest, NestingWithoutEndIsRefused) {
    const std::string nested = test::NestedSequences(20'000); // 640 KB
    const auto association = Connect();
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true));
    SendRaw(*association, DUL_DATASETPDV, test::Element(tag::SOPInstanceUID, "1.23") + nested);
    EXPECT_EQ(test::ReceiveResponse(*association, DIMSE_C_STORE_RSP, 7), STATUS_STORE_Error_CannotUnderstand);

    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true) + nested);
    DicomMessage response;
    EXPECT_EQ(ReceiveMessage(*association, WaitForEver, response), DUL_PEERABORTEDASSOCIATION);
    ExpectItServes();
}

TEST_F(DMDicomTaskSCPTest, IgnoresCancelsAndEndsAssociationsWithOtherCommands) {
    const auto association = Connect(UID_VerificationSOPClass);
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_CANCEL_RQ, false));
    EXPECT_EQ(test::Echo(*association), STATUS_Success);
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_FIND_RQ, false));
    DicomMessage response;
    EXPECT_EQ(ReceiveMessage(*association, WaitForEver, response), DUL_PEERABORTEDASSOCIATION);
}

TEST_F(DMDicomTaskSCPTest, LeavesNothingOfEndedAssociations) {
    auto& pool = DMDicomConnectionPool::Instance();
    Connect();
    const auto aborted = Connect();
    aborted->Fail();
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (pool.GetSize() > 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(pool.GetSize(), 0u);
}
