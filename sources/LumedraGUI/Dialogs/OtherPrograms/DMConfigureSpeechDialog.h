#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMSpeechSetting.h"
#include "Platform/Dialogs/Dialog.h"

// Edits which dictation system gets the studies, and how it knows those that have been diagnosed.
class DMConfigureSpeechDialog : public platform::Dialog {
public:
    DMConfigureSpeechDialog(const DMSpeechConfiguration& edited, QWidget* parent);

    const DMSpeechConfiguration& GetConfiguration() const { return configuration; } // after OK as the user wants it

private:
    QWidget* NewBehaviour();
    QWidget* NewDiagnosedStatus();
    void EnableFields();
    void DescribeBehaviour();
    void OnOK() override;

    DMSpeechConfiguration configuration;
    int system; // which button is on
    std::string attribute;
};
