#include "Platform/Settings/FileRegistryStore.h"

#include <ranges>

namespace platform {

namespace {

template <typename Map>
std::vector<std::string> NamesOf(const Map& map) {
    const auto names = std::views::keys(map);
    return {names.begin(), names.end()};
}

} // namespace

// An action checks before it changes the working tree, so within a transaction it needs none of its own.
template <typename Action>
int FileRegistryStore::Change(Action action) {
    if (owner == std::this_thread::get_id())
        return refusal == ERROR_SUCCESS ? action() : refusal;
    RegistryTransaction change(*this);
    if (change.GetRefusal() != ERROR_SUCCESS)
        return change.GetRefusal();
    const int result = action();
    return result == ERROR_SUCCESS ? change.Commit() : result;
}

bool FileRegistryStore::KeyExists(std::string_view path) const {
    return GetTree().Find(path) != nullptr;
}

int FileRegistryStore::CreateKey(std::string_view path) {
    return Change([&] {
        if (!working.Find(path))
            working.Create(path);
        return ERROR_SUCCESS;
    });
}

int FileRegistryStore::DeleteTree(std::string_view path) {
    return Change([&] { return working.Remove(path) ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND; });
}

std::vector<std::string> FileRegistryStore::SubKeys(std::string_view path) const {
    const auto tree = GetTree();
    const auto* key = tree.Find(path);
    return key ? NamesOf(key->keys) : std::vector<std::string>();
}

int FileRegistryStore::Read(std::string_view path, std::string_view name, RegistryValue& value) const {
    const auto tree = GetTree();
    const auto* key = tree.Find(path);
    if (!key)
        return ERROR_FILE_NOT_FOUND;
    const auto found = key->values.find(name);
    if (found == key->values.end())
        return ERROR_FILE_NOT_FOUND;
    value = found->second;
    return ERROR_SUCCESS;
}

int FileRegistryStore::Write(std::string_view path, std::string_view name, const RegistryValue& value) {
    if (!IsWellFormed(value))
        return ERROR_INVALID_DATA;
    return Change([&] {
        auto* key = working.Edit(path);
        if (!key)
            return ERROR_FILE_NOT_FOUND;
        const auto found = key->values.find(name);
        if (found == key->values.end())
            key->values.emplace(name, value);
        else
            found->second = value;
        return ERROR_SUCCESS;
    });
}

int FileRegistryStore::DeleteValue(std::string_view path, std::string_view name) {
    return Change([&] {
        const auto* key = working.Find(path);
        if (!key || !key->values.contains(name))
            return ERROR_FILE_NOT_FOUND;
        auto& values = working.Edit(path)->values;
        values.erase(values.find(name));
        return ERROR_SUCCESS;
    });
}

std::vector<std::string> FileRegistryStore::ValueNames(std::string_view path) const {
    const auto tree = GetTree();
    const auto* key = tree.Find(path);
    return key ? NamesOf(key->values) : std::vector<std::string>();
}

std::string FileRegistryStore::GetDamage() const {
    GetTree(); // the file is first read when it is needed
    const std::lock_guard lock(common);
    return database.GetDamage();
}

// False when there is one state already.
bool FileRegistryStore::BeginReading() {
    if (owner == std::this_thread::get_id())
        return false;
    const auto tree = GetTree();
    const std::lock_guard lock(common);
    return read.emplace(std::this_thread::get_id(), tree).second;
}

void FileRegistryStore::EndReading() {
    const std::lock_guard lock(common);
    read.erase(std::this_thread::get_id());
}

int FileRegistryStore::Begin() {
    transaction.lock();
    if (starts.empty()) {
        const std::lock_guard lock(common);
        database.Refresh(saved);
        refusal = database.Lock(saved);
        isInTransaction = true;
        working = saved;
        owner = std::this_thread::get_id();
    }
    starts.push_back(working);
    return refusal;
}

int FileRegistryStore::Commit() {
    int result = ERROR_SUCCESS;
    if (starts.size() == 1) {
        result = database.Save(saved, working);
        if (result != ERROR_SUCCESS)
            working = saved;
    }
    End();
    return result;
}

void FileRegistryStore::Rollback() {
    working = starts.back();
    if (starts.size() == 1)
        database.Unlock();
    End();
}

void FileRegistryStore::End() {
    starts.pop_back();
    if (starts.empty()) {
        const std::lock_guard lock(common);
        saved = working;
        isInTransaction = false;
        owner = std::thread::id();
    }
    transaction.unlock();
}

RegistryTree FileRegistryStore::GetTree() const {
    if (owner == std::this_thread::get_id())
        return working;
    const std::lock_guard lock(common);
    if (const auto found = read.find(std::this_thread::get_id()); found != read.end())
        return found->second;
    if (!isInTransaction)
        database.Refresh(saved);
    return saved;
}

} // namespace platform
