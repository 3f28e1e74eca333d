#include "LumedraDataModel/Settings/Viewing/DMWindowLevelManagerSetting.h"

#include "LumedraDataModel/Settings/ReferenceUpdate.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistryManager.h"
#include "LumedraInfrastructure/Settings/RegistryKey.h"

namespace {

constexpr const char* registryKey = "WindowLevelManager";

// What remains of a window level whose key is gone.
bool IsEmpty(const std::unique_ptr<DMNamedObject>& object) {
    return object->GetName().empty() && static_cast<const DMWindowLevel&>(*object) == DMWindowLevel(0, 0);
}

} // namespace

bool DMWindowLevelManagerSetting::Load() {
    DMRegistryManager().Load(registryKey, *this);
    auto& windowLevels = object.GetManagedObjects();
    std::erase_if(windowLevels, IsEmpty);
    return !windowLevels.empty();
}

bool DMWindowLevelManagerSetting::Save() {
    std::vector<DMNamedObject*> targets;
    for (const auto& windowLevel : object.GetManagedObjects())
        targets.push_back(windowLevel.get());
    ReferenceUpdate references("mWindowLevelPreset", targets);

    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::CurrentUser));
    if (!DMRegistryManager().Save(registryKey, *this))
        return false;
    references.Store();
    if (transaction.Commit() != platform::ERROR_SUCCESS)
        return false;
    references.Commit();
    return true;
}

std::unique_ptr<DMComplexSetting> DMWindowLevelManagerSetting::CreateElementSetting(const std::string& name,
                                                                                    DMNamedObject* element) {
    auto setting = std::make_unique<DMWindowLevelSetting>(name, element);
    setting->SetReferenceTarget(true);
    return setting;
}

DMNamedObject* DMWindowLevelManagerSetting::GetElement(const std::string&, int index) {
    return object.GetManagedObjects()[static_cast<std::size_t>(index)].get();
}

int DMWindowLevelManagerSetting::GetElementCount(const std::string&) {
    return static_cast<int>(object.GetManagedObjects().size());
}

void DMWindowLevelManagerSetting::SetElementCount(const std::string&, int count) {
    object.GetManagedObjects().clear();
    for (int index = 0; index < count; ++index)
        object.AddManagedObject(std::make_unique<DMWindowLevel>(0, DMWindowLevel::NoWindow));
}
