#include "ImageViewer/Frames/ViewerPrograms.h"

#include "ImageViewer/ArchiveOfImages.h"
#include "ImageViewer/ViewingStation.h"
#include "Integration/Volumes/DMGenericSCP.h"
#include "Integration/Volumes/LentFolder.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSelected3DViewerSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMVoxarSetting.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/ServerProcess.h"
#include "Support/Waiting.h"

#include <csignal>
#include <fstream>
#include <gmock/gmock.h>

using namespace testing;

namespace fs = std::filesystem;

namespace {

const std::string badName = "O'Neil \"X\"; touch x^$(touch y) `touch z` %s /autovolume^Ωμέγα";

class ViewerPrograms : public Test {
protected:
    ViewerPrograms() {
        fs::create_directories(folder);
        station.TakeImagesFromDisc();
    }
    ~ViewerPrograms() override {
        for (const std::string& pid : ReadLines("pid"))
            kill(std::stoi(pid), SIGTERM);
        DeleteGenericSCP();
    }

    // A script in place of the program. It writes down its process, and its arguments line by line.
    std::string MakeProgram(const std::string& name, const std::string& script = "") const {
        const fs::path path = folder / name;
        std::ofstream(path) << "#!/bin/sh\ncd '" << folder.string()
                            << "'\necho $$ >>pid\nprintf '%s\\n' \"$@\" >new\nmv new arguments\n"
                            << script << '\n';
        fs::permissions(path, fs::perms::owner_all);
        return path;
    }

    std::vector<std::string> ReadLines(const std::string& name) const {
        std::vector<std::string> lines;
        std::ifstream file(folder / name);
        for (std::string line; std::getline(file, line);)
            lines.push_back(line);
        return lines;
    }

    std::vector<std::string> WaitForLines(const std::string& name, std::size_t count) const {
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return ReadLines(name).size() >= count; }));
        return ReadLines(name);
    }

    static void Select(std::string viewer) { EXPECT_TRUE(DMSelected3DViewerSetting(viewer).Save()); }

    void Start3DViewing() { EXPECT_TRUE(station.window->OnCmdMsg(command::Start3DViewing)); }

    bool IsEnabled() {
        platform::CommandState state{command::Start3DViewing};
        station.window->OnCmdMsg(command::Start3DViewing, platform::UpdateCommandState, &state);
        return state.enabled;
    }

    const fs::path folder = test::SandboxFolder() / UnitTest::GetInstance()->current_test_info()->name();
    ViewingStation station;
};

std::string GetUid(const DMImage& image) {
    return image.GetAttributeValue(tag::SOPInstanceUID).value();
}

DMFrameList FirstFrames(const std::vector<DMImage*>& images) {
    DMFrameList frames;
    for (DMImage* const image : images)
        frames.AddFrameCopy(DMFrame(image, 1));
    return frames;
}

TEST_F(ViewerPrograms, AreOfferedWhenOneIsChosenAndThereAreImages) {
    station.Hang();
    Select("Voxar");
    EXPECT_FALSE(IsEnabled());
    station.Show(CtSlices(1));
    EXPECT_TRUE(IsEnabled());
    Select("No 3D Viewer");
    EXPECT_FALSE(IsEnabled());
}

