#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Searches/DMDicomConnectivityConfiguration.h"

#include <string>

// Edits how other DICOM systems reach this workstation.
class DMConfigureDicomConnectivityDialog : public platform::Dialog {
public:
    DMConfigureDicomConnectivityDialog(const DMDicomConnectivityConfiguration& edited, QWidget* parent);

    DMDicomConnectivityConfiguration GetConfiguration() const; // after OK as the user wants it

private:
    void OnOK() override;

    const DMDicomConnectivityConfiguration configuration;
    std::string aeTitle;
    int port;
};
