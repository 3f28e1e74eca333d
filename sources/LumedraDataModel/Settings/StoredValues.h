#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <map>
#include <string>

using StoredValues = std::map<std::string, platform::RegistryValue>; // by their places

StoredValues ReadStoredValues(platform::RegistryRoot root, const std::string& key); // with those of all keys below it

// What the machine has stored under a key, as an administrator has last seen it here. Others may change it meanwhile.
class SeenMachineSettings {
public:
    explicit SeenMachineSettings(std::string key) : key(std::move(key)) { Remember(); }

    void Remember() { values = Read(); } // when it is loaded or has been stored
    bool HaveChanged() const { return Read() != values; }

private:
    StoredValues Read() const { return ReadStoredValues(platform::RegistryRoot::LocalMachine, key); }

    std::string key;
    StoredValues values;
};