TEST_F(ViewerPrograms, GetEachValueAsOneArgument) {
    auto& image = *station.Show(
        samples::CtThorax({.patient = {.name = badName, .characterSet = "ISO_IR 192"}, .matrix = 64, .images = 1}))[1];
    DMTerareconConfiguration terarecon{.executable = MakeProgram("client.exe"),
                                       .parameters = "-l me -n \"name: %s\" -s %s 127.0.0.1",
                                       .dicomTags = {tag::PatientName, tag::StudyInstanceUID}};
    terarecon.executable.resize(terarecon.executable.size() - 4); // as others write it
    ASSERT_TRUE(DMTerareconSetting(terarecon).Save());
    Select("Terarecon");
    Start3DViewing();
    const std::string uid = image.GetAttributeValue(tag::StudyInstanceUID, Relatives::Ancestors).value();
    EXPECT_THAT(WaitForLines("arguments", 7),
                ElementsAre("-l", "me", "-n", "name: " + badName, "-s", uid, "127.0.0.1"));

    fs::remove(folder / "arguments");
    image.GetAncestor(level::Patient)->SetAttributeValue(tag::PatientID, "--server=elsewhere");
    terarecon.parameters = "%s";
    terarecon.dicomTags = {tag::PatientID};
    ASSERT_TRUE(DMTerareconSetting(terarecon).Save());
    Start3DViewing();
    EXPECT_THAT(WaitForLines("arguments", 1), ElementsAre(" --server=elsewhere"));

    fs::remove(folder / "arguments");
    const std::string path = std::getenv("PATH");
    setenv("PATH", (folder.string() + ':' + path).c_str(), 1);
    MakeProgram("Review.exe");
    auto& study = *image.GetAncestor(level::Study);
    study.SetAttributeValue(tag::AccessionNumber, "A 1; ls");
    station.document.GetWorkList().SetSelected(false, false, true); // the next patient may be chosen already
    EXPECT_TRUE(station.window->OnCmdMsg(command::Review));
    setenv("PATH", path.c_str(), 1);
    EXPECT_THAT(WaitForLines("arguments", 5),
                ElementsAre("/SCHEDULE", "/accessionNumber:A 1; ls", "/studyuid:" + uid,
                            "/patientName:" + study.GetAttributeValue(tag::PatientName, Relatives::All).value(),
                            StartsWith("/description:")));
}

// Its own files stay when it has ended, ours go.
TEST_F(ViewerPrograms, FilesAreThereAsLongAsTheProgramRuns) {
    const auto images = station.Show(CtSlices(3));
    station.document.GetFrameSelection().SelectFrames(SelectAction::Select, FirstFrames({images[0], images[2]}));
    DMVoxarConfiguration voxar{.executable =
                                   MakeProgram("voxar", "f=${1#/var=}; ls \"$f\" >files; echo >\"$f/own.dcm\"\n"
                                                        "(until [ -e end ]; do sleep 0.1; done) &"),
                               .temporaryDirectory = folder / "new folder"};
    ASSERT_TRUE(DMVoxarSetting(voxar).Save());
    Select("Voxar");
    Start3DViewing();
    const auto arguments = WaitForLines("arguments", 2);
    ASSERT_THAT(arguments, ElementsAre(StartsWith("/var=" + voxar.temporaryDirectory + "/"), "/autovolume"));
    EXPECT_THAT(WaitForLines("files", 2), ElementsAre("1.dcm", "2.dcm"));

    const fs::path handedOver = arguments[0].substr(5);
    LentFolder::DeleteUnused();
    EXPECT_TRUE(exists(handedOver / "1.dcm")) << "what the program has started needs it";
    std::ofstream(folder / "end") << "now";
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !exists(handedOver / "1.dcm"); }));
    EXPECT_TRUE(exists(handedOver / "own.dcm"));
}

// A disc may call its images anything.
TEST_F(ViewerPrograms, NeverCostAFileThatAnImageNames) {
    const fs::path letter = folder / "letter.dcm";
    std::ofstream(letter) << "Dear colleague";
    auto& image = *station.Show(CtSlices(1))[0];
    image.SetAttributeValue(tag::SOPInstanceUID, "1.2\n" + (folder / "letter").string());
    DMVoxarConfiguration voxar{.executable = MakeProgram("voxar", "ls \"${1#/var=}\" >files"),
                               .temporaryDirectory = folder / "handed over"};
    ASSERT_TRUE(DMVoxarSetting(voxar).Save());
    Select("Voxar");
    Start3DViewing();
    EXPECT_THAT(WaitForLines("files", 1), ElementsAre("1.dcm"));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return fs::is_empty(voxar.temporaryDirectory); }));
    EXPECT_TRUE(exists(letter));
}

class Receiver : public ViewerPrograms {
protected:
    void Configure(const std::string& script) {
        DMGenericScpConfiguration configuration{
            .executable = MakeProgram("receiver", script), .port = std::to_string(port), .aeTitle = "VOLUMES"};
        EXPECT_TRUE(DMGenericScpSetting(configuration).Save());
        Select("3D Generic SCP");
    }

