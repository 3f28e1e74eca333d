#pragma once

#include "Platform/Dialogs/Dialog.h"

// Asks the user to accept the conditions of use before the program goes on.
class DMLumedraDisclaimerDlg : public platform::Dialog {
public:
    explicit DMLumedraDisclaimerDlg(QWidget* parent = nullptr);

    // Until the user has accepted it and ticked not to see it again.
    static bool IsToBeShown();

private:
    void OnOK() override;
    void OnCancel() override;

    bool doNotShowAgain = false;
};
