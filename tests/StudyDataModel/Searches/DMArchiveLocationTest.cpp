#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/Sandbox.h"

#include <gtest/gtest.h>

namespace {

using IPAddress = DMArchiveLocation::IPAddress;

DMArchiveLocation Archive(const std::string& host, ArchiveLocationType type = ArchiveLocationType::Archive) {
    return {"MAIN", host, "PACS", 104, type, "C:\\SPOOL\\", true, 1};
}

// Brings the working directory back.
struct WorkingDirectory {
    explicit WorkingDirectory(const std::filesystem::path& path) {
        std::filesystem::create_directories(path);
        std::filesystem::current_path(path);
    }
    ~WorkingDirectory() { std::filesystem::current_path(before); }
    const std::filesystem::path before = std::filesystem::current_path();
};

} // namespace

TEST(DMArchiveLocation, HostsBecomeAddresses) {
    struct Case {
        const char* host;
        IPAddress address;
        const char* written;
    };
    const Case cases[] = {
        {"192.168.001.010", {192, 168, 1, 10}, "192.168.1.10"},
        {"10.1.2.3.4", {10, 1, 2, 3}, "10.1.2.3"},
        {"300.1.1.1", {44, 1, 1, 1}, "44.1.1.1"},
        {"10.1", {10, 1, 0, 0}, "10.1.0.0"},
        {"", {}, "0.0.0.0"},
    };
    for (const auto& [host, address, written] : cases) {
        auto location = Archive(host);
        EXPECT_EQ(location.GetHostAddress(), written);
        location.SetIPAddress({1, 2, 3, 4});
        location.SetHostAddress("0.0.0.0");
        location.SetHostAddress(host);
        EXPECT_EQ(location.GetHostAddress(), host); // kept for the user
        EXPECT_EQ(location.GetIPAddress(), address);
    }
}

TEST(DMArchiveLocation, ConnectionStringFollowsHostAndPort) {
    auto location = Archive("127.0.0.1");
    EXPECT_EQ(location.GetConnectionString(), "127.0.0.1:104");
    location.SetPort(11112);
    location.SetIPAddress({10, 0, 0, 5});
    EXPECT_EQ(location.GetConnectionString(), "10.0.0.5:11112");

    location.SetDicomDirDirectory("D:");
    location.SetLocationType(ArchiveLocationType::DicomDir);
    EXPECT_EQ(location.GetConnectionString(), "10.0.0.5:11112");
    const auto copy = location;
    EXPECT_EQ(copy.GetConnectionString(), "D:\\");
    EXPECT_EQ(copy.GetName(), "MAIN");
    EXPECT_EQ(copy.GetAETitle(), "PACS");
    EXPECT_EQ(copy.GetSpoolDirectory(), "C:\\SPOOL\\");
    EXPECT_EQ(copy.GetIPAddress(), (IPAddress{10, 0, 0, 5}));
    EXPECT_EQ(copy.GetImageQuality(), 1);
    EXPECT_TRUE(copy.IsMaster());
}

TEST(DMArchiveLocation, MediumMayBeTheWorkingDirectory) {
    const auto folder = test::SandboxFolder() / "disc";
    DMArchiveLocation location("", "", true);
    EXPECT_EQ(location.GetName(), "UnNamedArchiveLocation");
    {
        const WorkingDirectory disc(folder);
        location = DMArchiveLocation("Disc", "D:", true);
        EXPECT_EQ(location.GetConnectionString(), folder.string() + "\\");

        std::filesystem::remove(folder);
        EXPECT_THROW(location.GetDicomDirDirectory(), DMException);
    }
    location.SetDicomDirDirectory("");
    EXPECT_TRUE(location.GetUseWorkingDirectory());
    location.SetDicomDirDirectory("E:");
    EXPECT_FALSE(location.GetUseWorkingDirectory());
    EXPECT_EQ(location.GetDicomDirDirectory(), "E:");
}

TEST(DMArchiveLocation, HasNamesForWhatIsNotNamed) {
    const DMArchiveLocation location("", "10.0.0.5", "", 11112, ArchiveLocationType::Archive, "", true, 0);
    EXPECT_EQ(location.GetName(), "UnNamedArchiveLocation");
    EXPECT_EQ(location.GetAETitle(), "ARCHIVE");
    EXPECT_EQ(DMArchiveLocation::GetImageQualityName(0), "Diagnostic Image Quality - Intranet Usage");
    EXPECT_EQ(DMArchiveLocation::GetImageQualityName(2), "Review Image Quality");
    EXPECT_EQ(DMArchiveLocation::GetImageQualityName(3), "");
}

TEST(DMArchiveLocation, WorklistServerIsConfiguredWhenItIsAnotherMachine) {
    constexpr auto server = ArchiveLocationType::WorklistServer;
    EXPECT_TRUE(Archive("10.0.0.5", server).IsWorklistServerConfigured());
    EXPECT_FALSE(Archive("127.0.0.1", server).IsWorklistServerConfigured());
    EXPECT_FALSE(Archive("10.0.0.5").IsWorklistServerConfigured());
}
