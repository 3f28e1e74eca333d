#include "LumedraDataModel/Settings/SharedLists.h"

#include "LumedraDataModel/Settings/ListMemory.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

#include <set>

namespace {

platform::RegistryStore& GetStore() {
    return GetRegistryStore(platform::RegistryRoot::CurrentUser);
}

std::string GetPath(const StoredListPlace& place) {
    return DMRegistry::defaultBasePath + place.list;
}

std::string GetNumberedKey(const StoredListPlace& place, std::size_t index) {
    const std::string number = std::to_string(index);
    return place.keyPrefix + std::string(place.digits - std::min(place.digits, number.size()), '0') + number;
}

} // namespace

bool SharedLists::Save(const std::function<bool()>& store) {
    platform::RegistryTransaction transaction(GetStore());
    const auto stored = Read();
    if (!store())
        return false;
    auto own = Read();
    if (stored != lastSeen) {
        std::vector<Entries> merged(places.size());
        for (std::size_t index = places.size(); index-- > 0;) {
            merged[index] = Merge(lastSeen[index], own[index], stored[index]);
            KeepUsed(places[index], own[index], merged, merged[index]);
            KeepUsed(places[index], stored[index], merged, merged[index]);
        }
        Write(std::move(merged));
    }
    if (transaction.Commit() != platform::ERROR_SUCCESS)
        return false;
    lastSeen = std::move(own);
    return true;
}

SharedLists::Entries SharedLists::Merge(const Entries& lastSeen, const Entries& own, const Entries& stored) {
    if (stored.empty()) // settings that were lost, not a list that somebody has emptied
        return own;
    Entries merged = MergeEntries(lastSeen, own, stored);
    if (GetCommonNames(lastSeen, own) == GetCommonNames(own, lastSeen))
        return merged;
    Entries ordered = MergeEntries(lastSeen, stored, own); // the user has just moved one
    for (Entry& entry : merged)
        if (const auto known = std::ranges::find(ordered, entry.name, &Entry::name); known != ordered.end())
            *known = std::move(entry);
        else
            ordered.push_back(std::move(entry));
    return ordered;
}

// What was removed at one workstation may have got a user at the other.
void SharedLists::KeepUsed(const StoredListPlace& place, const Entries& known, const std::vector<Entries>& users,
                           Entries& merged) {
    if (place.nameOfReference.empty())
        return;
    std::set<std::string> used;
    for (const Entries& entries : users)
        for (const Entry& user : entries)
            for (const auto& [where, value] : user.values)
                if (where.second == place.nameOfReference)
                    used.insert(value.data);
    for (const Entry& entry : known)
        if (used.contains(entry.name) && std::ranges::find(merged, entry.name, &Entry::name) == merged.end())
            merged.push_back(entry);
}

// Of those that the other list has, too; in their order.
std::vector<std::string> SharedLists::GetCommonNames(const Entries& entries, const Entries& others) {
    std::vector<std::string> names;
    for (const Entry& entry : entries)
        if (std::ranges::find(others, entry.name, &Entry::name) != others.end())
            names.push_back(entry.name);
    return names;
}

std::vector<SharedLists::Entries> SharedLists::Read() const {
    const platform::RegistryReading reading(GetStore());
    std::vector<Entries> lists;
    for (const auto& place : places)
        lists.push_back(ReadList(place));
    ExchangeReferences(lists, true);
    return lists;
}

void SharedLists::Write(std::vector<Entries> lists) const {
    ExchangeReferences(lists, false);
    for (std::size_t index = 0; index < places.size(); ++index)
        WriteList(places[index], lists[index]);
}

// Keys become names, or names keys. What refers to nothing becomes empty.
void SharedLists::ExchangeReferences(std::vector<Entries>& lists, bool toNames) const {
    for (std::size_t target = 0; target < places.size(); ++target) {
        const StoredListPlace& place = places[target];
        if (place.nameOfReference.empty())
            continue;
        std::map<std::string, std::string> replacements;
        for (std::size_t index = 0; index < lists[target].size(); ++index) {
            const std::string key = place.list + '\\' + GetNumberedKey(place, index);
            const std::string& name = lists[target][index].name;
            replacements.emplace(toNames ? key : name, toNames ? name : key);
        }
        for (std::size_t user = target + 1; user < places.size(); ++user)
            for (Entry& entry : lists[user])
                for (auto& [where, value] : entry.values)
                    if (where.second == place.nameOfReference)
                        value.data = replacements[value.data];
    }
}

SharedLists::Entries SharedLists::ReadList(const StoredListPlace& place) {
    std::vector<std::string> keys;
    DWORD count = 0;
    if (place.countName.empty())
        keys = GetStore().SubKeys(GetPath(place));
    else if (DMEasyPersist::ReadDWORD(place.list, place.countName, count, true))
        for (std::size_t index = 0;
             index < count && GetStore().KeyExists(GetPath(place) + '\\' + GetNumberedKey(place, index)); ++index)
            keys.push_back(GetNumberedKey(place, index));
    Entries entries;
    for (const std::string& key : keys) {
        Entry& entry = entries.emplace_back();
        ReadValues(GetPath(place) + '\\' + key, {}, entry);
        entry.name = place.countName.empty() ? key : entry.values[{"", place.nameOfName}].data;
    }
    return entries;
}

void SharedLists::ReadValues(const std::string& path, const std::string& below, Entry& entry) {
    const std::string key = path + below;
    for (const std::string& name : GetStore().ValueNames(key))
        GetStore().Read(key, name, entry.values[{below, name}]);
    for (const std::string& name : GetStore().SubKeys(key))
        ReadValues(path, below + '\\' + name, entry);
}

void SharedLists::WriteList(const StoredListPlace& place, const Entries& entries) {
    for (const std::string& key : GetStore().SubKeys(GetPath(place)))
        GetStore().DeleteTree(GetPath(place) + '\\' + key);
    if (!place.countName.empty())
        DMEasyPersist::WriteDWORD(place.list, place.countName, static_cast<DWORD>(entries.size()), true);
    for (std::size_t index = 0; index < entries.size(); ++index) {
        const std::string key = place.countName.empty() ? entries[index].name : GetNumberedKey(place, index);
        GetStore().CreateKey(GetPath(place) + '\\' + key);
        for (const auto& [where, value] : entries[index].values) {
            const std::string path = GetPath(place) + '\\' + key + where.first;
            GetStore().CreateKey(path);
            GetStore().Write(path, where.second, value);
        }
    }
}
