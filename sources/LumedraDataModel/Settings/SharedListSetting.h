#pragma once

#include "LumedraDataModel/Settings/FindByName.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Settings/RegistryKey.h"

// Base of the settings that keep a list of two parts: read-only entries belong to the machine, the others to the user.
// Several programs may have the list, and change it: saving exchanges only what was added, changed or removed here.
template <class Entry>
class SharedListSetting : public DMSetting {
public:
    using List = DMVectorManager<Entry>;
    using Entries = std::vector<Entry>;

    // Adds what is stored. Entries of the machine hide the user's of the same name. False when there is none then.
    bool Load() override {
        for (const bool perUser : {false, true}) {
            const auto taken = GetNames(list);
            for (const Entry& entry : Read(perUser))
                if (std::ranges::find(taken, entry.GetName()) == taken.end())
                    list.Add(std::make_unique<Entry>(entry));
        }
        lastSeen = CopyList();
        return list.GetCount() > 0;
    }

    // False when it failed. Only administrators change the entries of the machine; for others they stay as they were,
    // and that is no failure.
    [[nodiscard]] bool Save() override {
        // The machine first: an entry that has just become read-only must not get lost between the two.
        const int result = Save(false);
        if ((result != platform::ERROR_SUCCESS && result != platform::ERROR_ACCESS_DENIED) ||
            Save(true) != platform::ERROR_SUCCESS)
            return false;
        lastSeen = CopyList();
        return true;
    }

protected:
    // What the list was when it was last loaded or saved belongs to the list, as a setting lives for one of these only.
    SharedListSetting(std::string name, List& list, Entries& lastSeen)
        : DMSetting(std::move(name)), list(list), lastSeen(lastSeen) {}

    List& list;

    virtual Entries Read(bool perUser) const = 0;
    virtual int Write(bool perUser, Entries entries) = 0;

    // Entries are told apart by their names. One with a new name stays before those that follow it here: the first of a
    // list may count more than others.
    virtual Entries Merge(Entries former, Entries mine, Entries stored) const {
        const auto find = [](const Entries& entries, const Entry& entry) {
            return std::ranges::find(entries, entry.GetName(), &Entry::GetName);
        };
        const auto isUntouched = [&](const Entry& entry) {
            const auto known = find(former, entry);
            const auto own = find(mine, entry);
            return known == former.end() ? own == mine.end() : own != mine.end() && *own == *known;
        };
        Entries merged;
        for (const Entry& entry : stored) {
            if (isUntouched(entry))
                merged.push_back(entry);
            else if (const auto own = find(mine, entry); own != mine.end())
                merged.push_back(*own);
        }
        auto next = merged.end();
        for (auto own = mine.rbegin(); own != mine.rend(); ++own)
            if (const auto known = std::ranges::find(merged, own->GetName(), &Entry::GetName); known != merged.end())
                next = known;
            else if (!isUntouched(*own))
                next = merged.insert(next, *own);
        return merged;
    }

private:
    int Save(bool perUser) {
        platform::RegistryTransaction transaction(
            GetRegistryStore(perUser ? platform::RegistryRoot::CurrentUser : platform::RegistryRoot::LocalMachine));
        const Entries mine = Select(CopyList(), perUser), stored = Read(perUser);
        if (!stored.empty() && mine == Select(lastSeen, perUser)) // some of it may be damaged, and stays for a repair
            return platform::ERROR_SUCCESS;
        // Nothing is left of settings that were lost: then all is stored again.
        const int result = Write(perUser, stored.empty() ? mine : Merge(Select(lastSeen, perUser), mine, stored));
        return result == platform::ERROR_SUCCESS ? transaction.Commit() : result;
    }

    Entries CopyList() const {
        Entries copies;
        for (const auto& entry : list)
            copies.push_back(*entry);
        return copies;
    }

    static Entries Select(Entries entries, bool perUser) {
        std::erase_if(entries, [=](const Entry& entry) { return entry.IsReadOnly() == perUser; });
        return entries;
    }

    Entries& lastSeen;
};
