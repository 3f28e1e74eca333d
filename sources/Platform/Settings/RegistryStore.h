#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

enum class RegistryRoot {
    CurrentUser, // HKEY_CURRENT_USER: a file below the user's configuration folder
    LocalMachine // HKEY_LOCAL_MACHINE: a file that only administrators may write
};

enum class RegistryType : std::uint32_t { String = 1, Binary = 3, Dword = 4, MultiString = 7 };

// Result codes, with the numbers that settings code reports and compares.
inline constexpr int ERROR_SUCCESS = 0;
inline constexpr int ERROR_FILE_NOT_FOUND = 2;
inline constexpr int ERROR_ACCESS_DENIED = 5;
inline constexpr int ERROR_INVALID_DATA = 13;
inline constexpr int ERROR_WRITE_FAULT = 29; // the disk is full or broken

struct RegistryValue {
    RegistryType type = RegistryType::String;
    // Dword: four bytes, lowest first. String: the text without an end mark. MultiString: each text with its NUL.
    std::string data;

    bool operator==(const RegistryValue&) const = default;
};

// A tree of keys with typed values. Key paths are parted by backslashes; names of keys and values match in any case
// and keep the spelling they were first written with. Everything is read from memory, which follows what other
// processes write. A write is on disk when it returns 0, unless a RegistryTransaction is open. All operations may be
// called from any thread, also before main and while the program ends.
class RegistryStore {
public:
    static RegistryStore& Of(RegistryRoot root);

    virtual ~RegistryStore() = default;

    virtual bool KeyExists(std::string_view path) const = 0;
    virtual int CreateKey(std::string_view path) = 0;  // with all keys above it
    virtual int DeleteTree(std::string_view path) = 0; // the key and everything below it
    virtual std::vector<std::string> SubKeys(std::string_view path) const = 0;

    virtual int Read(std::string_view path, std::string_view name, RegistryValue& value) const = 0;
    virtual int Write(std::string_view path, std::string_view name, const RegistryValue& value) = 0; // key must exist
    virtual int DeleteValue(std::string_view path, std::string_view name) = 0;
    virtual std::vector<std::string> ValueNames(std::string_view path) const = 0;

    // 0 when this process may write here, else ERROR_ACCESS_DENIED.
    virtual int CheckWritable() const = 0;
    virtual std::string GetFile() const = 0; // in which it is kept

    // A file that could not be read at the start of the program is kept under another name, and the store begins
    // empty. This tells what happened, for the log and the user; it is empty when all was well.
    virtual std::string GetDamage() const = 0;

private:
    friend class RegistryReading;
    virtual bool BeginReading() = 0;
    virtual void EndReading() = 0;

    friend class RegistryTransaction;
    virtual int Begin() = 0;
    virtual int Commit() = 0;
    virtual void Rollback() = 0;
};

// Until its end this thread reads one state of the store, whatever others write meanwhile, and does so much faster than
// by single reads. Nobody has to wait for it, nor does it wait for others.
class RegistryReading {
public:
    explicit RegistryReading(RegistryStore& store) : store(store), isOutermost(store.BeginReading()) {}
    ~RegistryReading() {
        if (isOutermost)
            store.EndReading();
    }
    RegistryReading(const RegistryReading&) = delete;
    RegistryReading& operator=(const RegistryReading&) = delete;

private:
    RegistryStore& store;
    const bool isOutermost;
};

// Makes all writes of this thread to one store, from construction to Commit, happen together or not at all.
// Destroyed without Commit, also by an exception, it leaves the store as it was. Transactions nest: the outermost
// decides. Until its end this thread also reads one state of the store. Others who want to write wait for the end: be
// brief, and ask the user nothing meanwhile.
class RegistryTransaction {
public:
    explicit RegistryTransaction(RegistryRoot root) : RegistryTransaction(RegistryStore::Of(root)) {}
    explicit RegistryTransaction(RegistryStore& store) : store(store), refusal(store.Begin()) {}
    ~RegistryTransaction() {
        if (isOpen)
            store.Rollback();
    }
    RegistryTransaction(const RegistryTransaction&) = delete;
    RegistryTransaction& operator=(const RegistryTransaction&) = delete;

    // 0 when writes are possible, else what they and Commit return.
    int GetRefusal() const { return refusal; }

    int Commit() {
        if (refusal != ERROR_SUCCESS)
            return refusal;
        isOpen = false;
        return store.Commit();
    }

private:
    RegistryStore& store;
    const int refusal;
    bool isOpen = true;
};

} // namespace platform
