#pragma once

#include "LumedraGUI/Resources/DMCmdCombi.h"
#include "Platform/KeyCodes.h"

#include <map>
#include <vector>

class DMFixedToolBar;

// What the customising dialog is to know of the window that it customises.
class DMResourceWrap {
public:
    using ToolBars = std::map<unsigned, DMFixedToolBar*>; // by the number of their pictures

    // The buttons of the main tool bar stand for all commands. The bar with the fewest buttons is the current one.
    DMResourceWrap(ToolBars toolBars, DMFixedToolBar* mainToolBar, platform::AcceleratorTable accelerators);

    ToolBars GetToolBars() const; // those that may be customised
    DMFixedToolBar* GetCurrentToolBar() const { return currentToolBar; }
    void SetCurrentToolBar(DMFixedToolBar* toolBar) { currentToolBar = toolBar; }

    // Of the command's button on the main tool bar.
    int GetCommandImage(unsigned command) const; // -1: no button; for a separator its width
    unsigned GetCommandStyle(unsigned command) const;

    platform::Accelerator FindAccelerator(unsigned command) const; // the first one; without key when there is none
    // Appends the first accelerator of each command that the list does not have yet.
    void BuildAcceleratorList(std::vector<DMCmdCombiEx>& list) const;

private:
    ToolBars toolBars;
    DMFixedToolBar* mainToolBar;
    DMFixedToolBar* currentToolBar = nullptr;
    platform::AcceleratorTable accelerators;
};
