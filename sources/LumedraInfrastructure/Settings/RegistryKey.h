#pragma once

#include "Platform/Settings/RegistryStore.h"
#include "Platform/System/Types.h"

#include <string>
#include <string_view>
#include <vector>

// One open key of the registry, with values by type. Every operation returns a result code: 0 when it was done,
// ERROR_INVALID_DATA when the stored value has another type.
class RegistryKey {
public:
    int Open(platform::RegistryRoot root, const std::string& path, bool forWriting); // the key must exist
    int Create(platform::RegistryRoot root, const std::string& path);                // with all keys above it
    void Close();

    int Read(std::string_view name, DWORD& value) const;
    int Read(std::string_view name, std::string& text) const;
    int Read(std::string_view name, std::vector<std::string>& texts) const; // empty ones are left out
    int Read(std::string_view name, std::vector<BYTE>& bytes) const;

    int Write(std::string_view name, DWORD value);
    int Write(std::string_view name, const std::string& text);
    int Write(std::string_view name, const std::vector<std::string>& texts); // empty ones are left out
    int Write(std::string_view name, const std::vector<BYTE>& bytes);

    int DeleteValue(std::string_view name);

private:
    int Read(std::string_view name, platform::RegistryType type, std::string& data) const;
    int Write(std::string_view name, platform::RegistryType type, std::string data);

    platform::RegistryStore* store = nullptr; // null while no key is open
    std::string path;
};

// The store of a root. Its damage, if it has any, is logged at the first call.
platform::RegistryStore& GetRegistryStore(platform::RegistryRoot root);
