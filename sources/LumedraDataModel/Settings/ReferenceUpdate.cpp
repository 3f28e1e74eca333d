#include "LumedraDataModel/Settings/ReferenceUpdate.h"

#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"

ReferenceUpdate::ReferenceUpdate(std::string valueName, std::vector<DMNamedObject*> targets)
    : valueName(std::move(valueName)), targets(std::move(targets)) {
    std::ranges::transform(this->targets, std::back_inserter(formerKeys), &DMNamedObject::GetPersistentKey);
}

ReferenceUpdate::~ReferenceUpdate() {
    for (std::size_t index = 0; index < targets.size() && !isCommitted; ++index)
        targets[index]->SetPersistentKey(formerKeys[index]);
}

void ReferenceUpdate::Store() const {
    std::map<std::string, std::string> newKeys;
    bool hasChanged = false;
    for (std::size_t index = 0; index < targets.size(); ++index) {
        const auto& key = targets[index]->GetPersistentKey();
        hasChanged |= key != formerKeys[index];
        if (!formerKeys[index].empty())
            newKeys.emplace(formerKeys[index], key); // a copy of an object may have its key: the original comes first
    }
    // A list that is new as a whole is the built-in one in place of one that could not be read.
    if (hasChanged && !newKeys.empty())
        StoreBelow(DMHangingProtocolManagerSetting::registryKey, newKeys);
}

void ReferenceUpdate::StoreBelow(const std::string& path, const std::map<std::string, std::string>& newKeys) const {
    DMStringSetting reference(valueName);
    DMRegistryString registry(path, reference, true);
    if (registry.Read() && !reference.GetValue().empty()) {
        const auto found = newKeys.find(reference.GetValue());
        reference.SetValue(found != newKeys.end() ? found->second : std::string());
        registry.Write();
    }
    for (const auto& name : GetRegistryStore(platform::RegistryRoot::CurrentUser).SubKeys(registry.GetFullKeyPath()))
        StoreBelow(path + '\\' + name, newKeys);
}
