#pragma once

#include "LumedraGUI/Resources/DMCmdCombiEx.h"

#include <QToolBar>

#include <vector>

namespace platform {
class CommandActions;
struct ToolBarButtons;
} // namespace platform

// A tool bar of commands. The user may hide buttons and put them in another order.
class DMFixedToolBar : public QToolBar {
public:
    using Buttons = std::vector<DMCmdCombiEx>;

    DMFixedToolBar(platform::CommandActions& actions, const platform::ToolBarButtons& resource, QWidget* parent);

    const Buttons& GetButtons() const { return buttons; } // the hidden ones, too

    // Puts these first, in their order and with these separators; commands that are not on the bar, and repeated ones,
    // are left out. The bar's other buttons stay behind them.
    void ApplyButtons(const Buttons& wanted);

    // The buttons as settings hold them.
    enum class Restored { Yes, NoCount, NotComplete };
    std::string FormatButtons() const;
    Restored RestoreButtons(const std::string& text); // changes nothing unless it can read all of it

private:
    void ShowButtons();

    platform::CommandActions& actions;
    Buttons buttons;
    int numberOfImages = 0;
};
