#pragma once

#include "Platform/Dialog.h"

// A warning that the user may switch off for himself. From then on he is taken to have answered OK.
class DMDontDisplayAgainMessageBox : public platform::Dialog {
public:
    int DoModal(); // at once when it is switched off

protected:
    // The settings keep the user's choice below this key and name.
    DMDontDisplayAgainMessageBox(std::string subKey, std::string valueName, QWidget* parent);
    void SetWarning(platform::FormItems warning); // below each other

private:
    void OnOK() override;

    const std::string subKey;
    const std::string valueName;
    bool isSwitchedOff = false;
};
