#include "Platform/Texts/Resources.h"

#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Windows/FrameWindow.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr unsigned mainBitmap = 5102; // View Images, View Worklist
constexpr unsigned workflowBitmap = 7005;

std::unique_ptr<DMFixedToolBar> MakeToolBar(platform::FrameWindow& window, unsigned bitmap) {
    return std::make_unique<DMFixedToolBar>(window.GetActions(), platform::LoadToolBarButtons(bitmap), nullptr);
}

} // namespace

TEST(CommandNames, AreShort) {
    const std::pair<const char*, const char*> cases[] = {{"Show Settings", "Settings"},
                                                         {"Toggle Tooltips", "Tooltips"},
                                                         {" Toggle Title Bar", "Title Bar"},
                                                         {"Edit Hanging Protocols", "HP"},
                                                         {"Zoom 1:1 Display", "Zoom 1:1"},
                                                         {"Fit to Window", "Fit"},
                                                         {"Previous View", "Prev View"},
                                                         {"View Worklist", "Worklist"},
                                                         {"Edit PACS Profiles", "Edit PACS"},
                                                         {"PACS-Profiles", "PACS"},
                                                         {"Exit", "Exit"},
                                                         {"", ""}};
    for (const auto& [text, name] : cases)
        EXPECT_EQ(ShortenCommandName(text), name) << text;
    EXPECT_EQ(GetCommandName(command::TypePatientId), "Patient ID");
    EXPECT_EQ(GetCommandPrompt(command::TypePatientId), "Pops up the Patient ID Query Toolbar");
    EXPECT_EQ(GetCommandName(0), "Separator");
    EXPECT_EQ(GetCommandName(1), "Unknown");
}

TEST(DMFixedToolBar, RestoresWhatTheUserHasChosen) {
    using Restored = DMFixedToolBar::Restored;
    const std::string standard = "2 (36002,0,0,0)(37102,1,0,0)";
    const struct {
        const char* stored;
        Restored restored;
        std::string buttons;
    } cases[] = {
        {"2 (37102,1,0,0)(36002,0,0,1)", Restored::Yes, "2 (37102,1,0,0)(36002,0,0,1)"},
        {"1 (37102,9,0,1)", Restored::Yes, "2 (37102,1,0,1)(36002,0,0,0)"}, // of two pictures; the other one stays
        {"3 (40000,0,0,0)(37102,1,0,0)(37102,0,0,1)", Restored::Yes, "2 (37102,1,0,0)(36002,0,0,0)"}, // foreign, twice
        {"3 (1,1,1,1)", Restored::NotComplete, standard},
        {"1 (37102,-1,0,1)", Restored::NotComplete, standard},
        {"1 (37102,1,0", Restored::NotComplete, standard},
        {"(37102,1,0,1)", Restored::NoCount, standard},
        {"", Restored::NoCount, standard},
    };
    for (const auto& [stored, restored, buttons] : cases) {
        platform::FrameWindow window;
        const auto bar = MakeToolBar(window, mainBitmap);
        EXPECT_EQ(bar->RestoreButtons(stored), restored) << stored;
        EXPECT_EQ(bar->FormatButtons(), buttons) << stored;
    }
}

TEST(DMFixedToolBar, KeepsItsSeparators) {
    platform::FrameWindow window;
    auto buttons = MakeToolBar(window, workflowBitmap)->GetButtons();
    for (const bool isHidden : {false, true}) {
        buttons.front().hidden = isHidden;
        const auto bar = MakeToolBar(window, workflowBitmap);
        bar->ApplyButtons(buttons);
        const std::string text = bar->FormatButtons();
        EXPECT_EQ(std::ranges::count(bar->GetButtons(), 0u, &DMCmdCombiEx::command), 3) << text;
        const auto restored = MakeToolBar(window, workflowBitmap);
        EXPECT_EQ(restored->RestoreButtons(text), DMFixedToolBar::Restored::Yes);
        EXPECT_EQ(restored->FormatButtons(), text);
    }
}
