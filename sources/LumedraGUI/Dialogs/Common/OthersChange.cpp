#include "LumedraGUI/Dialogs/Common/OthersChange.h"

#include "Platform/Dialogs/MessageBox.h"

void TellOthersChange(const std::string& name) {
    platform::ShowMessageBox("Somebody else has changed \"" + name +
                             "\" meanwhile. Nothing was changed here. Look at it again first.");
}
