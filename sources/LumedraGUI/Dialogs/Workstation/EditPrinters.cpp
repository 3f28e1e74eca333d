#include "LumedraGUI/Dialogs/Workstation/EditPrinters.h"

#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "LumedraGUI/Dialogs/Workstation/DMPrinterConfig.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

void EditPrinters(DMPrinterList& printers, QWidget* parent) {
    const auto edit = [&](const DMPrinterConfiguration& printer) {
        DMPrinterConfig dialog(printer, GetOtherNames(printers, printer), parent);
        if (dialog.DoModal() != platform::IDOK)
            return;
        printers.UpdatePrinter(printer, dialog.GetPrinter());
        printers.SavePrinters();
    };
    const auto remove = [&](const std::string& name) {
        printers.DeletePrinter(name);
        printers.SavePrinters();
    };
    const DMPrinterConfiguration newPrinter(platform::LoadString(text::NewPrinter));
    printers.LoadAnew();
    EditList({.caption = platform::LoadString(text::Printers),
              .getNames = [&] { return printers.GetNames(); },
              .getDescriptions = [&] { return printers.DescribePrinters(); },
              .mayRemove = [&](const std::string& name) { return printers.MayDeletePrinter(name); },
              .remove = remove,
              .create = [&] { edit(newPrinter); },
              .edit = [&](const std::string& name) { edit(*printers.FindPrinter(name)); }},
             parent);
}