    int port = test::FreePort();
};

// storescp names the files by class and UID.
TEST_F(Receiver, GetsTheImagesByTheirNumbersAsSoonAsItAnswers) {
    const auto images = station.Show(CtSlices(4));
    station.document.GetFrameSelection().SelectFrames(SelectAction::Select, FirstFrames({images[1]})); // by a click
    for (const auto& [index, number] : {std::pair(0, "10"), {1, "9"}, {2, "2"}, {3, "9"}})
        images[static_cast<std::size_t>(index)]->SetAttributeValue(tag::InstanceNumber, number);
    Configure("sleep 0.5\nexec storescp --aetitle VOLUMES --exec-on-reception 'echo #f' --exec-sync ${1#-scp} >order");
    Start3DViewing();
    EXPECT_THAT(WaitForLines("order", 4), ElementsAre(EndsWith(GetUid(*images[2])), EndsWith(GetUid(*images[3])),
                                                      EndsWith(GetUid(*images[1])), EndsWith(GetUid(*images[0]))));
    EXPECT_THAT(ReadLines("arguments"), ElementsAre("-scp" + std::to_string(port)));

    // The user goes on to another patient.
    const std::string first = GetUid(*images[2]);
    station.window->ShowEmptyView();
    station.document.GetWorkList().RemoveAllChildren();
    GetGenericSCP().ShowImages({}, station.document.GetOperations().CreateObserver());
    EXPECT_THAT(WaitForLines("order", 5), Contains(EndsWith(first)).Times(2));
}

TEST_F(Receiver, ThatRefusesImagesIsTold) {
    test::PracticeArchive receiver({.aeTitle = "VOLUMES"});
    receiver.Order("fault store status 0xA700 times 1");
    port = receiver.Port();
    station.Show(CtSlices(3));
    Configure(": it runs already");
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    Start3DViewing();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
    EXPECT_THAT(boxes.Texts(), ElementsAre(AllOf(StartsWith("Sample, Sophie ("),
                                                 HasSubstr("\n\nThe 3D viewer has got 2/3 images.\n"))));
}

TEST_F(Receiver, OfHalfAVolumeIsToldWhenTheUserCancels) {
    test::PracticeArchive receiver({.aeTitle = "VOLUMES"});
    receiver.Order("fault store delay 500");
    port = receiver.Port();
    station.Show(CtSlices(3));
    Configure(": it runs already");
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    Start3DViewing();
    const auto transfer = station.document.GetOperations().GetLastObserver();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return transfer->GetStepCount() == 1; }));
    EXPECT_TRUE(station.window->OnCmdMsg(command::CancelLoading));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !boxes.Texts().empty(); }));
    EXPECT_THAT(boxes.Texts(), ElementsAre(EndsWith("\n\nThe 3D viewer has got 1/3 images.")));
}

// A volume that lacks its end looks like a whole one.
TEST_F(Receiver, GetsOneVolumeAfterTheOtherWhateverTheUserReadsMeanwhile) {
    Configure("[ -e order ] || exec storescp --aetitle VOLUMES --exec-on-reception 'echo #f; sleep 0.1' --exec-sync "
              "${1#-scp} >order");
    std::vector<Matcher<std::string>> expected;
    const auto start = [&](const samples::Images& volume) {
        for (const DMImage* const image : station.Show(volume))
            expected.push_back(EndsWith(GetUid(*image)));
        Start3DViewing();
    };
    start(CtSlices(4));
    WaitForLines("order", 1);
    station.window->ShowEmptyView();
    station.document.GetWorkList().RemoveAllChildren();
    for (int patient = 0; patient < 3; ++patient) // whom he only looks at
        GetGenericSCP().ShowImages({}, station.document.GetOperations().CreateObserver());
    expected.push_back(expected.front());
    start(CtSlices(2, 2));
    EXPECT_THAT(WaitForLines("order", expected.size()), ElementsAreArray(expected));
}

} // namespace
