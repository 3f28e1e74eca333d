#include "DicomDataModel/Storage/DMDicomTaskSCP.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Exchange.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/RawDicom.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "DicomDataModel/TestObserver.h"
#include "QorLogMgr/QorLogMgr.h"
#include "Support/Failures.h"
#include "Support/PracticeArchive.h"
#include "Support/Waiting.h"

#include <arpa/inet.h>
#include <fstream>
#include <gmock/gmock.h>
#include <malloc.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using test::Command;
using test::Item;
using test::Request;
using testing::HasSubstr;
using namespace std::chrono_literals;

// The service on a free port, with peers that are other programs.
class DMDicomTaskSCPTest : public testing::Test {
protected:
    DMDicomTaskSCPTest() {
        InitDicomNetwork(0, "WS");
        DMDicomTasking::Instance();
    }
    ~DMDicomTaskSCPTest() override { DMDicomTasking::DestroyInstance(); }

    static std::filesystem::path WriteImage(const std::string& uid, const std::string& study = "") {
        DMDataset image;
        image.SetValue(tag::SOPClassUID, UID_SecondaryCaptureImageStorage);
        image.SetValue(tag::SOPInstanceUID, uid);
        image.SetValue(tag::StudyInstanceUID, study);
        image.SetValue(tag::PatientID, "PATIENT-" + uid + study);
        const std::filesystem::path path = test::SandboxFolder() / (uid + study + ".dcm");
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

    static int Echo(const std::string& calledTitle) {
        return test::ServerProcess({"echoscu", "-aec", calledTitle, "127.0.0.1", Port()}).WaitForEnd();
    }

    static std::string PatientOf(TestObserver& observer) {
        std::string patient;
        if (const auto image = observer.TakeValue())
            image->FindString(tag::PatientID, patient);
        return patient;
    }

    static void ExpectAnImageComesSoon(const char* circumstances) {
        TestObserver observer;
        const auto expected = DMDicomTasking::Instance().ExpectImage("1.2.3", observer);
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(Store({WriteImage("1.2.3")}), 0) << circumstances;
        EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << circumstances;
        EXPECT_EQ(PatientOf(observer), "PATIENT-1.2.3") << circumstances;
    }

    // As a peer of the service that goes by its rules, at first.
    static std::unique_ptr<DMDicomAssociation> Connect(const char* sopClass = UID_SecondaryCaptureImageStorage) {
        auto association = std::make_unique<DMDicomAssociation>(GetLocalAddress(), DicomService::Store, "WS",
                                                                DicomConnectionType::Archive, 0);
        association->Connect(sopClass);
        return association;
    }

    static void ExpectItServes() { EXPECT_EQ(test::Echo(*Connect(UID_VerificationSOPClass)), STATUS_Success); }

    static void Say(int socket, const std::string& bytes) {
        EXPECT_EQ(send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL), std::ssize(bytes));
    }

    static std::ptrdiff_t CountOpenFiles() {
        return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/fd"));
    }

    // Sends a part of a message byte by byte.
    static void SendRaw(DMDicomAssociation& association, DUL_DATAPDV kind, const std::string& bytes,
                        bool isLast = true) {
        DUL_PDV fragment{bytes.size(), association.GetPresentationContextId(), kind, isLast,
                         const_cast<char*>(bytes.data())};
        DUL_PDVLIST fragments{};
        fragments.count = 1;
        fragments.pdv = &fragment;
        DUL_WritePDVs(&association.GetAssociation().DULassociation, &fragments);
    }

    // Until the other side takes no more.
    static void SendWithoutEnd(DMDicomAssociation& association, const std::string& command) {
        const std::string many = test::Repeat(
            test::Packet(association.GetPresentationContextId(), test::Fragment::LastOfCommand, command), 1000);
        for (pollfd state{association.GetSocket(), POLLOUT, 0}; poll(&state, 1, 50) > 0;)
            if (send(association.GetSocket(), many.data(), many.size(), MSG_NOSIGNAL | MSG_DONTWAIT) < 0)
                return;
    }

    // Says something to the port that is no proper beginning of an association. Answers the socket.
    static int SayOnPort(const std::string& bytes) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<std::uint16_t>(GetListenPort()));
        inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        const int connection = socket(AF_INET, SOCK_STREAM, 0);
        EXPECT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        Say(connection, bytes);
        return connection;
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

