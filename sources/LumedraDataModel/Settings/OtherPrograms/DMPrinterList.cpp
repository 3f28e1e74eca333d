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

void MakeDefault(const std::string& name, const DMVectorManager<DMPrinterConfiguration>& printers) {
    for (const auto& printer : printers)
        printer->isDefault = printer->HasName(name);
}

DMPrinterConfiguration MakeDefaultPrinter(const std::string& type) {
    DMPrinterConfiguration printer(type);
    printer.type = type;
    printer.isDefault = printer.IsType("Windows");
    printer.colour = !printer.isDefault;
    printer.width = printer.height = printer.isDefault ? 2048 : 1024;
    printer.path = printer.isDefault ? "C:\\spool" : "";
    return printer;
}

} // namespace

bool DMPrinterList::LoadPrinters() {
    stored.Remember();
    std::ignore = DMPrintersSetting(*this, memory, defaultLayout, layouts).Load();
    ShowHidden();
    return GetCount() > 0;
}

void DMPrinterList::SavePrinters() {
    const auto save = [this] { return DMPrintersSetting(*this, memory, defaultLayout, layouts).Save(); };
    RequireSaved(stored.Save(save), "Could not save the printers.\n");
}

bool DMPrinterList::TakeOthersChange(const std::string& name) {
    const bool isChanged = DMPrintersSetting(*this, memory, defaultLayout, layouts).TakeOthersChange(name);
    ShowHidden();
    return isChanged;
}

void DMPrinterList::TakeOthersChanges() {
    const auto stored = DMPrintersSetting(*this, memory, defaultLayout, layouts).ReadForMachine();
    if (stored.empty()) // settings that were lost, not a list that somebody has emptied
        return;
    for (const auto& printer : stored)
        TakeOthersChange(printer.GetName());
    std::vector<std::string> gone;
    for (const auto& known : memory.machine)
        if (std::ranges::find(stored, known->GetName(), &DMPrinterConfiguration::GetName) == stored.end())
            gone.push_back(known->GetName());
    for (const auto& name : gone) {
        memory.machine.Remove(FindByName(memory.machine, name));
        if (const auto* const printer = FindPrinter(name); printer && printer->IsReadOnly())
            ReplacePrinter(*printer, stored);
    }
    FollowDefault(stored);
}

// Whoever has chosen another one keeps it.
void DMPrinterList::FollowDefault(const std::vector<DMPrinterConfiguration>& others) {
    const auto chosen = std::ranges::find(others, true, &DMPrinterConfiguration::isDefault);
    const auto isDefault = [](const auto& printer) { return printer->isDefault; };
    const auto known = std::ranges::find_if(memory.machine, isDefault);
    if (chosen == others.end() || known == memory.machine.end() || (*known)->HasName(chosen->GetName()))
        return;
    const auto* const own = FindPrinter((*known)->GetName());
    if (own && own->isDefault)
        MakeDefault(chosen->GetName(), *this);
    MakeDefault(chosen->GetName(), memory.machine);
}

// Whoever has printed on it by default goes on with the default of the others.
void DMPrinterList::ReplacePrinter(const DMPrinterConfiguration& gone,
                                   const std::vector<DMPrinterConfiguration>& others) {
    const auto chosen = std::ranges::find(others, true, &DMPrinterConfiguration::isDefault);
    if (chosen != others.end() && FindPrinter(chosen->GetName()) && gone.isDefault)
        MakeDefault(chosen->GetName(), *this);
    RemovePrinter(&gone);
}

void DMPrinterList::ShowHidden() {
    const auto isBuiltIn = [](const DMPrinterConfiguration& printer) {
        return DMPrintersSetting::IsSame(printer, MakeDefaultPrinter(printer.GetName()));
    };
    for (DMPrinterConfiguration* const own : memory.ShowHidden(*this, DMPrintersSetting::IsSame, isBuiltIn)) {
        own->isDefault &= !GetPermission().IsAdministrator(); // who keeps the default for all others
        UpdatePrinter(*own, *own);
    }
}

void DMPrinterList::CreateDefaultPrinters(bool afterDamage) {
    const bool isReadOnly = !afterDamage && GetPermission().IsAdministrator();
    for (const char* name : {"Windows", "Bitmap", "Gif", "Jpeg", "Png", "Tiff"}) {
        auto& printer = *(*this)[Add(std::make_unique<DMPrinterConfiguration>(MakeDefaultPrinter(name)))];
        printer.SetReadOnly(isReadOnly);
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
