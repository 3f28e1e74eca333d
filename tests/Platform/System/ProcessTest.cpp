#include "Platform/System/Process.h"

#include "Support/Sandbox.h"

#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

namespace {

using platform::OpenDocument;
using platform::OpenResult;

class Process : public testing::Test {
protected:
    void SetUp() override { std::filesystem::create_directories(folder); }

    std::string MakeProgram(const std::string& name, const std::string& script) const {
        const auto path = folder / name;
        std::ofstream(path) << "#!/bin/sh\n" << script << '\n';
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        return path;
    }

    // What a program that nobody waits for has written.
    std::string WaitForText(const std::filesystem::path& file) const {
        std::string text;
        for (int wait = 0; text.empty() && wait < 1000; ++wait) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            std::ifstream stream(file);
            text.assign(std::istreambuf_iterator<char>(stream), {});
        }
        return text;
    }

    const std::filesystem::path folder =
        test::SandboxFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
};

TEST_F(Process, HandsOverArgumentsAsTheyAre) {
    const auto output = folder / "output";
    const auto program = MakeProgram("viewer", "printf '%s|' \"$@\" > '" + output.string() + ".new'\nmv '" +
                                                   output.string() + ".new' '" + output.string() + "'\nexit 3");
    const std::vector<std::string> arguments = {"O'Neil \"X\"; rm -rf *", "", "$HOME `id`", "Müller"};
    const std::string expected = "O'Neil \"X\"; rm -rf *||$HOME `id`|Müller|";

    EXPECT_EQ(platform::RunProcess(program, arguments), 3);
    EXPECT_EQ(WaitForText(output), expected);
    std::filesystem::remove(output);
    EXPECT_TRUE(platform::StartProcess(program, arguments));
    EXPECT_EQ(WaitForText(output), expected);
}

TEST_F(Process, TellsWhenAProgramCannotBeStarted) {
    const auto missing = (folder / "missing").string();
    EXPECT_FALSE(platform::StartProcess(missing, {}));
    EXPECT_EQ(platform::RunProcess(missing, {}), std::nullopt);
    EXPECT_EQ(platform::RunProcess(MakeProgram("killed", "kill -9 $$"), {}), std::nullopt);
}

TEST_F(Process, OpensDocumentsWithTheDesktopsApplication) {
    MakeProgram("xdg-mime", "[ \"$3\" = application/pdf ] && echo reader.desktop");
    MakeProgram("xdg-open", "printf %s \"$1\" > '" + (folder / "opened").string() + "'");
    const std::string path = std::getenv("PATH");
    setenv("PATH", (folder.string() + ':' + path).c_str(), 1);

    const auto help = folder / "Lumedra Help.pdf";
    EXPECT_EQ(OpenDocument(help), OpenResult::NotFound);
    std::ofstream(help) << "%PDF-1.4";
    EXPECT_EQ(OpenDocument(help), OpenResult::Opened);
    EXPECT_EQ(WaitForText(folder / "opened"), help.string());
    std::ofstream(folder / "page.html") << "<html>";
    EXPECT_EQ(OpenDocument(folder / "page.html"), OpenResult::NoApplication);
    setenv("PATH", path.c_str(), 1);
}

} // namespace
