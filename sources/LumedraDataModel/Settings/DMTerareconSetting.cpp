#include "LumedraDataModel/Settings/DMTerareconSetting.h"

#include "LumedraInfrastructure/DMEasyPersist.h"

#include <cstdlib>

namespace {

// Of the machine, too; not in the dialog, where the parameters can be changed as a whole.
std::string ReadServerSetting(const char* name, std::string value) {
    DMEasyPersist::ReadString("Terarecon Server", name, value, false);
    return value;
}

} // namespace

std::string GetDefaultTerareconParameters() {
    return "-l " + ReadServerSetting("Login", "plover") + " -p " + ReadServerSetting("Password", "plover") +
           " -s1 %s -s2 %s " + ReadServerSetting("Address", "127.0.0.1") + " 1200";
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
