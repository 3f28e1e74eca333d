#include "Platform/System/NativePath.h"

#include "Platform/Settings/RegistryStore.h"
#include "Support/Sandbox.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

using platform::DrivePath;
using platform::NativePath;

class NativePaths : public testing::Test {
protected:
    void SetUp() override {
        std::filesystem::create_directories(disc / "Dicom" / "Übersicht");
        std::ofstream(disc / "Dicom" / "im001") << "image";
        auto& store = platform::RegistryStore::Of(platform::RegistryRoot::LocalMachine);
        const auto* key = R"(Software\Velto Hamel Lumedra\Velto Hamel Lumedra\Drives)";
        ASSERT_EQ(store.CreateKey(key), 0);
        ASSERT_EQ(store.Write(key, "D", {platform::RegistryType::String, disc.string() + '/'}), 0);
    }

    const std::filesystem::path data = test::SandboxFolder() / "home/.local/share/lumedra";
    const std::filesystem::path disc = test::SandboxFolder() / "disc";
};

TEST_F(NativePaths, FollowDrivesBackslashesAndNamesInAnyCase) {
    const std::pair<const char*, std::filesystem::path> cases[] = {
        {R"(C:\SPOOL\)", data / "SPOOL/"},
        {"c:/temp/a.dcm", data / "temp/a.dcm"},
        {"D:", disc},
        {R"(D:\)", disc},
        {R"(d:\DICOM\IM001)", disc / "Dicom/im001"},
        {R"(D:\\DICOM\\ÜBERSICHT\NEW)", disc / "Dicom/Übersicht/NEW"}, // a doubled backslash counts as one
        {R"(E:\x)", "/media/E/x"},
        {R"(Z:\usr\LIB)", "/usr/lib"},
        {"/usr/lib", "/usr/lib"},
        {R"(/usr\bin\)", "/usr/bin/"},
        {R"(DICOM\IM1)", "DICOM/IM1"},
        {"", ""},
    };
    for (const auto& [stored, native] : cases)
        EXPECT_EQ(NativePath(stored).lexically_normal(), native.lexically_normal()) << stored;
    EXPECT_TRUE(std::filesystem::is_directory(data)); // so that a program can make C:\SPOOL
}

TEST_F(NativePaths, ComeBackInTheFormThatSettingsKeep) {
    const auto beside = test::SandboxFolder() / "disc2";
    auto besideByDrive = "Z:" + beside.string();
    std::ranges::replace(besideByDrive, '/', '\\');
    const std::pair<std::filesystem::path, std::string> cases[] = {
        {data / "SPOOL", R"(C:\SPOOL)"},
        {disc, R"(D:\)"},
        {disc / "Dicom/im001", R"(D:\Dicom\im001)"},
        {beside, besideByDrive},
        {"/usr/lib", R"(Z:\usr\lib)"},
        {"/", R"(Z:\)"},
        {"DICOM/IM1", R"(DICOM\IM1)"},
    };
    for (const auto& [native, stored] : cases) {
        EXPECT_EQ(DrivePath(native), stored);
        EXPECT_EQ(NativePath(stored).lexically_normal(), native);
    }
}

} // namespace
