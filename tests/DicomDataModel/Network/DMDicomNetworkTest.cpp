#include "DicomDataModel/Network/DMDicomNetwork.h"

#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Storage/DicomListener.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/ServerProcess.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// As another program would do it; -1 when the port is taken.
int Listen(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    const int listening = socket(AF_INET, SOCK_STREAM, 0);
    if (bind(listening, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 && listen(listening, 1) == 0)
        return listening;
    close(listening);
    return -1;
}

} // namespace

TEST(DMDicomNetwork, SaysThatAPortIsForAdministrators) {
    const uid_t user = geteuid();
    ASSERT_TRUE(user != 0 || seteuid(65534) == 0);
    std::string told;
    try {
        const DicomListener listener(104);
    } catch (const DMException& exception) {
        told = exception.GetDescription();
    }
    EXPECT_EQ(seteuid(user), 0);
    if (told.empty())
        GTEST_SKIP() << "everybody may use it on this machine";
    EXPECT_THAT(told, HasSubstr("Only administrators"));
}

TEST(DMDicomNetwork, SaysThatAPortIsTakenAndTriesAgain) {
    const int port = test::FreePort();
    const int other = Listen(port);
    try {
        InitDicomNetwork(port, "WS");
        FAIL();
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMDicomErrorCode::PORT_IN_USE);
        EXPECT_EQ(exception.GetDescription(), "The (" + std::to_string(port) +
                                                  ") TCP/IP Port number is in used by other application.\n"
                                                  "Please change the configuration (DICOM Connectivity).");
    }
    EXPECT_EQ(WaitForCaller(1ms).socket, -1);
    EXPECT_THROW(CheckImagesCanCome(), DMException);
    close(other);
    EXPECT_EQ(WaitForCaller(1ms).socket, -1);
    EXPECT_EQ(Listen(port), -1);
    EXPECT_EQ(GetLocalAddress(), "127.0.0.1:" + std::to_string(port));
}

TEST(DMDicomNetwork, SaysThatAnotherUserOfTheMachineHasThePort) {
    const int port = test::FreePort();
    constexpr uid_t nobody = 65534;
    if (seteuid(nobody) != 0)
        GTEST_SKIP() << "only root can be another user";
    const int other = Listen(port);
    ASSERT_EQ(seteuid(0), 0);
    try {
        InitDicomNetwork(port, "WS");
        FAIL();
    } catch (const DMException& exception) {
        EXPECT_TRUE(exception.GetDescription().starts_with("Another user of this machine, nobody, has Lumedra open"))
            << exception.GetDescription();
    }
    close(other);
}

TEST(DMDicomNetwork, TheConfiguredPortIsEnough) {
    const int defaultPort = Listen(3000);
    const int port = test::FreePort();
    DMDicomConnectionPool::Instance().ReinitNetwork(port, "WS");
    EXPECT_EQ(GetListenPort(), port);
    close(defaultPort);
}

TEST(DMDicomNetwork, KeepsNineteenLettersOfATitleWithoutTheBlanksAroundIt) {
    InitDicomNetwork(0, " ATITLEOFTWENTYLETTER");
    EXPECT_EQ(GetLocalAeTitle(), "ATITLEOFTWENTYLETTE");
    InitDicomNetwork(0, " READING ROOM  ");
    EXPECT_EQ(GetLocalAeTitle(), "READING ROOM");
}
