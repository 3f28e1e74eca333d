#include "LumedraGUI/Resources/DMResourceWrap.h"

#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraGUI/Resources/DMToolBarNMenuAuthoriser.h"

DMResourceWrap::DMResourceWrap(ToolBars allToolBars, DMFixedToolBar* mainToolBar, platform::AcceleratorTable table)
    : toolBars(std::move(allToolBars)), mainToolBar(mainToolBar), accelerators(std::move(table)) {
    const auto countButtons = [](const auto& entry) { return entry.second->GetButtons().size(); };
    const auto smallest = std::ranges::min_element(toolBars, {}, countButtons);
    if (smallest != toolBars.end())
        currentToolBar = smallest->second;
}

DMResourceWrap::ToolBars DMResourceWrap::GetToolBars() const {
    ToolBars customizable = toolBars;
    DMToolBarNMenuAuthoriser::RemoveHiddenToolBars(customizable);
    return customizable;
}

int DMResourceWrap::GetCommandImage(unsigned command) const {
    constexpr int separatorWidth = 6;
    if (!mainToolBar)
        return 0;
    if (command == 0)
        return separatorWidth;
    const DMCmdCombiEx* const button = mainToolBar->FindButton(command);
    return button ? button->image : -1;
}

unsigned DMResourceWrap::GetCommandStyle(unsigned command) const {
    if (!mainToolBar)
        return 0;
    if (command == 0)
        return DMCmdCombi::separatorStyle;
    const DMCmdCombiEx* const button = mainToolBar->FindButton(command);
    return button ? button->style : 0;
}

platform::Accelerator DMResourceWrap::FindAccelerator(unsigned command) const {
    const auto found = std::ranges::find(accelerators, command, &platform::Accelerator::command);
    return found == accelerators.end() ? platform::Accelerator{} : *found;
}

void DMResourceWrap::BuildAcceleratorList(std::vector<DMCmdCombiEx>& list) const {
    for (const platform::Accelerator& accelerator : accelerators) {
        if (std::ranges::find(list, accelerator.command, &DMCmdCombiEx::command) != list.end())
            continue;
        DMCmdCombiEx entry;
        entry.command = accelerator.command;
        entry.text = GetCommandName(accelerator.command);
        entry.flags = accelerator.flags;
        entry.key = accelerator.key;
        list.push_back(entry);
    }
}
