#include "Lumedra/ProgramTest.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/ShownCommands.h"
#include "Platform/Texts/Resources.h"
#include "Support/Waiting.h"
#include "samples/SampleStudies.h"

#include <QTest>
#include <dcmtk/dcmdata/dctk.h>

#include <gmock/gmock.h>
#include <set>

using namespace testing;

namespace {

void AddCommands(const std::vector<platform::MenuItem>& items, std::set<unsigned>& commands) {
    for (const auto& item : items) {
        commands.insert(item.command);
        AddCommands(item.items, commands);
    }
}

std::set<unsigned> GetCommands(std::initializer_list<unsigned> menus, std::initializer_list<unsigned> toolBars) {
    std::set<unsigned> commands;
    for (const unsigned menu : menus)
        AddCommands(platform::LoadMenu(menu), commands);
    for (const unsigned toolBar : toolBars) {
        const auto buttons = platform::LoadToolBarButtons(toolBar).commands;
        commands.insert(buttons.begin(), buttons.end());
    }
    commands.erase(0); // separators and popups
    return commands;
}

// Whoever knows the state of a command may leave the command itself to the application.
bool IsCarriedOut(unsigned command, platform::CommandTarget& window) {
    return platform::GetCommandState(window, command).hasHandler ||
           platform::GetCommandState(*platform::GetApplicationTarget(), command).hasHandler;
}

std::set<unsigned> GetUnknown(const std::set<unsigned>& commands, platform::CommandTarget& window) {
    std::set<unsigned> unknown;
    for (const unsigned command : commands)
        if (!IsCarriedOut(command, window))
            unknown.insert(command);
    return unknown;
}

// Commands of the image viewer that users cannot find, since commands.inc has no text for them
std::set<unsigned> GetHidden(platform::CommandTarget& images) {
    std::set<unsigned> hidden;
    for (unsigned command = command::ClearSelection; command < command::FirstWindowLevelPreset; ++command)
        if (IsCarriedOut(command, images) && platform::FindShownCommand(command).explanation.empty())
            hidden.insert(command);
    return hidden;
}

using EveryCommandTest = ProgramTest;

} // namespace

TEST_F(EveryCommandTest, OfMenusToolBarsAndKeysIsCarriedOut) {
    const auto folder = test::SandboxFolder() / "study";
    std::filesystem::create_directory(folder);
    samples::Save(*samples::CrThorax({.matrix = 16}).front()(), folder / "image");
    const test::PracticeArchive archive({.objects = {folder}});
    const test::ScriptedDialogs user({Press(platform::IDOK)});
    Run([&](DMLumedraApp& app, DMLumedraFrameWnd& workList) {
        UseArchive(app, archive);
        ClickProfile(workList, 1);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetList(workList).GetRowCount() == 1; }));
        EXPECT_TRUE(
            test::ProcessEventsUntil([&] { return app.GetDocument().GetCurrentWorkList().HasSelectedImages(); }));
        workList.GetActions().Execute(command::ViewImages);
        EXPECT_TRUE(test::ProcessEventsUntil([&] { return app.GetDocument().AreImagesShown(); }));
        DMImageViewerFrameWnd& images = *app.GetViewerManager().GetFirstVisibleImageViewer();

        const auto ofImages = GetCommands({6027}, {6031, 14000, 6042, 6025, 6026, 6033, 6035, 6039});
        EXPECT_THAT(GetUnknown(GetCommands({7002, 5103}, {7005}), workList), IsEmpty());
        EXPECT_THAT(GetUnknown(ofImages, images), IsEmpty());
        const auto editBoxes = {command::ViewerQueryAccessionNumber, command::ViewerQueryPatientId};
        EXPECT_THAT(GetHidden(images), ElementsAreArray(editBoxes));
        std::set<unsigned> ofKeys;
        for (const auto& accelerator : platform::LoadAccelerators())
            ofKeys.insert(accelerator.command);
        EXPECT_THAT(GetUnknown(GetUnknown(ofKeys, workList), images), IsEmpty());

        app.OnCmdMsg(command::ShowReportWindow, 1);
        const auto ofReports = GetCommands({6038}, {6029});
        EXPECT_EQ(std::ranges::count_if(QApplication::topLevelWidgets(),
                                        [&](QWidget* window) {
                                            auto* const reports = dynamic_cast<DMStructuredReportWindow*>(window);
                                            return reports && GetUnknown(ofReports, *reports).empty();
                                        }),
                  1);
        app.OnCmdMsg(command::ExitWithoutQuestion);
    });
}
