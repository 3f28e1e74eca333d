#include "Platform/Commands/ShownCommands.h"

#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"

#include <algorithm>
#include <functional>

namespace platform {

namespace {

constexpr ShownCommand commands[] = {
#include "../../../resources/commands.inc"
};

static_assert(std::ranges::adjacent_find(commands, std::ranges::greater_equal(), &ShownCommand::command) ==
                  std::end(commands),
              "commands.inc is sorted by number and holds each command once");

} // namespace

std::span<const ShownCommand> GetShownCommands() {
    return commands;
}

ShownCommand FindShownCommand(unsigned command) {
    const auto found = std::ranges::lower_bound(commands, command, {}, &ShownCommand::command);
    return found != std::end(commands) && found->command == command ? *found : ShownCommand();
}

} // namespace platform
