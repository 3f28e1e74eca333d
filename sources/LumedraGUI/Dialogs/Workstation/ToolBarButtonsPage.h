#pragma once

#include "LumedraGUI/Controls/DMFixedToolBar.h"
#include "Platform/Dialogs/ChildForm.h"

#include <map>

class CommandList;

// Which buttons the tool bars of a window show, in which order.
class ToolBarButtonsPage : public platform::ChildForm {
public:
    using ToolBars = std::map<unsigned, DMFixedToolBar*>; // by the number of their pictures
    using ButtonMap = std::map<unsigned, DMFixedToolBar::Buttons>;

    ToolBarButtonsPage(QWidget& place, const ToolBars& toolBars);

    ButtonMap BuildToolBarButtonMap() const; // all buttons of the changed tool bars: the hidden ones come last

private:
    struct EditedBar {
        unsigned bitmap;
        const DMFixedToolBar* toolBar;
        DMFixedToolBar::Buttons shown;
        bool isChanged = false;
    };

    EditedBar& GetBar();
    void ShowBar();
    void FillSelection(int row);
    void FillCommands(int row);
    void ShowDescription(const CommandList& list);
    void EnableButtons();

    void Add();
    void Remove();
    void Move(int step);

    std::vector<EditedBar> bars;
    CommandList* commands;  // those that the tool bar could show besides
    CommandList* selection; // those that it shows
};
