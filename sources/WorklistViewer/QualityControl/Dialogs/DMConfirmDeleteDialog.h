#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>

class DMQCActionDelete;

// Lists all images that are about to be deleted. Throws when the archive cannot tell them.
class DMConfirmDeleteDialog : public platform::Dialog {
public:
    // People: all whom it concerns when they are several.
    DMConfirmDeleteDialog(DMQCActionDelete& action, const std::string& people, QWidget* parent = nullptr);
};
