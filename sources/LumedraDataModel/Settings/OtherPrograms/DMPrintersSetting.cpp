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

// It counts before the one that the machine has for everybody. The user may have chosen one at each of two
// workstations.
void PreferOwnDefault(const DMPrintersSetting::Printers& printers) {
    const auto isOwnDefault = [](const auto& printer) { return printer->isDefault && !printer->IsReadOnly(); };
    if (const auto own = std::ranges::find_if(printers, isOwnDefault); own != printers.end())
        for (const auto& printer : printers)
            printer->isDefault = printer == *own;
}

std::vector<DMPrinterConfiguration> Read(const std::string& key, bool perUser) {
    std::vector<DMPrinterConfiguration> stored;
    const auto read = [&](DMRegistryRecord& element, int) {
        Exchange(element, stored.emplace_back("Temporary printer name, should have been replaced."));
        stored.back().SetReadOnly(!perUser);
    };
    DMRegistryRecord::Load(key, perUser,
                           [&](DMRegistryRecord& record) { record.ExchangeList(countName, 0, read, GetDeviceName); });
    return stored;
}

std::vector<DMPrinterConfiguration> Copy(const DMPrintersSetting::Printers& printers, bool isReadOnly) {
    std::vector<DMPrinterConfiguration> copies;
    for (const auto& printer : printers)
        if (printer->IsReadOnly() == isReadOnly)
            copies.push_back(*printer);
    return copies;
}

std::string FindDefault(const std::vector<DMPrinterConfiguration>& printers) {
    const auto found = std::ranges::find(printers, true, &DMPrinterConfiguration::isDefault);
    return found == printers.end() ? "" : found->GetName();
}

// Of several administrators the last one to choose it has chosen the default. That changes no other value of a printer.
std::vector<DMPrinterConfiguration> Merge(std::vector<DMPrinterConfiguration> lastSeen,
                                          std::vector<DMPrinterConfiguration> mine,
                                          std::vector<DMPrinterConfiguration> stored) {
    const std::string own = FindDefault(mine); // empty when it is one that others do not have
    const std::string others = FindDefault(stored);
    const bool isChosenHere = !own.empty() && own != FindDefault(lastSeen);
    for (auto* const printers : {&lastSeen, &mine, &stored})
        for (auto& printer : *printers)
            printer.isDefault = false;
    auto merged = MergeEntries(lastSeen, mine, stored);
    for (const auto& name : {isChosenHere ? own : others, others, own}) {
        const auto chosen = std::ranges::find(merged, name, &DMPrinterConfiguration::GetName);
        if (chosen == merged.end())
            continue;
        chosen->isDefault = true;
        break;
    }
    return merged;
}

void LoadLayout(const char* name, std::string& layout) {
    const char* key = DMPrinterConfiguration::GetRegistryKey();
    if (!DMEasyPersist::ReadString(key, name, layout, false))
        DMEasyPersist::ReadString(key, name, layout, true);
}

} // namespace

bool DMPrintersSetting::IsSame(const DMPrinterConfiguration& known, const DMPrinterConfiguration& stored) {
    const std::string type = platform::ToLower(stored.type);
    PrinterValues values = type == "dicom" ? known : stored;
    values.isDefault = stored.isDefault;
    std::tie(values.type, values.colour) = std::tie(known.type, known.colour);
    if (type != "windows")
        std::tie(values.width, values.height, values.path) = std::tie(known.width, known.height, known.path);
    return values == stored;
}

bool DMPrintersSetting::Load() {
    LoadLayouts();
    Load(false);
    memory.RememberMachine(printers);
    Load(true);
    if (!GetPermission().IsAdministrator()) // who saves the machine's printers, too
        PreferOwnDefault(printers);
    return printers.GetCount() > 0;
}

void DMPrintersSetting::LoadLayouts() {
    LoadLayout(defaultLayoutName, defaultLayout);
    LoadLayout(layoutsName, layouts);
}

void DMPrintersSetting::Load(bool perUser) {
    std::set<std::string> taken;
    for (const auto& printer : printers)
        taken.insert(printer->GetName());
    for (const DMPrinterConfiguration& stored : Read(GetName(), perUser))
        (taken.contains(stored.GetName()) ? memory.hidden : printers)
            .Add(std::make_unique<DMPrinterConfiguration>(stored));
}

// The machine first: a printer that has just become read-only must not get lost between the two.
bool DMPrintersSetting::Save() {
    return (!GetPermission().IsAdministrator() || SaveForMachine()) && SaveForUser();
}

std::vector<DMPrinterConfiguration> DMPrintersSetting::ReadForMachine() const {
    return Read(GetName(), false);
}

bool DMPrintersSetting::TakeOthersChange(const std::string& name) {
    auto all = ReadForMachine();
    const auto stored = std::ranges::find(all, name, &DMPrinterConfiguration::GetName);
    const auto* const known = FindByName(memory.machine, name);
    if (stored == all.end() || (known && IsSame(*known, *stored)))
        return false;
    const auto* const former = FindByName(printers, name);
    stored->isDefault = former && former->isDefault;
    memory.TakeOver(printers, *stored);
    return true;
}

bool DMPrintersSetting::SaveForMachine() {
    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::LocalMachine));
    LoadLayouts(); // which nobody changes here
    const bool isSaved = Write(false, Merge(Copy(memory.machine, true), Copy(printers, true), ReadForMachine())) &&
                         transaction.Commit() == platform::ERROR_SUCCESS;
    if (isSaved)
        memory.RememberMachine(printers);
    return isSaved;
}

bool DMPrintersSetting::SaveForUser() {
    auto stored = Copy(printers, false);
    for (const auto& printer : memory.hidden)
        stored.push_back(*printer);
    return Write(true, std::move(stored));
}

bool DMPrintersSetting::Write(bool perUser, std::vector<DMPrinterConfiguration> stored) {
    const auto write = [&](DMRegistryRecord& element, int index) {
        Exchange(element, stored[static_cast<std::size_t>(index)]);
    };
    const auto exchange = [&](DMRegistryRecord& record) {
        record.ExchangeList(countName, static_cast<int>(stored.size()), write, GetDeviceName);
        if (perUser != GetPermission().IsAdministrator()) {
            record.Exchange(defaultLayoutName, defaultLayout);
            record.Exchange(layoutsName, layouts);
        }
    };
    return DMRegistryRecord::Save(GetName(), perUser, exchange) == platform::ERROR_SUCCESS;
}
