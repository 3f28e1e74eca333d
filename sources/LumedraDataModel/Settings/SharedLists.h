#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

// Where the user's settings keep a list: each entry has a key of its own below that of the list.
struct StoredListPlace {
    std::string list;
    std::string countName; // empty when the keys have the names of the entries, else these are numbered
    std::string keyPrefix; // before the number
    std::string nameOfName;
    std::string nameOfReference; // by which entries of the later lists name the key of one of these
    std::size_t digits = 1;      // that the number in a key has at least
};

// Lists that are stored together. The user may have them open at several workstations that share his home: what he has
// added, changed and removed at the others stays when they are stored here, where it is seen from the next start on.
class SharedLists {
public:
    explicit SharedLists(std::vector<StoredListPlace> places) : places(std::move(places)) {}

    void Remember() { lastSeen = Read(); } // when they have been loaded
    // The function stores them as they are known here, and answers whether it could.
    [[nodiscard]] bool Save(const std::function<bool()>& store);

private:
    struct Entry {
        const std::string& GetName() const { return name; }
        bool operator==(const Entry&) const = default;

        std::string name;
        std::map<std::pair<std::string, std::string>, platform::RegistryValue> values; // by key below it, and name
    };
    using Entries = std::vector<Entry>;

    std::vector<Entries> Read() const; // references are names, not keys
    void Write(std::vector<Entries> lists) const;
    void ExchangeReferences(std::vector<Entries>& lists, bool toNames) const;
    static Entries ReadList(const StoredListPlace& place);
    static void WriteList(const StoredListPlace& place, const Entries& entries);
    static void ReadValues(const std::string& path, const std::string& below, Entry& entry);
    static std::vector<std::string> GetCommonNames(const Entries& entries, const Entries& others);
    static Entries Merge(const Entries& lastSeen, const Entries& own, const Entries& stored);
    static void KeepUsed(const StoredListPlace& place, const Entries& known, const std::vector<Entries>& users,
                         Entries& merged);

    const std::vector<StoredListPlace> places;
    std::vector<Entries> lastSeen = std::vector<Entries>(places.size());
};
