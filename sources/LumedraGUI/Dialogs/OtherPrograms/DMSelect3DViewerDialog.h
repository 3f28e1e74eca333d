#pragma once

#include "Platform/Dialogs/Dialog.h"

// Lets the user choose by which program volumes are shown, and configure it.
class DMSelect3DViewerDialog : public platform::Dialog {
public:
    DMSelect3DViewerDialog(const std::string& chosen, QWidget* parent);

    std::string GetChoice() const;

private:
    void EnableConfigure();
    bool OnInitDialog() override;
    void OnOK() override;
};
