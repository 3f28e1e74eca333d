#pragma once

#include "Platform/Dialogs/Dialog.h"

class DMQCActionDelete;

// Lists all images that are about to be deleted. Throws when the archive cannot tell them.
class DMConfirmDeleteDialog : public platform::Dialog {
public:
    explicit DMConfirmDeleteDialog(DMQCActionDelete& action, QWidget* parent = nullptr);
};
