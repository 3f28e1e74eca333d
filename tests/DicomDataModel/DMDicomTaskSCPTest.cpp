#include "DicomDataModel/DMDicomTaskSCP.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomConnectionPool.h"
#include "DicomDataModel/DMDicomNetwork.h"
#include "DicomDataModel/DMDicomTasking.h"
#include "DicomDataModel/DicomTags.h"
#include "DicomDataModel/RawDicom.h"
#include "DicomDataModel/TestObserver.h"
#include "LumedraInfrastructure/DMException.h"
#include "Support/PracticeArchive.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <arpa/inet.h>
#include <fstream>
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

    // A connection on which anything can be said.
    static int ConnectRaw() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<std::uint16_t>(GetListenPort()));
        inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        const int connection = socket(AF_INET, SOCK_STREAM, 0);
        EXPECT_EQ(connect(connection, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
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
