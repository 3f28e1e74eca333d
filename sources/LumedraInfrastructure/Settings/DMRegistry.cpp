#include "LumedraInfrastructure/Settings/DMRegistry.h"

#include "LumedraInfrastructure/Errors/Log.h"

namespace {

int CopyTree(platform::RegistryStore& store, const std::string& from, const std::string& to) {
    int result = store.CreateKey(to);
    for (const auto& name : store.ValueNames(from)) {
        platform::RegistryValue value;
        if (result == platform::ERROR_SUCCESS)
            result = store.Read(from, name, value);
        if (result == platform::ERROR_SUCCESS)
            result = store.Write(to, name, value);
    }
    for (const auto& key : store.SubKeys(from))
        if (result == platform::ERROR_SUCCESS)
            result = CopyTree(store, from + '\\' + key, to + '\\' + key);
    return result;
}

} // namespace

DMRegistry::DMRegistry(std::string subKey, std::string valueName, bool perUser)
    : valueName(std::move(valueName)), perUser(perUser), subKey(std::move(subKey)) {}

bool DMRegistry::ReadOrLog() {
    if (Read())
        return true;
    const std::string setting = "The setting '" + subKey + (valueName.empty() ? "" : '\\' + valueName) + "' is ";
    if (lastResult == platform::ERROR_FILE_NOT_FOUND) // may have been stored by an older program
        LogTrace(LogLevel::Warn, setting + "missing.\n");
    else
        LogTrace(LogLevel::Error, setting + "damaged.\n");
    return false;
}

bool DMRegistry::OpenKey(const std::string& path, bool forWriting) {
    CloseKey();
    const auto fullPath = basePath + path;
    int result = key.Open(GetRoot(), fullPath, forWriting);
    if (result == platform::ERROR_FILE_NOT_FOUND && forWriting)
        result = key.Create(GetRoot(), fullPath);
    return IsDone(result);
}

bool DMRegistry::KeyExists(const std::string& name) {
    const auto path = name.empty() ? GetFullKeyPath() : GetFullKeyPath() + '\\' + name;
    return IsDone(GetRegistryStore(GetRoot()).KeyExists(path) ? platform::ERROR_SUCCESS
                                                              : platform::ERROR_FILE_NOT_FOUND);
}

bool DMRegistry::HasSubKeys() const {
    return !GetRegistryStore(GetRoot()).SubKeys(GetFullKeyPath()).empty();
}

bool DMRegistry::DeleteKey(const std::string& name) {
    CloseKey();
    const auto& target = name.empty() ? subKey : name;
    if (target.empty()) // the base path holds all settings there are
        return IsDone(platform::ERROR_FILE_NOT_FOUND);
    return IsDone(GetRegistryStore(GetRoot()).DeleteTree(basePath + target));
}

bool DMRegistry::DeleteValue() {
    return OpenKey(subKey, false) && IsDone(key.DeleteValue(valueName));
}

std::string DMRegistry::SetAside() {
    auto& store = GetRegistryStore(GetRoot());
    platform::RegistryTransaction transaction(store);
    int number = 1;
    const auto getName = [&] { return subKey + ".damaged-" + std::to_string(number); };
    while (store.KeyExists(basePath + getName()))
        ++number;
    const bool isMoved = KeyExists() && IsDone(CopyTree(store, GetFullKeyPath(), basePath + getName())) &&
                         DeleteKey() && IsDone(transaction.Commit());
    return isMoved ? getName() : std::string();
}

bool DMRegistry::IsDone(int result) {
    lastResult = result;
    return result == platform::ERROR_SUCCESS;
}

platform::RegistryRoot DMRegistry::GetRoot() const {
    return perUser ? platform::RegistryRoot::CurrentUser : platform::RegistryRoot::LocalMachine;
}