TEST_F(DMDicomTaskSCPTest, OfAnImageInSeveralStudiesOrOfSeveralPatientsTheRightOneIsTakenOrElseAnother) {
    TestObserver first, second;
    auto& tasking = DMDicomTasking::Instance();
    const auto expectedFirst = tasking.ExpectImage("1.2.3", first, ".1");
    const auto expectedSecond = tasking.ExpectImage("1.2.3", second, ".2");
    const auto send = [](const std::string& study) { return Store({WriteImage("1.2.3", study)}); };
    EXPECT_EQ(send(".8"), 0);
    EXPECT_EQ(send(".9"), 0);
    EXPECT_EQ(PatientOf(first), "PATIENT-1.2.3.8") << "as when an archive corrects its database alone";
    EXPECT_EQ(PatientOf(second), "PATIENT-1.2.3.9");
    EXPECT_EQ(send(".2"), 0);
    EXPECT_EQ(send(".1"), 0);
    EXPECT_NE(send(".8"), 0) << "nobody waits for it any more";
    EXPECT_EQ(PatientOf(first), "PATIENT-1.2.3.1");
    EXPECT_EQ(PatientOf(second), "PATIENT-1.2.3.2");

    TestObserver third; // whose image the archive has for others, too
    const auto expectedThird = tasking.ExpectImage("1.2.3", third, "", "PATIENT-1.2.3.2");
    for (const std::string study : {".1", ".2"})
        EXPECT_EQ(send(study), 0);
    EXPECT_EQ(PatientOf(third), "PATIENT-1.2.3.2");
    EXPECT_NE(send(".1"), 0);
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

TEST_F(DMDicomTaskSCPTest, TakesWhateverArchivesKeep) {
    constexpr const char* privateClassOfScanner = "1.3.12.2.1107.5.9.1";
    for (const char* sopClass : {privateClassOfScanner, UID_SegmentationStorage, UID_EnhancedPETImageStorage,
                                 UID_BreastTomosynthesisImageStorage, UID_EncapsulatedPDFStorage,
                                 UID_XRayRadiationDoseSRStorage, UID_RETIRED_StandaloneCurveStorage})
        EXPECT_NO_THROW(Connect(sopClass)) << sopClass;
    EXPECT_EQ(test::ErrorOf([] { Connect(UID_FINDStudyRootQueryRetrieveInformationModel); }),
              DMDicomErrorCode::INVALID_PRESENTATION_CONTEXT);
}

TEST_F(DMDicomTaskSCPTest, AnUnwantedImageTakesNoMemory) {
    const auto greatestMemory = [] {
        std::ifstream status("/proc/self/status");
        std::size_t kilobytes = 0;
        for (std::string word; kilobytes == 0 && status >> word;)
            if (word == "VmHWM:")
                status >> kilobytes;
        return kilobytes * 1024;
    };
    const auto before = greatestMemory();
    constexpr std::size_t parts = 10'000;
    const std::string part(10'000, '\0');
    const auto association = Connect();
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true));
    SendRaw(*association, DUL_DATASETPDV, test::Header(tag::PixelData, parts * part.size()), false);
    for (std::size_t i = 1; i <= parts; ++i)
        SendRaw(*association, DUL_DATASETPDV, part, i == parts);
    EXPECT_EQ(test::ReceiveResponse(*association, DIMSE_C_STORE_RSP, 7), STATUS_STORE_Refused_NotAuthorized);
    EXPECT_LT(greatestMemory(), before + parts * part.size() / 2);
}

TEST_F(DMDicomTaskSCPTest, AnswersToWhateverTitleItIsCalledBy) {
    for (const char* title : {"WS", "ws", "ANY-SCP"})
        EXPECT_EQ(Echo(title), 0) << title;
}

TEST_F(DMDicomTaskSCPTest, TakesRequestsOfAnyLength) {
    // 120 KB
    EXPECT_EQ(test::ServerProcess({"echoscu", "-pts", "38", "-ppc", "128", "127.0.0.1", Port()}).WaitForEnd(), 0);
}

TEST_F(DMDicomTaskSCPTest, FiftyAssociationsAreServedAtOnce) {
    std::vector<std::unique_ptr<DMDicomAssociation>> associations;
    for (int i = 0; i < 50; ++i)
        associations.push_back(Connect(UID_VerificationSOPClass));
    for (int round = 0; round < 2; ++round)
        for (const auto& association : associations) // all of the others stay open and say nothing
            EXPECT_EQ(test::Echo(*association), STATUS_Success);
}

