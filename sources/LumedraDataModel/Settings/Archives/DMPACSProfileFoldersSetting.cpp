#include "LumedraDataModel/Settings/Archives/DMPACSProfileFoldersSetting.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

namespace {

// For other readers of the settings the names of the profiles are there, too.
void SaveFolder(DMRegistryRecord& record, const DMPACSProfileFolder& folder) {
    int count = 0;
    for (const auto* profile : folder.GetProfiles()) {
        std::string name = profile->GetName();
        record.Exchange("PACSProfile" + std::to_string(++count), name);
    }
    record.Exchange("NumberOfPACSProfiles", count);
    bool isReadOnly = folder.IsReadOnly();
    record.Exchange("readOnly", isReadOnly);
}

} // namespace

bool DMPACSProfileFoldersSetting::Load() {
    DMRegistryRecord::Load(GetName(), true, [this](DMRegistryRecord& record) {
        record.LoadNamedKeys([this](DMRegistryRecord& element, const std::string& name) {
            auto folder = std::make_unique<DMPACSProfileFolder>(name);
            bool isReadOnly = false;
            element.Exchange("readOnly", isReadOnly);
            folder->SetReadOnly(isReadOnly);
            folders.Add(std::move(folder));
        });
    });
    return folders.GetCount() > 0;
}

bool DMPACSProfileFoldersSetting::Save() {
    const auto exchange = [this](DMRegistryRecord& record) {
        for (const auto& folder : folders)
            record.SaveNamedKey(folder->GetName(), [&](DMRegistryRecord& element) { SaveFolder(element, *folder); });
    };
    return DMRegistryRecord::Save(GetName(), true, exchange) == platform::ERROR_SUCCESS;
}
