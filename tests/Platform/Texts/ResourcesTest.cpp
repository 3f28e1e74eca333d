#include "Platform/Texts/Resources.h"

#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Texts/StringTable.h"

#include <gmock/gmock.h>
#include <map>
#include <set>

namespace {

using platform::LoadMenu;
using platform::LoadMenuText;
using platform::LoadToolBarButtons;
using platform::MenuItem;

const auto toolBars = {5102, 7005, 6031, 14000, 6042, 6025, 6026, 6033, 6035, 6029, 6039};

void AddCommands(const std::vector<MenuItem>& items, std::set<unsigned>& commands) {
    for (const auto& item : items) {
        if (item.command)
            commands.insert(item.command);
        AddCommands(item.items, commands);
    }
}

std::set<unsigned> CommandsOfMenus() {
    std::set<unsigned> commands;
    for (const unsigned menu : {5103, 6027, 6038, 7002})
        AddCommands(LoadMenu(menu), commands);
    return commands;
}

TEST(Resources, HaveAPlaceInAMenuForEveryCommandWithAMenuText) {
    const auto offered = CommandsOfMenus();
    for (unsigned command = 36000; command < 60000; ++command)
        EXPECT_EQ(offered.contains(command), !LoadMenuText(command).empty()) << command;
}

TEST(Resources, ExplainEveryCommandThatTheUserSees) {
    auto commands = CommandsOfMenus();
    for (const unsigned toolBar : toolBars) {
        const auto buttons = LoadToolBarButtons(toolBar).commands;
        commands.insert(buttons.begin(), buttons.end());
    }
    for (const auto& accelerator : platform::LoadAccelerators())
        commands.insert(accelerator.command);
    commands.erase(0);
    for (const unsigned command : commands)
        EXPECT_THAT(platform::LoadString(command), testing::MatchesRegex(".+\n.+")) << command;
}

// Users know these two by their letters, which others have, too.
const std::set<std::string> sharesItsLetter = {"&Review", "&Modality Worklist Server..."};

void ExpectLettersOfTheirOwn(const std::vector<MenuItem>& items) {
    std::map<int, std::string> owners;
    for (const auto& item : items) {
        const std::size_t mark = item.text.find('&');
        if (mark != std::string::npos && !sharesItsLetter.contains(item.text)) {
            const auto [owner, isFree] = owners.emplace(std::tolower(item.text.at(mark + 1)), item.text);
            EXPECT_TRUE(isFree) << owner->second << " and " << item.text;
        }
        ExpectLettersOfTheirOwn(item.items);
    }
}

TEST(Resources, GiveNoLetterTwiceInAMenu) {
    for (const unsigned menu : {5076, 5103, 6027, 6038, 7002})
        ExpectLettersOfTheirOwn(LoadMenu(menu));
}

TEST(Resources, NestPopups) {
    const auto menu = LoadMenu(6038);
    ASSERT_EQ(menu.size(), 2u);
    EXPECT_EQ(menu[0].text, "&File");
    ASSERT_EQ(menu[0].items.size(), 3u);
    EXPECT_EQ(menu[0].items[0].text, "&Close");
    EXPECT_TRUE(menu[0].items[1].IsSeparator());
    EXPECT_EQ(menu[0].items[2].command, command::PrintReport);
    EXPECT_EQ(menu[1].items.size(), 4u);
    EXPECT_TRUE(LoadMenu(1).empty());

    const auto context = LoadMenu(5103).at(0).items;
    EXPECT_EQ(context.at(0).text, "View &Images..."); // unlike in the other menus
    EXPECT_EQ(LoadMenuText(command::ViewImages), "View &Images");
}

TEST(Resources, KeepTheShapeOfTheMenusThatAreFilledAtRunTime) {
    for (const unsigned number : {5076, 6027, 7002}) {
        const auto menu = LoadMenu(number);
        const auto find = [&](const char* caption) {
            const auto found = std::ranges::find(menu, caption, &MenuItem::text);
            return found == menu.end() ? MenuItem() : *found;
        };
        const auto profiles = find("&PACS Profiles").items;
        ASSERT_GE(profiles.size(), 3u);
        EXPECT_EQ(profiles[0].text, "Select PACS Profile");
        EXPECT_EQ(profiles[1].text, "Custom Query");
        const auto protocols = find("Han&ging Protocol").items;
        ASSERT_GE(protocols.size(), 1u);
        EXPECT_EQ(protocols[0].text, "Select Hanging Protocol");
    }
}

TEST(Resources, OfferEveryButtonOfTheImageViewerInTheToolBarOfTheUser) {
    const auto all = LoadToolBarButtons(6039);
    EXPECT_EQ(platform::LoadString(all.caption), "User Defined");
    EXPECT_EQ(std::set(all.commands.begin(), all.commands.end()).size(), all.commands.size());
    for (const unsigned toolBar : {6031, 14000, 6042, 6025, 6026, 6033, 6035}) {
        for (const unsigned command : LoadToolBarButtons(toolBar).commands)
            EXPECT_EQ(std::ranges::count(all.commands, command), command ? 1 : 0) << command;
    }
    EXPECT_TRUE(LoadToolBarButtons(1).commands.empty());
}

TEST(Resources, GiveNoKeyTwiceAndNoneThatTheBarcodeReaderTypes) {
    std::set<std::pair<int, int>> keys;
    for (const auto& accelerator : platform::LoadAccelerators()) {
        EXPECT_TRUE(keys.emplace(accelerator.flags, accelerator.key).second) << accelerator.command;
        const bool types = accelerator.key == ' ' || std::isalnum(accelerator.key) != 0;
        const bool isCharacter = types && accelerator.key < 'a'; // above lie the codes of other keys
        EXPECT_FALSE(isCharacter && !(accelerator.flags & (platform::FCONTROL | platform::FALT)))
            << accelerator.command;
    }
}

} // namespace