TEST_F(DMDicomTaskSCPTest, AnExpectedImageWaitsForNoOtherCaller) {
    const std::string half("\x04\0\0\0\x01\0\0\0", 8), release("\x05\0\0\0\0\x04\0\0\0\0", 10);
    const std::string command = Command(DIMSE_C_STORE_RQ, true);
    const std::pair<const char*, std::function<void(DMDicomAssociation&)>> kinds[] = {
        {"stops in the middle of a packet", [&](auto& caller) { Say(caller.GetSocket(), half); }},
        {"announces more than anybody says",
         [](auto& caller) { Say(caller.GetSocket(), std::string("\x04\0\xFF\xFF\xFF\xFF\0", 7)); }},
        {"stops in the middle of a command",
         [&](auto& caller) { SendRaw(caller, DUL_COMMANDPDV, command.substr(0, 50), false); }},
        {"stops in the middle of an image that nobody wants",
         [&](auto& caller) {
             SendRaw(caller, DUL_COMMANDPDV, command);
             SendRaw(caller, DUL_DATASETPDV, std::string(1000, '\0'), false);
         }},
        {"takes no answers", [&](auto& caller) { SendWithoutEnd(caller, Command(DIMSE_C_ECHO_RQ, false)); }},
        {"stays after its good-bye", [&](auto& caller) { Say(caller.GetSocket(), release); }},
    };
    for (const auto& [name, misbehave] : kinds) {
        std::vector<std::unique_ptr<DMDicomAssociation>> callers;
        std::vector<std::jthread> misbehaving;
        for (int i = 0; i < 6; ++i) { // more than there are threads
            callers.push_back(Connect());
            misbehaving.emplace_back(misbehave, std::ref(*callers.back()));
        }
        misbehaving.clear(); // when all have done it
        ExpectAnImageComesSoon(name);
    }
}

TEST_F(DMDicomTaskSCPTest, WhoSendsUnwantedImagesWithoutAPauseTakesTurnsWithTheOthers) {
    std::vector<std::jthread> senders;
    for (int i = 0; i < 6; ++i) // more than there are threads
        senders.emplace_back([](const std::stop_token& stop) {
            const auto association = Connect();
            SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true));
            const std::string packets = test::Repeat(test::Packet(association->GetPresentationContextId(),
                                                                  test::Fragment::Dataset, std::string(30'000, '\0')),
                                                     20);
            while (!stop.stop_requested())
                Say(association->GetSocket(), packets);
        });
    std::this_thread::sleep_for(100ms); // until all of them are at it
    ExpectAnImageComesSoon("");
}

TEST_F(DMDicomTaskSCPTest, ManyCallersLeaveDescriptorsForTheRestOfTheProgram) {
    const auto before = CountOpenFiles();
    std::vector<std::unique_ptr<DMDicomAssociation>> idle;
    for (int i = 0; i < 300; ++i)
        idle.push_back(Connect(UID_VerificationSOPClass));
    std::vector<int> silent;
    for (int i = 0; i < 300; ++i)
        silent.push_back(SayOnPort(""));
    ExpectItServes();
    EXPECT_LT(CountOpenFiles(), before + 600 + 450); // our own ends, and theirs
    std::ranges::for_each(silent, close);
}

TEST_F(DMDicomTaskSCPTest, AnExpectedImageMayComeSlowlyAndAfterAnUnwantedOne) {
    TestObserver observer;
    const auto expected = DMDicomTasking::Instance().ExpectImage("1.23", observer);
    const auto association = Connect();
    const std::string image = test::Element(tag::SOPInstanceUID, "1.23") + test::Element(tag::PatientID, "SLOW");
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true, "1.24"));
    SendRaw(*association, DUL_DATASETPDV, image);
    EXPECT_EQ(test::ReceiveResponse(*association, DIMSE_C_STORE_RSP, 7), STATUS_STORE_Refused_NotAuthorized);

    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true));
    std::vector<std::unique_ptr<DMDicomAssociation>> others;
    for (const char& letter : image) {
        for (int i = 0; i < 10; ++i)
            others.push_back(Connect(UID_VerificationSOPClass)); // which do not drive it out
        SendRaw(*association, DUL_DATASETPDV, {letter}, &letter == &image.back());
    }
    EXPECT_EQ(test::ReceiveResponse(*association, DIMSE_C_STORE_RSP, 7), STATUS_Success);
    EXPECT_EQ(PatientOf(observer), "SLOW");
}

