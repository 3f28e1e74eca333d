#pragma once

#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Dialogs/Dialog.h"

// A warning that the user may switch off for himself. From then on he is taken to have answered OK.
class DMDontDisplayAgainMessageBox : public platform::Dialog {
public:
    // At once when it is switched off, unless there is a special reason to warn.
    int DoModal(bool hasSpecialReason = false);

protected:
    DMDontDisplayAgainMessageBox(Setting hide, QWidget* parent); // which keeps the user's choice
    void SetWarning(platform::FormItems warning);                // below each other

private:
    void OnOK() override;

    const Setting hide;
    bool isSwitchedOff = false;
};
