#pragma once

#include <map>

class DMFixedToolBar;

// Tells what the user may customise.
class DMToolBarNMenuAuthoriser {
public:
    static constexpr int shown = 1;
    static constexpr int offered = 2;

    static int GetAuthorisation(unsigned command) { return command == 46000 ? shown : offered; }

    // The buttons that play movies stay as they are.
    static void RemoveHiddenToolBars(std::map<unsigned, DMFixedToolBar*>& toolBars) { toolBars.erase(14000); }
};
