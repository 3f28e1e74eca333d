#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryBoolean.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORDVector.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryFloat.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryFont.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryRect.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryString.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryStringVector.h"

namespace {

constexpr int longestList = 100000; // a stored count above it is damage
constexpr const char* nameOfElement = "Name";

platform::RegistryRoot GetRoot(bool perUser) {
    return perUser ? platform::RegistryRoot::CurrentUser : platform::RegistryRoot::LocalMachine;
}

} // namespace

int DMRegistryRecord::Save(const std::string& key, bool perUser, const Exchanger& exchange) {
    return Update(key, perUser, [&](DMRegistryRecord& record) {
        DMRegistry(key, {}, perUser).DeleteKey();
        exchange(record);
    });
}

int DMRegistryRecord::Update(const std::string& key, bool perUser, const Exchanger& exchange) {
    platform::RegistryTransaction transaction(GetRegistryStore(GetRoot(perUser)));
    int result = transaction.GetRefusal();
    if (result == platform::ERROR_SUCCESS) {
        DMRegistryRecord record(key, perUser, false);
        exchange(record);
        result = record.isComplete ? transaction.Commit() : platform::ERROR_WRITE_FAULT;
    }
    const bool isOrdinaryUser = !perUser && result == platform::ERROR_ACCESS_DENIED;
    if (result != platform::ERROR_SUCCESS)
        LogTrace(isOrdinaryUser ? LogLevel::Warn : LogLevel::Error,
                 "The settings under '" + key + "' could not be stored and stay as they were (error " +
                     std::to_string(result) + ").\n");
    return result;
}

bool DMRegistryRecord::Load(const std::string& key, bool perUser, const Exchanger& exchange) {
    const platform::RegistryReading reading(GetRegistryStore(GetRoot(perUser)));
    if (!DMRegistry(key, {}, perUser).KeyExists())
        return false;
    DMRegistryRecord record(key, perUser, true);
    exchange(record);
    return record.isComplete;
}

template <class Persister, class Setting, class Member>
bool DMRegistryRecord::ExchangeValue(const std::string& name, Member& member) {
    using Value = std::remove_cvref_t<decltype(std::declval<Setting>().GetValue())>;
    Setting setting(name, static_cast<Value>(member));
    Persister persister(key, setting, perUser);
    const bool isDone = isLoading ? persister.ReadOrLog() : persister.Write();
    if (isLoading && isDone)
        member = static_cast<Member>(setting.GetValue());
    isComplete &= isDone;
    return isDone;
}

bool DMRegistryRecord::Exchange(const std::string& name, bool& member) {
    return ExchangeValue<DMRegistryBoolean, DMBooleanSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, std::int32_t& member) {
    return ExchangeValue<DMRegistryDWORD, DMDWORDSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, DWORD& member) {
    return ExchangeValue<DMRegistryDWORD, DMDWORDSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, float& member) {
    return ExchangeValue<DMRegistryFloat, DMFloatSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, std::string& member) {
    return ExchangeValue<DMRegistryString, DMStringSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, std::vector<std::string>& member) {
    return ExchangeValue<DMRegistryStringVector, DMStringVectorSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, std::vector<DWORD>& member) {
    std::vector<DWORD> loaded;
    DMRegistryDWORDVector persister(key + '\\' + name, name, isLoading ? loaded : member, perUser);
    const bool isDone = isLoading ? persister.Read() : persister.Write();
    if (isLoading && isDone)
        member = std::move(loaded);
    else if (isLoading)
        LogDamage(name, "the list is not complete");
    isComplete &= isDone;
    return isDone;
}

bool DMRegistryRecord::Exchange(const std::string& name, RECT& member) {
    return ExchangeValue<DMRegistryRect, DMRectSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, LOGFONT& member) {
    return ExchangeValue<DMRegistryFont, DMFontSetting>(name, member);
}

bool DMRegistryRecord::Exchange(const std::string& name, std::int32_t& member, std::int32_t lowest,
                                std::int32_t highest) {
    std::int32_t number = member;
    if (!Exchange(name, number))
        return false;
    if (isLoading && (number < lowest || number > highest)) {
        LogDamage(name, std::to_string(number) + " is out of range");
        return false;
    }
    member = number;
    return true;
}

bool DMRegistryRecord::HasValue(const std::string& name) const {
    platform::RegistryValue value;
    return GetRegistryStore(GetRoot(perUser)).Read(DMRegistry::defaultBasePath + key, name, value) ==
           platform::ERROR_SUCCESS;
}

std::vector<std::string> DMRegistryRecord::GetKeyNames() const {
    return GetRegistryStore(GetRoot(perUser)).SubKeys(DMRegistry::defaultBasePath + key);
}

void DMRegistryRecord::ExchangeKey(const std::string& name, const Exchanger& exchange) {
    DMRegistryRecord record(key + '\\' + name, perUser, isLoading);
    exchange(record);
    isComplete &= record.isComplete;
}

void DMRegistryRecord::ExchangeList(const std::string& countName, int count, const ElementExchanger& exchange,
                                    ElementNamer getName) {
    if (isLoading)
        count = LoadCount(countName);
    else
        Exchange(countName, count);
    int missing = 0;
    for (int index = 0; index < count; ++index) {
        const std::string name = getName(index);
        if (isLoading && !DMRegistry(key + '\\' + name, {}, perUser).KeyExists())
            ++missing;
        else
            ExchangeKey(name, [&](DMRegistryRecord& element) { exchange(element, index); });
    }
    if (missing > 0)
        LogDamage(countName, std::to_string(missing) + " of " + std::to_string(count) + " are missing");
}

int DMRegistryRecord::LoadCount(const std::string& countName) {
    int count = 0;
    if (!Exchange(countName, count, 0, longestList))
        count = static_cast<int>(GetKeyNames().size());
    return count;
}

// A name that can be no key, or whose key is taken because keys do not tell capitals apart, is kept as a value.
void DMRegistryRecord::SaveNamedKey(const std::string& name, const Exchanger& exchange) {
    std::string keyName = name;
    std::ranges::replace(keyName, '\\', '/');
    while (keyName.empty() || DMRegistry(key + '\\' + keyName, {}, perUser).KeyExists())
        keyName += '_';
    ExchangeKey(keyName, [&](DMRegistryRecord& element) {
        std::string storedName = name;
        if (keyName != name)
            element.Exchange(nameOfElement, storedName);
        exchange(element);
    });
}

void DMRegistryRecord::LoadNamedKeys(const NamedExchanger& exchange) {
    for (const auto& keyName : GetKeyNames())
        ExchangeKey(keyName, [&](DMRegistryRecord& element) {
            std::string name = keyName;
            if (element.HasValue(nameOfElement))
                element.Exchange(nameOfElement, name);
            exchange(element, name);
        });
}

void DMRegistryRecord::LogDamage(const std::string& name, const std::string& damage) {
    isComplete = false;
    LogTrace(LogLevel::Error, "The setting '" + key + '\\' + name + "' is damaged: " + damage + ".\n");
}
