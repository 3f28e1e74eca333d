#pragma once

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Dialogs/Dialog.h"

// Has the user press the keys that are to start a command. It closes by itself when they are pressed.
class DMKeyFetchDlg : public platform::Dialog {
public:
    explicit DMKeyFetchDlg(QWidget* parent);

    platform::Accelerator GetKeyCombination() const { return pressed; } // after OK

private:
    bool PreTranslateKey(QKeyEvent& event) override;
    bool OnInitDialog() override;
    void Reset();
    bool IsComplete(std::uint16_t key); // tells the user what is missing

    platform::Accelerator pressed; // Shift, Ctrl and Alt stay when they are released
};
