#include "LumedraDataModel/Settings/OtherPrograms/DMPrintersSetting.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "Platform/Texts/TextCase.h"

namespace {

constexpr const char* countName = "Number of printers";
constexpr const char* defaultLayoutName = "Default Layout";
constexpr const char* layoutsName = "Layouts";

std::string GetDeviceName(int index) {
    return (index < 10 ? "device0" : "device") + std::to_string(index);
}

void ExchangePage(DMRegistryRecord& record, DMPrinterConfiguration& printer) {
    record.Exchange("Width", printer.width);
    record.Exchange("Height", printer.height);
    record.Exchange("Path", printer.path);
}

void ExchangeDicom(DMRegistryRecord& record, DMPrinterConfiguration& printer) {
    record.Exchange("Port", printer.port, 0, 65535);
    record.Exchange("Min Density", printer.minDensity);
    record.Exchange("Max Density", printer.maxDensity);
    record.Exchange("Trim", printer.trim);
    record.Exchange("Priority", printer.priority);
    record.Exchange("Film Size", printer.filmSize);
    record.Exchange("Border", printer.border);
    record.Exchange("Empty Image", printer.emptyImage);
    record.Exchange("magnification", printer.magnification);
    record.Exchange("Orientation", printer.orientation);
    record.Exchange("Smoothing", printer.smoothing);
    record.Exchange("Config Data", printer.configData);
    record.Exchange("AE", printer.aeTitle);
    record.Exchange("IP", printer.ipAddress);
}

// Each type has values of its own. The others stay as in a new printer.
void Exchange(DMRegistryRecord& record, DMPrinterConfiguration& printer) {
    std::string name = printer.GetName();
    bool isReadOnly = printer.IsReadOnly();
    record.Exchange("Default", printer.isDefault);
    record.Exchange("Colour", printer.colour);
    record.Exchange("Read only", isReadOnly);
    record.Exchange("Type", printer.type);
    record.Exchange("Name", name);
    printer.SetName(name);

    const std::string type = platform::ToLower(printer.type);
    if (type != "windows")
        ExchangePage(record, printer);
    if (type == "dicom")
        ExchangeDicom(record, printer);
}

// It counts before the one that the machine has for everybody.
void PreferOwnDefault(const DMPrintersSetting::List& printers) {
    const auto isOwnDefault = [](const auto& printer) { return printer->isDefault && !printer->IsReadOnly(); };
    if (std::ranges::any_of(printers, isOwnDefault))
        for (const auto& printer : printers)
            printer->isDefault = isOwnDefault(printer);
}

std::string FindDefault(const std::vector<DMPrinterConfiguration>& printers) {
    const auto found = std::ranges::find(printers, true, &DMPrinterConfiguration::isDefault);
    return found == printers.end() ? "" : found->GetName();
}

void LoadLayout(const char* name, std::string& layout) {
    const char* key = DMPrinterConfiguration::GetRegistryKey();
    if (!DMEasyPersist::ReadString(key, name, layout, false))
        DMEasyPersist::ReadString(key, name, layout, true);
}

} // namespace

bool DMPrintersSetting::Load() {
    LoadLayouts();
    SharedListSetting::Load();
    PreferOwnDefault(list);
    return list.GetCount() > 0;
}

void DMPrintersSetting::LoadLayouts() {
    LoadLayout(defaultLayoutName, defaultLayout);
    LoadLayout(layoutsName, layouts);
}

DMPrintersSetting::Entries DMPrintersSetting::Read(bool perUser) const {
    Entries stored;
    const auto read = [&](DMRegistryRecord& element, int) {
        Exchange(element, stored.emplace_back("Temporary printer name, should have been replaced."));
        stored.back().SetReadOnly(!perUser);
    };
    DMRegistryRecord::Load(GetName(), perUser,
                           [&](DMRegistryRecord& record) { record.ExchangeList(countName, 0, read, GetDeviceName); });
    return stored;
}

// The default is the one that was chosen last, and no value of a printer.
DMPrintersSetting::Entries DMPrintersSetting::Merge(Entries former, Entries mine, Entries stored) const {
    const std::string own = FindDefault(mine);
    const bool isForOthers = own.empty() && stored.front().IsReadOnly(); // an administrator prefers one of his own
    const std::string chosen = isForOthers || own == FindDefault(former) ? FindDefault(stored) : own;
    for (Entries* const printers : {&former, &mine, &stored})
        for (auto& printer : *printers)
            printer.isDefault = printer.HasName(chosen);
    return SharedListSetting::Merge(former, mine, stored);
}

int DMPrintersSetting::Write(bool perUser, Entries entries) {
    const bool isAdministrator = GetPermission().IsAdministrator();
    if (!perUser && !isAdministrator)
        return platform::ERROR_ACCESS_DENIED;
    if (!perUser)
        LoadLayouts(); // which nobody changes here
    const auto write = [&](DMRegistryRecord& element, int index) {
        Exchange(element, entries[static_cast<std::size_t>(index)]);
    };
    return DMRegistryRecord::Save(GetName(), perUser, [&](DMRegistryRecord& record) {
        record.ExchangeList(countName, static_cast<int>(entries.size()), write, GetDeviceName);
        if (perUser != isAdministrator) {
            record.Exchange(defaultLayoutName, defaultLayout);
            record.Exchange(layoutsName, layouts);
        }
    });
}
