#pragma once

#include "Platform/Dialogs/Dialog.h"

// Asks how long a line, or how wide a circle, really is.
class DMTrueLengthDialog : public platform::Dialog {
public:
    explicit DMTrueLengthDialog(QWidget* parent);

    double GetMillimetres() const { return millimetres; }

private:
    void OnOK() override;

    double millimetres = 0;
};
