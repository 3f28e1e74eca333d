#include "LumedraSettings/StoredSettings.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"

#include <stdexcept>

using platform::RegistryRoot;

namespace {

std::string GetPath(const std::string& key) {
    return DMRegistry::defaultBasePath + key;
}

void AddKeysBelow(RegistryRoot root, const std::string& key, std::vector<std::string>& keys) {
    for (const std::string& name : GetRegistryStore(root).SubKeys(GetPath(key))) {
        const std::string below = key.empty() ? name : key + '\\' + name;
        keys.push_back(below);
        AddKeysBelow(root, below, keys);
    }
}

// Some mean something by being there: a relevant study's condition without a value, say, is a broken one.
void RemoveEmptyKeys(RegistryRoot root, std::string key) {
    platform::RegistryStore& store = GetRegistryStore(root);
    const auto isEmpty = [&](const std::string& path) {
        return store.KeyExists(path) && store.ValueNames(path).empty() && store.SubKeys(path).empty();
    };
    for (; !key.empty() && isEmpty(GetPath(key)); key.resize(key.rfind('\\') == key.npos ? 0 : key.rfind('\\')))
        RequireDone(store.DeleteTree(GetPath(key)));
}

template <class Value>
std::optional<SettingValue> ReadAs(const RegistryKey& key, const std::string& name) {
    Value value{};
    return key.Read(name, value) == platform::ERROR_SUCCESS ? std::optional<SettingValue>(value) : std::nullopt;
}

} // namespace

std::vector<std::string> GetStoredKeys(RegistryRoot root) {
    std::vector<std::string> keys;
    AddKeysBelow(root, {}, keys);
    return keys;
}

std::vector<std::string> GetStoredNames(RegistryRoot root, const std::string& key) {
    return GetRegistryStore(root).ValueNames(GetPath(key));
}

std::optional<SettingValue> ReadStored(RegistryRoot root, const std::string& key, const std::string& name) {
    RegistryKey stored;
    if (stored.Open(root, GetPath(key), false) != platform::ERROR_SUCCESS)
        return std::nullopt;
    for (const auto read :
         {ReadAs<DWORD>, ReadAs<std::string>, ReadAs<std::vector<std::string>>, ReadAs<std::vector<BYTE>>})
        if (auto value = read(stored, name))
            return value;
    return std::nullopt;
}

void Store(RegistryRoot root, const std::string& key, const std::string& name, const SettingValue& value) {
    RegistryKey stored;
    RequireDone(stored.Create(root, GetPath(key)));
    RequireDone(std::visit([&](const auto& plain) { return stored.Write(name, plain); }, value));
}

void DeleteStored(RegistryRoot root, const std::string& key, const std::string& name) {
    RegistryKey stored;
    const int opened = stored.Open(root, GetPath(key), true);
    const int result = opened == platform::ERROR_SUCCESS ? stored.DeleteValue(name) : opened;
    RequireDone(result == platform::ERROR_FILE_NOT_FOUND ? platform::ERROR_SUCCESS : result);
    RemoveEmptyKeys(root, key);
}

void RequireDone(int result) {
    if (result == platform::ERROR_ACCESS_DENIED)
        throw std::runtime_error("Only administrators may change the settings of the machine.");
    if (result != platform::ERROR_SUCCESS)
        throw std::runtime_error("The settings could not be stored (error " + std::to_string(result) + ").");
}
