#include "LumedraInfrastructure/Settings/DMRegistryManager.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/SettingTypes/DMPointerSetting.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryBoolean.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryFloat.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryRect.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryStringVector.h"
#include "LumedraInfrastructure/SettingTypes/DMVectorSetting.h"

namespace {

template <class Persister, class Setting>
std::unique_ptr<DMRegistry> MakePersister(const std::string& key, DMSetting& child) {
    auto* setting = dynamic_cast<Setting*>(&child);
    return setting ? std::make_unique<Persister>(key, *setting, true) : nullptr;
}

// Settings of other classes are not stored as values.
constexpr std::array persisterMakers{
    &MakePersister<DMRegistryBoolean, DMBooleanSetting>, &MakePersister<DMRegistryDWORD, DMDWORDSetting>,
    &MakePersister<DMRegistryFloat, DMFloatSetting>,     &MakePersister<DMRegistryString, DMStringSetting>,
    &MakePersister<DMRegistryRect, DMRectSetting>,       &MakePersister<DMRegistryStringVector, DMStringVectorSetting>,
};

std::unique_ptr<DMRegistry> FindPersister(const std::string& key, DMSetting& child) {
    for (const auto make : persisterMakers)
        if (auto persister = make(key, child))
            return persister;
    return nullptr;
}

bool HasKey(const std::string& key) {
    return DMRegistry(key, {}, true).KeyExists();
}

bool WriteText(const std::string& key, const std::string& name, const std::string& text) {
    DMStringSetting setting(name, text);
    return DMRegistryString(key, setting, true).Write();
}

} // namespace

bool DMRegistryManager::Save(const std::string& key, DMComplexSetting& setting) {
    setting.DeclareMembers();
    setting.ReadFromObject();

    platform::RegistryTransaction transaction(GetRegistryStore(platform::RegistryRoot::CurrentUser));
    DMRegistry(key, {}, true).DeleteKey();
    if (SaveChildren(key, setting) && transaction.Commit() == platform::ERROR_SUCCESS)
        return true;
    RestoreKeys();
    LogTrace(LogLevel::Error, "The settings under '" + key + "' could not be stored and stay as they were.\n");
    return false;
}

bool DMRegistryManager::SaveChildren(const std::string& key, DMComplexSetting& node) {
    RegisterTarget(key, node);
    for (int index = 0; index < node.GetChildCount(); ++index) {
        auto& child = *node.GetChild(index);
        bool isStored = true;
        if (const auto persister = FindPersister(key, child))
            isStored = persister->Write();
        else if (auto* vector = dynamic_cast<DMVectorSetting*>(&child))
            isStored = SaveVector(key, *vector);
        else if (auto* object = dynamic_cast<DMComplexSetting*>(&child))
            isStored = SaveChildren(key + '\\' + child.GetName(), *object);
        else if (auto* pointer = dynamic_cast<DMPointerSetting*>(&child))
            isStored = WriteText(key, child.GetName(),
                                 pointer->GetValue() ? pointer->GetValue()->GetPersistentKey() : std::string());
        if (!isStored)
            return false;
    }
    return true;
}

bool DMRegistryManager::SaveVector(const std::string& key, const DMVectorSetting& vector) {
    auto count = static_cast<DWORD>(vector.elements.GetCount());
    if (!DMRegistryDWORD(key, "NumberOf_" + vector.GetName(), count, true).Write())
        return false;
    for (int index = 0; index < vector.elements.GetCount(); ++index)
        if (!SaveChildren(key + '\\' + vector.GetName() + std::to_string(index), *vector.elements[index]))
            return false;
    return true;
}

void DMRegistryManager::Load(const std::string& key, DMComplexSetting& setting) {
    setting.DeclareMembers();
    {
        const platform::RegistryReading reading(GetRegistryStore(platform::RegistryRoot::CurrentUser));
        LoadChildren(key, setting);
    }
    setting.WriteToObject();
}

void DMRegistryManager::LoadChildren(const std::string& key, DMComplexSetting& node) {
    RegisterTarget(key, node);
    const bool isStored = HasKey(key);
    for (int index = 0; index < node.GetChildCount(); ++index) {
        auto& child = *node.GetChild(index);
        if (const auto persister = FindPersister(key, child))
            isStored && persister->ReadOrLog();
        else if (auto* vector = dynamic_cast<DMVectorSetting*>(&child))
            LoadVector(key, node, *vector);
        else if (auto* object = dynamic_cast<DMComplexSetting*>(&child))
            LoadChildren(key + '\\' + child.GetName(), *object);
        else if (auto* pointer = dynamic_cast<DMPointerSetting*>(&child))
            LoadPointer(key, *pointer);
    }
}

void DMRegistryManager::LoadVector(const std::string& key, DMComplexSetting& node, DMVectorSetting& vector) {
    const auto& name = vector.GetName();
    const int count = LoadCount(key, name);
    node.SetElementCount(name, 0);
    node.SetElementCount(name, count);
    for (int index = 0; index < count; ++index) {
        vector.elements.Add(node.CreateElementSetting(name, node.GetElement(name, index)));
        vector.elements[index]->DeclareMembers();
        const std::string elementKey = key + '\\' + name + std::to_string(index);
        if (!HasKey(elementKey))
            LogTrace(LogLevel::Error, "The settings under '" + elementKey + "' are missing.\n");
        LoadChildren(elementKey, *vector.elements[index]);
    }
}

// A count is damaged when its last element is not there.
int DMRegistryManager::LoadCount(const std::string& key, const std::string& vectorName) {
    if (!HasKey(key))
        return 0;
    const auto hasElement = [&](auto index) { return HasKey(key + '\\' + vectorName + std::to_string(index)); };
    DWORD count = 0;
    if (DMRegistryDWORD(key, "NumberOf_" + vectorName, count, true).ReadOrLog() &&
        (count == 0 || hasElement(count - 1)))
        return static_cast<int>(count);
    LogTrace(LogLevel::Error, "The elements of '" + key + '\\' + vectorName + "' are counted anew.\n");
    int found = 0;
    while (hasElement(found))
        ++found;
    return found;
}

void DMRegistryManager::LoadPointer(const std::string& key, DMPointerSetting& pointer) const {
    DMStringSetting target(pointer.GetName());
    DMRegistryString(key, target, true).Read();
    if (target.GetValue().empty())
        return;
    pointer.SetValue(FindObject(target.GetValue()));
    if (!pointer.GetValue())
        LogTrace(LogLevel::Warn, "'" + key + "' names '" + target.GetValue() + "', which does not exist.\n");
}

void DMRegistryManager::RegisterTarget(const std::string& key, const DMComplexSetting& node) {
    auto* object = node.GetBoundObject();
    if (!node.IsReferenceTarget() || !object)
        return;
    formerKeys.emplace_back(object, object->GetPersistentKey());
    object->SetPersistentKey(key);
    RegisterObject(object);
}

// After a failed save the objects still lie where they lay before.
void DMRegistryManager::RestoreKeys() {
    for (const auto& [object, key] : formerKeys)
        object->SetPersistentKey(key);
}

void DMRegistryManager::RegisterObject(DMNamedObject* object) {
    if (std::ranges::find(objects, object) == objects.end())
        objects.push_back(object);
}

DMNamedObject* DMRegistryManager::FindObject(const std::string& persistentKey) const {
    const auto found = std::ranges::find(objects, persistentKey, &DMNamedObject::GetPersistentKey);
    return found != objects.end() ? *found : nullptr;
}
