#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterConfiguration.h"
#include "Platform/Dialogs/Dialog.h"

// Edits a printer: one of the system, a DICOM print server, or a kind of picture file.
class DMPrinterConfig : public platform::Dialog {
public:
    DMPrinterConfig(const DMPrinterConfiguration& edited, std::vector<std::string> otherNames, QWidget* parent);

    const DMPrinterConfiguration& GetPrinter() const { return printer; } // after OK as the user wants it

private:
    QWidget* NewFileFields();
    QWidget* NewDicomFields();
    void EnableFields();
    void OnOK() override;
    bool ReadFileFields();
    bool ReadDicomFields();
    bool ReadDensity(int id, unsigned refusal, int& density);
    bool ReadFilmColour(int id, unsigned refusal, std::string& value);

    DMPrinterConfiguration printer;
    const std::vector<std::string> otherNames;
    std::string name;
};
