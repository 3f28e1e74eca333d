#include "Disctor/Disctor.h"

#include "Disctor/DiscSession.h"
#include "Disctor/DiscWriter.h"
#include "Disctor/WrittenDisc.h"
#include "Platform/System/NativePath.h"
#include "Support/FullDisk.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedFileDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <dcmtk/dcmdata/dctk.h>

#include <fstream>
#include <future>
#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::StartsWith;

class DisctorTest : public testing::Test {
protected:
    DisctorTest() {
        fs::remove_all(folder);
        fs::create_directories(folder);
    }
    ~DisctorTest() override {
        UseRecorder("");
        for (const std::int32_t number : DiscSession::FindAll())
            DiscSession(number).Remove();
    }

    static std::int32_t Begin() {
        std::int32_t session = -1;
        EXPECT_EQ(RetrieveSessionSettings(&session, 0), 1);
        return session;
    }

    std::string MakeImage(const std::string& name, int patient = 1) const {
        const std::string id = "P" + std::to_string(patient);
        const auto image = samples::CrThorax({.patient = {.id = id, .name = "Doe^" + id}, .matrix = 16}).at(0)();
        samples::Save(*image, folder / name);
        return folder / name;
    }

    const fs::path folder = test::SandboxFolder() / "discs";
    const fs::path image = folder / "disc.iso";
};

TEST_F(DisctorTest, WritesWhatWasCollected) {
    UseRecorder("stdio:" + image.string());
    const std::int32_t session = Begin();
    std::ofstream(folder / "viewer") << "a program";
    EXPECT_EQ(AddFileToCD(session, (folder / "viewer").c_str(), 1), 1);
    EXPECT_EQ(AddFileToCD(session, (folder / "viewer").c_str(), 1), 1);
    EXPECT_EQ(RemoveRootFile(session, "viewer1"), 1);
    EXPECT_EQ(RemoveRootFile(session, "viewer1"), 0);
    EXPECT_EQ(AddFileToCD(session, MakeImage("IM000001").c_str(), 0), 1);
    EXPECT_EQ(AddFileToCD(session, MakeImage("IM000001", 2).c_str(), 0), 1) << "another image of the same name";
    EXPECT_EQ(AddFileToCD(session, (folder / "missing").c_str(), 0), 0);
    EXPECT_EQ(BurnCDNow(session, 1), 1);
    EXPECT_THAT(ReadDisc(image, folder / "read"), ElementsAre(Pair("P1", 1), Pair("P2", 1)));
    EXPECT_TRUE(fs::exists(folder / "read" / "viewer"));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DisctorTest, KeepsWhatCouldNotBeWritten) {
    const std::int32_t session = Begin();
    AddFileToCD(session, MakeImage("IM000001").c_str(), 0);
    test::ScriptedMessageBoxes boxes{platform::IDCANCEL};

    UseRecorder("stdio:/dev/full");
    EXPECT_EQ(BurnCDNow(session, 1), 0);
    EXPECT_EQ(DescribeLastDisc(), "\nThere is not enough room for it.");
    {
        const test::FullDisk fullDisk;
        EXPECT_EQ(AddFileToCD(session, (folder / "IM000001").c_str(), 0), 0);
        EXPECT_EQ(BurnCDNow(session, 1), 0);
        EXPECT_EQ(DescribeLastDisc(), "\nCopy failed, file DICOMDIR not copied");
    }
    UseRecorder("");
    {
        test::ScriptedFileDialogs dialogs({std::nullopt});
        EXPECT_EQ(BurnCDNow(session, 1), 0);
        EXPECT_EQ(DescribeLastDisc(), "\nNo recorder present!");
    }
    std::ofstream(image) << std::string(100000, 'x');
    UseRecorder("stdio:" + image.string());
    EXPECT_EQ(BurnCDNow(session, 1), 0) << "the disc holds something else";
    EXPECT_THAT(boxes.Texts(), ElementsAre("Please insert an empty CD into the recorder."));
    EXPECT_EQ(DescribeLastDisc(), "") << "what was told of the one before";

    EXPECT_THAT(DiscSession::FindAll(), ElementsAre(session));
    UseRecorder("");
    test::ScriptedFileDialogs dialogs({folder.string()});
    EXPECT_EQ(BurnCDNow(session, 1), 1);
    EXPECT_THAT(ReadDisc(folder / "LUMEDRA-P1.iso", folder / "read"), ElementsAre(Pair("P1", 1)));
}

TEST_F(DisctorTest, TwoDiscsThatAreSavedInOneFolderAtTheSameMomentAreTwoFiles) {
    constexpr int discs = 2;
    test::ScriptedFileDialogs dialogs({folder.string(), folder.string()});
    std::vector<std::future<int>> results;
    for (int number = 1; number <= discs; ++number) {
        const std::int32_t session = Begin();
        AddFileToCD(session, MakeImage("IM000001").c_str(), 0);
        results.push_back(std::async(std::launch::async, BurnCDNow, session, 1));
    }
    for (auto& result : results) {
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return result.wait_for(0s) == std::future_status::ready; }));
        EXPECT_EQ(result.get(), 1);
    }
    for (const char* const file : {"LUMEDRA-P1.iso", "LUMEDRA-P1-2.iso"})
        EXPECT_THAT(ReadDisc(folder / file, folder / "read"), ElementsAre(Pair("P1", 1)));
}

