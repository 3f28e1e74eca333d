#include "LumedraGUI/Dialogs/EditPrinters.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/DMPrinterList.h"
#include "LumedraGUI/Dialogs/DMPrinterConfig.h"
#include "LumedraGUI/Dialogs/EditList.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"

void EditPrinters(DMLumedraDoc& document, QWidget* parent) {
    DMPrinterList& printers = document.GetPrinters();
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
    DMPrinterConfiguration newPrinter(platform::LoadString(text::NewPrinter));
    newPrinter.path = "C:\\spool";
    EditList({.caption = platform::LoadString(text::Printers),
              .getNames = [&] { return printers.GetNames(); },
              .getDescriptions = [&] { return printers.DescribePrinters(); },
              .mayRemove = [&](const std::string& name) { return printers.MayDeletePrinter(name); },
              .remove = remove,
              .create = [&] { edit(newPrinter); },
              .edit = [&](const std::string& name) { edit(*printers.FindPrinter(name)); }},
             parent);
}
