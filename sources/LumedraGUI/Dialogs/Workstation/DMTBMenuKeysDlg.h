#pragma once

#include "LumedraGUI/Dialogs/Workstation/ShortcutKeysPage.h"
#include "LumedraGUI/Dialogs/Workstation/ToolBarButtonsPage.h"
#include "Platform/Dialogs/Dialog.h"

// Has the user choose the keys of all commands and the buttons of the tool bars. It changes none itself.
class DMTBMenuKeysDlg : public platform::Dialog {
public:
    DMTBMenuKeysDlg(const ToolBarButtonsPage::ToolBars& toolBars, const platform::AcceleratorTable& accelerators,
                    QWidget* parent);

    // After OK
    const ShortcutKeysPage& GetKeys() const { return *keysPage; }
    const ToolBarButtonsPage& GetToolBars() const { return *toolBarPage; }

private:
    void ShowPage(int page);

    ShortcutKeysPage* keysPage;
    ToolBarButtonsPage* toolBarPage;
};
