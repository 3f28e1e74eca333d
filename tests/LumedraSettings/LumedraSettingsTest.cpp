#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/System/Process.h"
#include "Platform/System/SingleInstance.h"
#include "Support/OrdinaryUser.h"
#include "Support/Sandbox.h"

#include <QCoreApplication>

#include <fstream>
#include <gmock/gmock.h>
#include <regex>

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// What the program prints, with its exit code in front.
std::string Call(const std::vector<std::string>& arguments) {
    const std::string program = QCoreApplication::applicationDirPath().toStdString() + "/lumedra-settings";
    std::string output;
    const auto code = platform::RunProcess(program, arguments, {.output = &output});
    return std::to_string(code.value_or(-1)) + ": " + output;
}

std::string ReadMachineText(const char* key, const char* name) {
    std::string text = "none";
    DMEasyPersist::ReadString(key, name, text, false);
    return text;
}

} // namespace

TEST(LumedraSettings, ChangesWhatTheWorkstationReads) {
    const std::string folder = test::SandboxFolder().string();
    EXPECT_EQ(Call({"set", "ortho/template directory", folder}), "0: ");
    EXPECT_EQ(ReadText(Setting::TemplateFolder), folder);
    EXPECT_EQ(Call({"get", "Ortho/Template Directory"}), "0: " + folder + "\n");
    EXPECT_EQ(Call({"reset", "Ortho/Template Directory"}), "0: ");
    EXPECT_EQ(ReadText(Setting::TemplateFolder), "");

    EXPECT_EQ(Call({"set", "LogLevel/LogLevel", "3"}), "0: ");
    EXPECT_EQ(ReadNumber(Setting::LogLevel), 3u);

    EXPECT_EQ(Call({"set", "RelevantStudy/Criteria1/DicomAttribute2/Tag", "0x00180015"}), "0: ");
    DWORD tag = 0;
    EXPECT_TRUE(DMEasyPersist::ReadDWORD("RelevantStudy\\Criteria1\\DicomAttribute2", "Tag", tag, false));
    EXPECT_EQ(tag, 0x00180015u);
    EXPECT_EQ(Call({"reset", "RelevantStudy/Criteria1/DicomAttribute2/Tag"}), "0: ");
    EXPECT_FALSE(DMRegistry("RelevantStudy", "", false).KeyExists());
}

TEST(LumedraSettings, ListsThemWithTheirValuesButNoPasswords) {
    Call({"set", "Drives/D", "/media/disc"});
    Call({"set", "Terarecon Server/Password", "fledgling"});
    EXPECT_THAT(Call({"list"}), AllOf(HasSubstr("Drives/D = /media/disc"), HasSubstr("Review/ShowReview = N"),
                                      HasSubstr("there are none. For all users."), Not(HasSubstr("fledgling")),
                                      Not(HasSubstr("plover\n    The password"))));
}

TEST(LumedraSettings, RefusesWhatIsWrong) {
    const std::vector<std::string> cases[] = {{"set", "Ortho/Colour", "red"},
                                              {"set", "LogLevel/LogLevel", "much"},
                                              {"get"},
                                              {"set", "LogLevel/LogLevel", "7"},
                                              {"set", "Review/ShowReview", "yes"},
                                              {"set", "RelevantStudy/Criteria1/DicomAttribute1/Tag", "60"},
                                              {"set", "Ortho/Template Key", "short"},
                                              {"set", "Ortho/Template Directory", "/srv/tempaltes"},
                                              {"set", "Ortho/Template Directory", "."},
                                              {"export", "everybody", "file"},
                                              {"import", "machine", "/gone"},
                                              {"change", "LogLevel/LogLevel"}};
    for (const auto& arguments : cases)
        EXPECT_THAT(Call(arguments), Not(StartsWith("0: "))) << arguments.front();
    const test::OrdinaryUser user;
    EXPECT_THAT(Call({"set", "Ortho/Template Directory", "/srv"}), HasSubstr("1: Only administrators"));
    EXPECT_EQ(ReadText(Setting::TemplateFolder), "");
}

