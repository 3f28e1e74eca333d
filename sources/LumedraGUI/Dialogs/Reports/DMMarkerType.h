#pragma once

#include "Platform/Dialogs/Dialog.h"

// Asks what the technician has seen where a marker is to be.
class DMMarkerType : public platform::Dialog {
public:
    explicit DMMarkerType(QWidget* parent);

    char GetLetter() const; // after OK

private:
    void OnOK() override;

    int chosen = -1;
};
