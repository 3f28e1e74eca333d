#include "Platform/Commands/CommandTarget.h"

#include <algorithm>
#include <utility>

namespace platform {

namespace {

CommandTarget* applicationTarget = nullptr;

} // namespace

bool CommandTarget::OnCmdMsg(unsigned id, int code, const std::any& extra) {
    auto* const state = code == UpdateCommandState ? std::any_cast<CommandState*>(extra) : nullptr;
    for (const CommandMap* map = &GetCommandMap(); map; map = map->base) {
        for (const CommandEntry& entry : map->entries) {
            if (!entry.ids.Contains(id))
                continue;
            if (state) {
                // The update handler may stand further on in the chain than the handler.
                state->hasHandler |= entry.handler != nullptr;
                if (entry.update) {
                    entry.update(*this, *state);
                    return true;
                }
            } else if (entry.handler && entry.handler(*this, {id, code, extra})) {
                return true;
            }
        }
    }
    return std::ranges::any_of(commandGroups, [&](const auto& group) { return group->OnCmdMsg(id, code, extra); });
}

const CommandMap& CommandTarget::GetCommandMap() const {
    static const CommandMap none;
    return none;
}

CommandState GetCommandState(CommandTarget& target, unsigned id) {
    CommandState state{.id = id};
    if (!target.OnCmdMsg(id, UpdateCommandState, &state))
        state.enabled = state.hasHandler;
    return state;
}

CommandTarget* GetApplicationTarget() {
    return applicationTarget;
}

CommandTarget* SetApplicationTarget(CommandTarget* target) {
    return std::exchange(applicationTarget, target);
}

bool RunApplicationCommand(unsigned id, int code, const std::any& extra) {
    return applicationTarget && applicationTarget->OnCmdMsg(id, code, extra);
}

} // namespace platform
