#pragma once

#include "Platform/Settings/RegistryTree.h"

#include <filesystem>
#include <memory>
#include <string>

struct sqlite3;

namespace platform {

class SqliteError;

// The file of one registry root. The first write makes it.
class RegistryDatabase {
public:
    enum class Readers { Owner, Everybody };

    RegistryDatabase(std::filesystem::path file, Readers readers) : file(std::move(file)), readers(readers) {}

    // Brings the tree up to date when the file has not been read yet or another process has changed it since. While
    // that process is still writing the tree stays as it is.
    void Refresh(RegistryTree& tree);

    // Keeps other processes from writing until Save or Unlock, and brings the tree up to date.
    int Lock(RegistryTree& tree);
    // Writes what differs between the two trees, all of it or nothing, and ends the lock.
    int Save(const RegistryTree& before, const RegistryTree& after);
    void Unlock();

    int CheckWritable() const;
    const std::filesystem::path& GetFile() const { return file; }

    // What was wrong with the file when it was first read, and where it is now; empty when all was well.
    const std::string& GetDamage() const { return damage; }

private:
    struct Close {
        void operator()(sqlite3* connection) const;
    };
    using Connection = std::unique_ptr<sqlite3, Close>;

    static Connection Open(const std::filesystem::path& path, const char* system);
    static Connection Connect(const std::filesystem::path& path);
    void Create() const;
    void RemoveNote() const;
    void Read(RegistryTree& tree);
    void ReadRepairedCopy(RegistryTree& tree);
    void HandleUnreadable(const SqliteError& error, RegistryTree& tree);
    bool SetAside(const SqliteError& error);
    bool HasMoved() const;

    const std::filesystem::path file;
    const Readers readers;
    Connection connection;
    std::uint32_t writes = 0; // changes with every write
    int version = 0;          // changes with the writes of other processes
    bool isRead = false;      // the tree holds what the file held
    bool isBroken = false;    // the file is of no more use to this process
    std::string damage;
};

} // namespace platform
