#pragma once

#include "LumedraInfrastructure/Settings/RegistryKey.h"

#include <string>

// Access to one key of the settings and one value in it. Base of all persisters: each overrides Write and Read for the
// setting that it stores. Made for one operation and thrown away.
class DMRegistry {
public:
    static constexpr const char* defaultBasePath = "Software\\Velto Hamel Lumedra\\Velto Hamel Lumedra\\";

    // The sub-key may name several keys, parted by backslashes. Settings that are not per user are those of the
    // machine, which only administrators may write.
    DMRegistry(std::string subKey, std::string valueName, bool perUser);
    virtual ~DMRegistry() = default;

    // False, never an exception, when the registry refuses or has no such value.
    virtual bool Write() { return true; }
    virtual bool Read() { return true; }
    bool ReadOrLog(); // tells the log when there is nothing to read, or nothing that fits

    const std::string& GetSubKey() const { return subKey; }
    void SetBasePath(std::string path) { basePath = std::move(path); } // ends in a backslash
    std::string GetFullKeyPath() const { return basePath + subKey; }

    // The path is told from the base path. A missing key is created when it is to be written, never when it is read.
    bool OpenKey(const std::string& path, bool forWriting);
    void CloseKey() { key.Close(); }

    // A key below the own one, or the own one when the name is empty.
    bool KeyExists(const std::string& name = {});

    bool HasSubKeys() const;

    // A key below the base path, or the own one when the name is empty; with everything below it.
    bool DeleteKey(const std::string& name = {});
    bool DeleteValue(); // the one that the accessor names

    // For settings that cannot be read: moves the own key, with everything below it, to a free name beside it, so that
    // defaults can take its place and nothing is lost. Returns that name for the log; empty when it could not be done.
    std::string SetAside();

    // Why the last operation failed: platform::ERROR_ACCESS_DENIED and others; 0 after success.
    int GetLastResult() const { return lastResult; }

protected:
    // The value of the accessor's name, of one of the types that RegistryKey knows.
    template <class Value>
    bool WriteValue(const Value& value) {
        return OpenKey(subKey, true) && IsDone(key.Write(valueName, value));
    }
    template <class Value>
    bool ReadValue(Value& value) {
        return OpenKey(subKey, false) && IsDone(key.Read(valueName, value));
    }

    const std::string valueName;
    const bool perUser;

private:
    platform::RegistryRoot GetRoot() const;
    bool IsDone(int result); // keeps the result

    RegistryKey key;
    std::string subKey;
    std::string basePath = defaultBasePath;
    int lastResult = platform::ERROR_SUCCESS;
};
