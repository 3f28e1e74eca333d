#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"

#include "LumedraInfrastructure/Settings/SingleSettings.h"

#include <cstdlib>

// The dialog changes the parameters as a whole.
std::string GetDefaultTerareconParameters() {
    return "-l " + ReadText(Setting::TerareconLogin) + " -p " + ReadText(Setting::TerareconPassword) +
           " -s1 %s -s2 %s " + ReadText(Setting::TerareconAddress) + " 1200";
}

// The tags are stored as decimal numbers. Without them nothing else counts.
void DMTerareconSetting::ExchangeMembers(DMRegistryRecord& record) {
    std::vector<std::string> tags;
    for (const DWORD tag : configuration.dicomTags)
        tags.push_back(std::to_string(tag));
    if (!record.Exchange("DICOM Tags", tags))
        return;
    record.ExchangeOptional("Executable Path", configuration.executable);
    record.ExchangeOptional("Parameters", configuration.parameters);
    configuration.dicomTags.clear();
    for (const std::string& tag : tags)
        configuration.dicomTags.push_back(static_cast<DWORD>(std::strtoul(tag.c_str(), nullptr, 10)));
}
