#pragma once

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Dialogs/ChildForm.h"

class CommandList;

// Which key starts which command. Keys that the user does not change stay as they are.
class ShortcutKeysPage : public platform::ChildForm {
public:
    ShortcutKeysPage(QWidget& place, platform::AcceleratorTable accelerators);

    bool IsChanged() const { return isChanged; }
    const platform::AcceleratorTable& GetAccelerators() const { return accelerators; }

private:
    void FillCommands();
    void ShowCommand();
    void CaptureKey();
    void Assign();
    std::string GetKeyTexts(unsigned command) const;
    unsigned FindOwner(const platform::Accelerator& key) const; // the command that has the key; 0: none

    platform::AcceleratorTable accelerators;
    platform::Accelerator newKey; // until it is assigned
    bool isChanged = false;
    CommandList* commands;
};