TEST(LumedraSettings, CarriesAllButAWorkstationsOwnToAnother) {
    const std::string file = (test::SandboxFolder() / "settings.json").string();
    const auto write = [](const char* archive, const char* title) {
        DMEasyPersist::WriteString("ArchiveLocations\\0", "Location Name", archive, false);
        DMEasyPersist::WriteString("MasterArchiveLocation", "Location Name", "", false); // there is no special one
        DMEasyPersist::WriteString("DicomConnectivity", "Application Entity Title", title, false);
    };
    write("Central", "FIRST");
    DMEasyPersist::WriteString("ArchiveLocations.damaged-1\\0", "Port Number", "none", false);
    ASSERT_EQ(Call({"export", "machine", file}), "0: ");
    write("Local", "SECOND");
    DMEasyPersist::WriteString("ArchiveLocations\\1", "Location Name", "Another", false);
    DMEasyPersist::WriteString("Review", "ShowReview", "Y", false);

    const std::string damaged = (test::SandboxFolder() / "damaged.json").string();
    const std::pair<const char*, const char*> faults[] = {
        {"{}", "no file that"},
        {R"({"name": "of something else", "ArchiveLocations": {}})", "no file that"},
        {R"({"settings of": "machine", "ArchiveLocations": 5})", "a value that no setting"},
        {R"({"settings of": "machine", "ArchiveLocations": {}, "Printing": {"Name": null}})",
         "a value that no setting"},
        {R"({"settings of": "machine", "ArchiveLocations\\0": {"Port Number": 70000}})", "up to 65535"},
        {R"({"settings of": "machine", "ArchiveLocations\\0": {"Port Number": "104"}})", "up to 65535"},
        {R"({"settings of": "machine", "ArchiveLocations\\0": {"Application Entity Title": "LONGER THAN SIXTEEN"}})",
         "up to 16"},
        {R"({"settings of": "machine", "ArchiveLocations\\0": {"Archive Type": 3}})", "1 is an archive"},
        {R"({"settings of": "machine", "ArchiveLocations\\0": {"Location Name": 5}})", "needs a name"},
        {R"({"settings of": "machine", "Review": {"ShowReview": "yes"}})", "Review/ShowReview cannot"},
    };
    for (const auto& [text, fault] : faults) {
        std::ofstream(damaged) << text;
        EXPECT_THAT(Call({"import", "machine", damaged}), AllOf(StartsWith("1: "), HasSubstr(fault))) << text;
    }
    EXPECT_EQ(ReadMachineText("ArchiveLocations\\0", "Location Name"), "Local") << "Nothing has changed.";

    EXPECT_THAT(Call({"import", "user", file}), HasSubstr("1: This file has the settings of a machine."));
    const std::string told = Call({"import", "machine", file});
    EXPECT_EQ(ReadMachineText("ArchiveLocations\\0", "Location Name"), "Central");
    EXPECT_EQ(ReadMachineText("ArchiveLocations\\1", "Location Name"), "none");
    EXPECT_EQ(ReadMachineText("DicomConnectivity", "Application Entity Title"), "SECOND");
    EXPECT_EQ(ReadMachineText("Review", "ShowReview"), "Y") << "The file says nothing about it.";

    std::smatch former;
    ASSERT_TRUE(std::regex_search(told, former, std::regex(R"(^0: The former settings are in (.*\.json)\.)"))) << told;
    DMEasyPersist::WriteString("Accelerators", "Diagnosed", "Ctrl+Return", false); // as others may have brought it
    EXPECT_THAT(Call({"import", "machine", former[1]}), StartsWith("0: "));
    EXPECT_EQ(ReadMachineText("ArchiveLocations\\0", "Location Name"), "Local");
    EXPECT_EQ(ReadMachineText("Accelerators", "Diagnosed"), "none") << "All is as it was.";
    EXPECT_EQ(ReadMachineText("DicomConnectivity", "Application Entity Title"), "SECOND");
}

TEST(LumedraSettings, ExportsToNoFileThatExists) {
    const std::string file = (test::SandboxFolder() / "notes").string();
    std::ofstream(file) << "mine";
    EXPECT_EQ(Call({"export", "machine", file}), "1: " + file + " exists already.\n");
    EXPECT_EQ(std::filesystem::file_size(file), 4u);
}

TEST(LumedraSettings, ImportsNothingThatTheRunningWorkstationWouldOverwrite) {
    const std::string file = (test::SandboxFolder() / "own.json").string();
    ASSERT_EQ(Call({"export", "user", file}), "0: ");
    {
        const platform::SingleInstance workstation;
        EXPECT_THAT(Call({"import", "user", file}), HasSubstr("1: Lumedra is running"));
    }
    EXPECT_EQ(Call({"import", "user", file}), "0: ");
}
