#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderConfiguration.h"
#include "Platform/Dialogs/Dialog.h"

// Edits what a scanned barcode is searched for, and what the user then sees.
class DMConfigureBarcodeReaderDialog : public platform::Dialog {
public:
    DMConfigureBarcodeReaderDialog(const DMBarcodeReaderConfiguration& edited, QWidget* parent);

    DMBarcodeReaderConfiguration GetConfiguration() const; // after OK as the user wants it

private:
    void EnableNumbers();

    DMBarcodeReaderConfiguration configuration;
    // Which button of each group is on.
    int queryType;
    int barcodeUse;
    int viewer;
    int firstCharacters;
    int lastCharacters;
};
