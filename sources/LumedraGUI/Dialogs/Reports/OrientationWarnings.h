#pragma once

#include "LumedraGUI/Dialogs/Reports/DMDontDisplayAgainMessageBox.h"

// Before hips are measured on an image that does not tell how the patient lies: show how it has to, and ask whether it
// does.

class DMTotalHipOrientationWarning : public DMDontDisplayAgainMessageBox {
public:
    explicit DMTotalHipOrientationWarning(QWidget* parent);
};

class DMCupWearOrientationWarning : public DMDontDisplayAgainMessageBox {
public:
    DMCupWearOrientationWarning(unsigned command, QWidget* parent); // the one that measures cups of a kind
};
