#pragma once

#include "Platform/Settings/RegistryDatabase.h"

#include <atomic>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

namespace platform {

// A registry root kept in a file. A transaction works on a tree of its own, which takes the place of the common one
// when it has been saved; so reading never waits for a transaction.
class FileRegistryStore final : public RegistryStore {
public:
    FileRegistryStore(std::filesystem::path file, RegistryDatabase::Readers readers)
        : database(std::move(file), readers) {}

    bool KeyExists(std::string_view path) const override;
    int CreateKey(std::string_view path) override;
    int DeleteTree(std::string_view path) override;
    std::vector<std::string> SubKeys(std::string_view path) const override;

    int Read(std::string_view path, std::string_view name, RegistryValue& value) const override;
    int Write(std::string_view path, std::string_view name, const RegistryValue& value) override;
    int DeleteValue(std::string_view path, std::string_view name) override;
    std::vector<std::string> ValueNames(std::string_view path) const override;

    int CheckWritable() const override {
        return owner == std::this_thread::get_id() ? refusal : database.CheckWritable();
    }
    std::string GetFile() const override { return database.GetFile().string(); }
    std::string GetDamage() const override;

private:
    bool BeginReading() override;
    void EndReading() override;
    int Begin() override;
    int Commit() override;
    void Rollback() override;
    void End();
    template <typename Action>
    int Change(Action action);

    RegistryTree GetTree() const;

    // Held by the thread that has a transaction open. The members up to the blank line are that thread's.
    std::recursive_mutex transaction;
    RegistryTree working;
    std::vector<RegistryTree> starts; // the tree at the start of each nested transaction
    int refusal = ERROR_SUCCESS;

    std::atomic<std::thread::id> owner; // of the open transaction

    // Guards the members below. An open transaction has the database to itself; the saved tree then stays as it is.
    mutable std::mutex common;
    mutable RegistryDatabase database;
    mutable RegistryTree saved;
    std::map<std::thread::id, RegistryTree> read; // by threads that read one state
    bool isInTransaction = false;
};

} // namespace platform