TEST_F(DisctorTest, FindsNoDiscsOfOtherWorkstations) {
    const fs::path shared = platform::NativePath("C:\\temp");
    fs::rename(DiscSession(Begin()).GetFolder().parent_path(), shared / "another workstation");
    const std::int32_t own = Begin();
    EXPECT_THAT(DiscSession::FindAll(), ElementsAre(own));
    fs::remove_all(shared / "another workstation");
}

TEST_F(DisctorTest, GoesOnWithAnotherDiscWhenOneIsFull) {
    UseRecorder("stdio:/dev/null");
    const std::int32_t session = Begin();
    const DiscSession disc(session);
    std::ofstream(folder / "viewer") << "a program";
    AddFileToCD(session, (folder / "viewer").c_str(), 1);
    AddFileToCD(session, MakeImage("IM000001").c_str(), 0);
    const auto room = DiscSession::capacity - DiscSession::GetSizeOnDisc(disc.GetSize());
    std::ofstream(disc.GetDicomFolder() / "LARGE") << std::string(200, 'x'); // no image
    fs::resize_file(disc.GetDicomFolder() / "LARGE", room);
    EXPECT_EQ(disc.GetSize(), DiscSession::capacity);
    std::ofstream(folder / "TOOLARGE").close();
    fs::resize_file(folder / "TOOLARGE", DiscSession::capacity - DiscSession::GetSizeOnDisc(0)); // beside the viewer
    EXPECT_EQ(AddFileToCD(session, (folder / "TOOLARGE").c_str(), 0), 0);
    EXPECT_EQ(disc.GetSize(), DiscSession::capacity) << "no disc was written for it";

    EXPECT_EQ(AddFileToCD(session, MakeImage("IM000002", 2).c_str(), 0), 1);
    EXPECT_THAT(DescribeLastDisc(), HasSubstr("Only 1 of 2 images are listed.")) << "LARGE";
    EXPECT_EQ(disc.GetDicomFiles().size(), 1u);
    UseRecorder("stdio:" + image.string());
    EXPECT_EQ(BurnCDNow(session, 1), 1);
    EXPECT_THAT(ReadDisc(image, folder / "read"), ElementsAre(Pair("P2", 1)));
    EXPECT_TRUE(fs::exists(folder / "read" / "viewer"));
}

// Scanners keep data of their own among the images.
TEST_F(DisctorTest, TellsWhoseDiscItIsAndThatAllImagesAreListed) {
    test::ScriptedFileDialogs dialogs({folder.string()});
    const std::int32_t session = Begin();
    for (const bool isPicture : {true, false}) {
        const auto image = samples::CrThorax({.patient = {.id = "../P 1-a", .name = "Doe^John"}, .matrix = 16}).at(0)();
        if (!isPicture) {
            image->putAndInsertString(DCM_SOPClassUID, "1.2.3.4");
            image->findAndDeleteElement(DCM_Rows);
        }
        samples::Save(*image, folder / "IM000001");
        EXPECT_EQ(AddFileToCD(session, (folder / "IM000001").c_str(), 0), 1);
    }
    EXPECT_EQ(BurnCDNow(session, 1), 1);
    EXPECT_EQ(DescribeLastDisc(), "The CD of Doe, John (../P 1-a) has been written to " +
                                      (folder / "LUMEDRA-P1-a.iso").string() + ".\nIts image is listed.");
}

TEST_F(DisctorTest, TellsThatTheDiskHasNoRoomForADisc) {
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    std::int32_t session = 0;
    {
        const test::FullDisk fullDisk;
        EXPECT_EQ(RetrieveSessionSettings(&session, 0), 0);
    }
    EXPECT_THAT(boxes.Texts(), ElementsAre(StartsWith("No room in /")));
    EXPECT_THAT(DiscSession::FindAll(), IsEmpty());
}

TEST_F(DisctorTest, RefusesSessionsThatItCannotRead) {
    test::ScriptedMessageBoxes boxes({platform::IDOK, platform::IDOK, platform::IDOK, platform::IDOK});
    std::int32_t session = Begin();
    const DiscSession disc(session);
    std::ofstream(disc.GetFile()) << disc.GetFolder().filename().string() << "\r\n1\r\n";
    EXPECT_EQ(BurnCDNow(session, 1), 0);
    std::ofstream(disc.GetFile()) << "nonsense";
    EXPECT_EQ(AddFileToCD(session, MakeImage("IM000001").c_str(), 0), 0);
    disc.Remove();
    EXPECT_EQ(RemoveRootFile(session, "viewer"), 0);
    EXPECT_EQ(RetrieveSessionSettings(&session, 1), 0);
    EXPECT_THAT(boxes.Texts(), ElementsAre("The second disc format is not implemented",
                                           "session file " + disc.GetFile().string() + " could not be read",
                                           "session " + disc.GetFolder().filename().string() + " not found",
                                           "The second disc format is not implemented"));
}

} // namespace
