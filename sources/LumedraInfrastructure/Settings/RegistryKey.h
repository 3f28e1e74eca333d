#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <string>
#include <string_view>
#include <vector>

// One open key of the registry, with values by type. Every operation returns a result code: 0 when it was done,
// ERROR_INVALID_DATA when the stored value has another type.
class RegistryKey {
public:
    LONG Open(platform::RegistryRoot root, const std::string& path, bool forWriting); // the key must exist
    LONG Create(platform::RegistryRoot root, const std::string& path);                // with all keys above it
    void Close();

    LONG Read(std::string_view name, DWORD& value) const;
    LONG Read(std::string_view name, std::string& text) const;
    LONG Read(std::string_view name, std::vector<std::string>& texts) const; // empty ones are left out
    LONG Read(std::string_view name, std::vector<BYTE>& bytes) const;

    LONG Write(std::string_view name, DWORD value);
    LONG Write(std::string_view name, const std::string& text);
    LONG Write(std::string_view name, const std::vector<std::string>& texts); // empty ones are left out
    LONG Write(std::string_view name, const std::vector<BYTE>& bytes);

    LONG DeleteValue(std::string_view name);

private:
    LONG Read(std::string_view name, platform::RegistryType type, std::string& data) const;
    LONG Write(std::string_view name, platform::RegistryType type, std::string data);

    platform::RegistryStore* store = nullptr; // null while no key is open
    std::string path;
};

// The store of a root. Its damage, if it has any, is logged at the first call.
platform::RegistryStore& GetRegistryStore(platform::RegistryRoot root);
