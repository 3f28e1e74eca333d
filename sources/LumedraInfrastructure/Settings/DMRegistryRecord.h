#pragma once

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/System/Types.h"

#include <functional>
#include <type_traits>

struct LOGFONT;
struct RECT;

// The values of one key of the registry. The same lines of code name them for saving and for loading:
//
//     record.Exchange("Port Number", port);
//
// What cannot be loaded is logged, and its member stays as it was.
class DMRegistryRecord {
public:
    using Exchanger = std::function<void(DMRegistryRecord& record)>;
    using ElementExchanger = std::function<void(DMRegistryRecord& element, int index)>;
    using NamedExchanger = std::function<void(DMRegistryRecord& element, const std::string& name)>;
    using ElementNamer = std::string (*)(int index);

    static std::string GetElementName(int index) { return std::to_string(index); }

    // Puts what the exchanger names in the place of everything that the key held. Whatever goes wrong, an exception
    // included, the key is then the old one. Returns the registry's code, 0 when all is stored.
    static int Save(const std::string& key, bool perUser, const Exchanger& exchange);
    // The same, but leaves what the exchanger does not name.
    static int Update(const std::string& key, bool perUser, const Exchanger& exchange);
    // False when there is no such key, or when some of its values could not be loaded.
    static bool Load(const std::string& key, bool perUser, const Exchanger& exchange);

    bool IsLoading() const { return isLoading; }
    const std::string& GetKey() const { return key; }

    // True when it is done.
    bool Exchange(const std::string& name, bool& member);
    bool Exchange(const std::string& name, std::int32_t& member);
    bool Exchange(const std::string& name, DWORD& member);
    bool Exchange(const std::string& name, float& member);
    bool Exchange(const std::string& name, std::string& member);
    bool Exchange(const std::string& name, std::vector<std::string>& member);
    bool Exchange(const std::string& name, std::vector<DWORD>& member);
    bool Exchange(const std::string& name, RECT& member);
    bool Exchange(const std::string& name, LOGFONT& member);

    // A loaded number must lie within the limits.
    bool Exchange(const std::string& name, std::int32_t& member, std::int32_t lowest, std::int32_t highest);
    template <class Enumeration>
    requires std::is_enum_v<Enumeration>
    bool Exchange(const std::string& name, Enumeration& member, Enumeration lowest, Enumeration highest) {
        auto number = static_cast<std::int32_t>(member);
        const bool isDone =
            Exchange(name, number, static_cast<std::int32_t>(lowest), static_cast<std::int32_t>(highest));
        member = static_cast<Enumeration>(number);
        return isDone;
    }

    // For values that may be missing, such as those that older settings lack. Their members then stay as they were.
    template <class Member, class... Limits>
    void ExchangeOptional(const std::string& name, Member& member, Limits... limits) {
        if (!isLoading || HasValue(name))
            Exchange(name, member, limits...);
    }

    // What the registry has at the moment.
    bool HasValue(const std::string& name) const;
    std::vector<std::string> GetKeyNames() const; // directly below this key

    // A key below this one. It is not created when the exchanger names no values.
    void ExchangeKey(const std::string& name, const Exchanger& exchange);
    // A list: a value with its length, and a key below this one for each element. Elements that are not there are
    // logged and left out; without a length, all that are there count.
    void ExchangeList(const std::string& countName, int count, const ElementExchanger& exchange,
                      ElementNamer getName = GetElementName);

    // The same for lists whose keys are named as their elements. They are loaded in the order of their names.
    void SaveNamedKey(const std::string& name, const Exchanger& exchange);
    void LoadNamedKeys(const NamedExchanger& exchange);

private:
    DMRegistryRecord(std::string key, bool perUser, bool isLoading)
        : key(std::move(key)), perUser(perUser), isLoading(isLoading) {}

    template <class Persister, class Setting, class Member>
    bool ExchangeValue(const std::string& name, Member& member);
    int LoadCount(const std::string& countName);
    void LogDamage(const std::string& name, const std::string& damage);

    const std::string key;
    const bool perUser;
    const bool isLoading;
    bool isComplete = true;
};