TEST_F(DMDicomTaskSCPTest, SurvivesWhateverComesToItsPort) {
    std::vector<int> connections;
    for (const std::string& bytes :
         {std::string(), std::string("GET / HTTP/1.1\r\n\r\n"), std::string("\x01"), Request("").substr(0, 50),
          Request(""), Request(Item(0x20, "\x01")), Request(Item(0x50, Item(0x58, "\x01"), 2000)),
          std::string("\x01\0\xFF\xFF\xFF\xFF", 6), std::string("\x04\0\0\0\0\x04????", 10),
          std::string("\x07\0\0\0\0\x04\0\0\0\0", 10), std::string(100'000, '\xFF')}) {
        connections.push_back(SayOnPort(bytes));
        ExpectItServes(); // while the other one is still there
    }
    std::ranges::for_each(connections, close);
    ExpectItServes();
}

TEST_F(DMDicomTaskSCPTest, RefusedCallersCostNoMemory) {
    std::string transferSyntaxes;
    for (int i = 0; i < 40; ++i)
        transferSyntaxes += Item(0x40, UID_LittleEndianImplicitTransferSyntax);
    const auto context = [&](int excess) {
        const std::string content = std::string("\x01\0\0\0", 4) + Item(0x30, UID_CTImageStorage) + transferSyntaxes;
        return Item(0x20, content + Item(0x40, "1.2", 3 + excess));
    };
    const auto refuse = [](const std::string& request) {
        const int connection = SayOnPort(request);
        char answer[100];
        while (recv(connection, answer, sizeof answer, 0) > 0) {
        }
        close(connection);
    };
    constexpr std::size_t callers = 200, smallestBlock = 32;
    const auto refuseMany = [&] {
        for (std::size_t i = 0; i < callers; ++i) {
            refuse(Request(context(1)));                       // malformed
            refuse(Request(Item(0x10, "1.2.3") + context(0))); // another protocol
        }
        log_terminate_application(); // what waits to be written takes memory, too
        return mallinfo2().uordblks;
    };
    // The rest of the program takes more at one time and less at another. What is lost only adds up.
    int runsWithGrowth = 0;
    for (auto last = refuseMany(), now = refuseMany(); now >= last + callers * smallestBlock;
         last = std::exchange(now, refuseMany()))
        ASSERT_LT(++runsWithGrowth, 10);
}

TEST_F(DMDicomTaskSCPTest, NestingWithoutEndIsRefused) {
    const std::string nested = test::NestedSequences(20'000); // 640 KB
    TestObserver observer;
    const auto expected = DMDicomTasking::Instance().ExpectImage("1.23", observer);
    const auto association = Connect();
    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true));
    SendRaw(*association, DUL_DATASETPDV, test::Element(tag::SOPInstanceUID, "1.23") + nested);
    EXPECT_EQ(test::ReceiveResponse(*association, DIMSE_C_STORE_RSP, 7), STATUS_STORE_Error_CannotUnderstand);

    SendRaw(*association, DUL_COMMANDPDV, Command(DIMSE_C_STORE_RQ, true) + nested);
    DicomMessage response;
    EXPECT_EQ(ReceiveMessage(*association, WaitForEver, response), DUL_PEERABORTEDASSOCIATION);
    ExpectItServes();
}

TEST_F(DMDicomTaskSCPTest, ASecondRequestEndsTheAssociation) {
    const std::string request = Request(Item(0x10, UID_StandardApplicationContext) +
                                        Item(0x20, std::string("\x01\0\0\0", 4) + Item(0x30, UID_VerificationSOPClass) +
                                                       Item(0x40, UID_LittleEndianImplicitTransferSyntax)) +
                                        Item(0x50, Item(0x51, std::string("\0\0\x40\0", 4)) + Item(0x52, "1.2")));
    const int connection = SayOnPort(request);
    std::string answer(1000, '\0');
    EXPECT_GT(recv(connection, answer.data(), answer.size(), 0), 0);
    EXPECT_EQ(answer.front(), '\x02'); // accepted
    send(connection, request.data(), request.size(), MSG_NOSIGNAL);
    EXPECT_GT(recv(connection, answer.data(), answer.size(), 0), 0);
    EXPECT_EQ(answer.front(), '\x07'); // aborted
    EXPECT_LE(recv(connection, answer.data(), answer.size(), 0), 0);
    close(connection);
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
    ExpectItServes();
    const auto filesBefore = CountOpenFiles();
    for (int i = 0; i < 20; ++i) {
        Connect(); // and release
        Connect()->Fail();
        const int connection = SayOnPort(Request(Item(0x10, UID_StandardApplicationContext)));
        const linger atOnce{1, 0}; // takes back what was said
        setsockopt(connection, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
        close(connection);
    }
    const auto isClean = [&] {
        return DMDicomConnectionPool::Instance().GetSize() == 0 && CountOpenFiles() <= filesBefore;
    };
    EXPECT_TRUE(test::ProcessEventsUntil(isClean));
}
