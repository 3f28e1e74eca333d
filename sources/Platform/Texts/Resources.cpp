#include "Platform/Texts/Resources.h"

#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/ShownCommands.h"
#include "Platform/Commands/WorkListCommandIds.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <string_view>

namespace platform {

namespace {

constexpr unsigned separator = 0;
constexpr unsigned popup = 0;

struct MenuLine {
    unsigned menu;
    int depth;
    unsigned command;
    std::string_view text = {};
};

constexpr MenuLine menuLines[] = {
#include "../../../resources/menus.inc"
};

struct ToolBarLine {
    unsigned control;
    unsigned bitmap;
    unsigned caption;
    std::initializer_list<unsigned> commands;
};

constexpr ToolBarLine toolBarLines[] = {
#include "../../../resources/toolbars.inc"
};

// The user puts it together, so it offers what the image viewer's other tool bars have, and the hanging protocols.
constexpr ToolBarLine userDefined{59444, 6039, 6120, {}};

constexpr Accelerator accelerators[] = {
#include "../../../resources/accelerators.inc"
};

// Takes the lines of one depth, and what lies below them, from the front.
std::vector<MenuItem> TakeItems(std::span<const MenuLine>& lines, int depth) {
    std::vector<MenuItem> items;
    while (!lines.empty() && lines.front().depth == depth) {
        const MenuLine& line = lines.front();
        lines = lines.subspan(1);
        const auto text = line.text.empty() ? LoadMenuText(line.command) : std::string(line.text);
        items.push_back({line.command, text, TakeItems(lines, depth + 1)});
    }
    return items;
}

ToolBarButtons LoadUserDefinedToolBar() {
    ToolBarButtons all{userDefined.control, userDefined.bitmap, userDefined.caption, {}, false};
    for (const ToolBarLine& line : toolBarLines) {
        const bool isOfImageViewer = line.control > userDefined.control && line.control <= 59451;
        for (const unsigned command : isOfImageViewer ? line.commands : std::initializer_list<unsigned>()) {
            if (command != separator && std::ranges::find(all.commands, command) == all.commands.end())
                all.commands.push_back(command);
        }
    }
    for (unsigned command = command::FirstHangingProtocolKey; command <= command::LastHangingProtocolKey; ++command)
        all.commands.push_back(command);
    return all;
}

} // namespace

std::string LoadMenuText(unsigned command) {
    return std::string(FindShownCommand(command).menuText);
}

std::set<unsigned> LoadCommands() {
    std::set<unsigned> commands;
    for (const ShownCommand& shown : GetShownCommands())
        if (!shown.menuText.empty())
            commands.insert(shown.command);
    for (const ToolBarLine& line : toolBarLines)
        commands.insert(line.commands.begin(), line.commands.end());
    for (unsigned command = command::FirstHangingProtocolKey; command <= command::LastHangingProtocolKey; ++command)
        commands.insert(command);
    commands.erase(separator);
    return commands;
}

std::vector<MenuItem> LoadMenu(unsigned menu) {
    const auto lines = std::ranges::equal_range(menuLines, menu, {}, &MenuLine::menu);
    std::span<const MenuLine> rest(lines.begin(), lines.end());
    return TakeItems(rest, 0);
}

ToolBarButtons LoadToolBarButtons(unsigned bitmap) {
    if (bitmap == userDefined.bitmap)
        return LoadUserDefinedToolBar();
    const auto found = std::ranges::find(toolBarLines, bitmap, &ToolBarLine::bitmap);
    return found == std::end(toolBarLines) ? ToolBarButtons()
                                           : ToolBarButtons{found->control, bitmap, found->caption, found->commands};
}

AcceleratorTable LoadAccelerators() {
    return {std::begin(accelerators), std::end(accelerators)};
}

} // namespace platform
