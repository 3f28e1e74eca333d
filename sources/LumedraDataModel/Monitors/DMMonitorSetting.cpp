#include "LumedraDataModel/Monitors/DMMonitorSetting.h"

#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

namespace {

constexpr const char* countName = "NumberOfMonitors";

void Exchange(DMRegistryRecord& element, DMMonitorSettingInfo& record) {
    element.Exchange("MonitorName", record.name);
    element.Exchange("Draw8Bits", record.draw8Bits);
    element.Exchange("DrawColorOverlays", record.drawColorOverlays);
    element.Exchange("UseDirectDraw", record.useDirectDraw);
    element.Exchange("UseFast", record.useFast);
}

std::string Describe(const DMMonitorSettingInfo& record) {
    const char* const output = record.useDirectDraw ? "DirectDraw" : record.useFast ? "GDI Fast" : "GDI";
    return "Monitor name: " + record.name + "\nDraws in grayscale: " + (record.draw8Bits ? "yes" : "no") +
           "\nVideo output type: " + output + "\n\n";
}

} // namespace

bool DMMonitorSetting::Load() {
    return DMRegistryRecord::Load(GetName(), false, [this](DMRegistryRecord& setting) {
        if (!setting.HasValue(countName))
            return;
        setting.ExchangeList(countName, 0, [this](DMRegistryRecord& element, int) {
            DMMonitorSettingInfo record;
            Exchange(element, record);
            AddOrReplace(record);
        });
    });
}

// Keys of an earlier, longer list stay; the count tells which ones are valid.
bool DMMonitorSetting::Save() {
    lastResult = DMRegistryRecord::Update(GetName(), false, [this](DMRegistryRecord& setting) {
        setting.ExchangeList(countName, static_cast<int>(records.size()), [this](DMRegistryRecord& element, int index) {
            Exchange(element, records[static_cast<std::size_t>(index)]);
        });
    });
    return lastResult == platform::ERROR_SUCCESS;
}

DMMonitorSettingInfo DMMonitorSetting::GetByName(std::string_view name) const {
    const auto found = std::ranges::find(records, name, &DMMonitorSettingInfo::name);
    return found == records.end() ? DMMonitorSettingInfo{.name = std::string(name)} : *found;
}

void DMMonitorSetting::AddOrReplace(const DMMonitorSettingInfo& record) {
    const auto found = std::ranges::find(records, record.name, &DMMonitorSettingInfo::name);
    if (found == records.end())
        records.push_back(record);
    else
        *found = record;
}

std::string DMMonitorSetting::Describe() const {
    std::string text;
    for (const auto& record : records)
        text += ::Describe(record);
    return text.empty() ? "No monitor settings.\n" : text;
}
