#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"

#include "LumedraDataModel/LoadResourceString.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrintersSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/TextIds.h"

namespace {

std::string Describe(const DMPrinterConfiguration& printer) {
    std::string text = printer.type;
    if (printer.isDefault)
        text += "\r\n" + LoadResourceString(text::Default);
    text += "\r\n";
    if (printer.IsType("DICOM"))
        text +=
            printer.aeTitle + "@" + printer.ipAddress + ":" + std::to_string(printer.port) + "\r\n" + printer.filmSize;
    return text;
}

} // namespace

bool DMPrinterList::LoadPrinters() {
    return DMPrintersSetting(*this, lastSeen, defaultLayout, layouts).Load();
}

void DMPrinterList::SavePrinters() {
    RequireSaved(DMPrintersSetting(*this, lastSeen, defaultLayout, layouts).Save(), "Could not save the printers.\n");
}

void DMPrinterList::LoadAnew() {
    DMPrinterList stored;
    if (stored.LoadPrinters()) // else the built-in ones are stored when the program ends
        *this = std::move(stored);
}

void DMPrinterList::CreateDefaultPrinters(bool afterDamage) {
    const bool isReadOnly = !afterDamage && GetPermission().IsAdministrator();
    for (const char* name : {"Windows", "Bitmap", "Gif", "Jpeg", "Png", "Tiff"}) {
        auto& printer = *(*this)[Add(std::make_unique<DMPrinterConfiguration>(name))];
        printer.SetReadOnly(isReadOnly);
        printer.type = name;
        printer.isDefault = printer.IsType("Windows");
        printer.colour = !printer.isDefault;
        printer.width = printer.height = printer.isDefault ? 2048 : 1024;
        printer.path = printer.isDefault ? "C:\\spool" : "";
    }
    defaultLayout = "1X1";
    layouts = "1X1\\1X2\\2X1\\2X2\\2X3\\3X2\\3X4\\4X5";
}

void DMPrinterList::UpdatePrinter(const DMPrinterConfiguration& printer, const DMPrinterConfiguration& values) {
    const auto copy = values; // which may be one of the list
    if (copy.isDefault)
        for (const auto& other : *this)
            other->isDefault = false;
    Update(printer, copy);
    if (GetCount() == 1)
        (*this)[0]->isDefault = true;
}

void DMPrinterList::RemovePrinter(const DMPrinterConfiguration* printer) {
    if (!printer)
        return;
    const bool wasDefault = printer->isDefault;
    Remove(printer);
    if (wasDefault && GetCount() > 0)
        (*this)[0]->isDefault = true;
}

// One of the machine would be back at the next start.
bool DMPrinterList::MayDeletePrinter(std::string_view name) const {
    const auto* printer = FindPrinter(name);
    if (!printer)
        return false;
    const bool mayDelete = !printer->IsReadOnly() || GetPermission().IsAdministrator();
    if (!mayDelete)
        platform::ShowMessageBox("Unable to remove the read only Printer '" + printer->GetName() + "', " +
                                 LoadResourceString(text::OnlyAdministratorCanRemove));
    return mayDelete;
}

std::vector<std::string> DMPrinterList::DescribePrinters() const {
    std::vector<std::string> texts;
    std::ranges::transform(*this, std::back_inserter(texts), [](const auto& printer) { return Describe(*printer); });
    return texts;
}
