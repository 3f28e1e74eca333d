#include "Platform/Settings/RegistryDatabase.h"

#include "Platform/Settings/SqliteStatement.h"

#include <sqlite3.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

constexpr int applicationId = 0x4c756d65;           // "Lume": tells our files from those of other programs
constexpr int patience = 5000;                      // milliseconds to wait while another process writes
constexpr const char* lockFolders = "unix-dotfile"; // SQLite's name for locks that every file server has

constexpr std::chrono::minutes longestLock(1); // who has had such a one for longer has died

// A path ends at its last name; the keys below it are those that go on with a backslash, whose next letter is ']'.
constexpr const char* schema = "PRAGMA application_id = 0x4c756d65;"
                               "CREATE TABLE keys (path TEXT COLLATE NOCASE PRIMARY KEY) WITHOUT ROWID;"
                               "CREATE TABLE entries (path TEXT COLLATE NOCASE, name TEXT COLLATE NOCASE,"
                               " type INTEGER, data BLOB, PRIMARY KEY (path, name)) WITHOUT ROWID;";
constexpr const char* removeKeys = "DELETE FROM keys WHERE path = ?1 OR (path > ?1 || '\\' AND path < ?1 || ']')";
constexpr const char* removeEntries = "DELETE FROM entries WHERE path = ?1 OR (path > ?1 || '\\' AND path < ?1 || ']')";

// One statement, so that another process cannot write between the two tables.
constexpr const char* readAll = "SELECT path, '', 0, '' FROM keys UNION ALL SELECT path, name, type, data FROM entries";

int ToResult(const SqliteError& error) {
    switch (error.Code()) {
    case SQLITE_PERM:
    case SQLITE_READONLY:
    case SQLITE_CANTOPEN:
        return ERROR_ACCESS_DENIED;
    default:
        return ERROR_WRITE_FAULT;
    }
}

// The file itself is at fault, not the disk or the memory.
bool IsDamage(const SqliteError& error) {
    return error.Code() == SQLITE_NOTADB || error.Code() == SQLITE_CORRUPT || error.Code() == SQLITE_ERROR;
}

RegistryTree ReadTree(sqlite3* connection) {
    // In this order: another process may write it for the first time meanwhile.
    const bool isEmpty = ReadSqlNumber(connection, "SELECT count(*) FROM sqlite_master") == 0;
    const int id = ReadSqlNumber(connection, "PRAGMA application_id");
    if (isEmpty && id == 0)
        return {}; // made, but never written
    if (id != applicationId)
        throw SqliteError(SQLITE_NOTADB, "it belongs to another program");

    RegistryTree tree;
    RegistryTree::Key* key = nullptr;
    std::string path;
    SqliteStatement rows(connection, readAll);
    while (rows.Next()) {
        if (!key || path != rows.Bytes(0)) {
            path = rows.Bytes(0);
            key = &tree.Create(path);
        }
        RegistryValue value{static_cast<RegistryType>(rows.Number(2)), std::string(rows.Bytes(3))};
        if (IsWellFormed(value))
            key->values.emplace(rows.Bytes(1), std::move(value));
    }
    return tree;
}

// Every write to the file, also our own, changes these bytes of its header.
std::uint32_t CountWrites(sqlite3* connection) {
    std::uint32_t count = 0;
    sqlite3_file* file = nullptr;
    sqlite3_file_control(connection, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    if (file->pMethods->xRead(file, &count, sizeof count, 24) == SQLITE_IOERR_SHORT_READ)
        return 0; // still empty
    return count;
}

// Writes the difference between two trees.
class DifferenceWriter {
public:
    explicit DifferenceWriter(sqlite3* connection)
        : addKey(connection, "INSERT INTO keys VALUES (?1)"),
          removeKeys(connection, platform::removeKeys),
          removeEntries(connection, platform::removeEntries),
          setEntry(connection, "INSERT OR REPLACE INTO entries VALUES (?1, ?2, ?3, ?4)"),
          removeEntry(connection, "DELETE FROM entries WHERE path = ?1 AND name = ?2") {}

    void Write(const RegistryTree::Key& before, const RegistryTree::Key& after, const std::string& path) {
        if (&before == &after)
            return;
        WriteValues(before, after, path);
        const std::string prefix = path.empty() ? "" : path + '\\';
        for (const auto& [name, key] : before.keys) {
            if (!FindSame(after.keys, name)) {
                removeKeys.Bind(1, prefix + name).Run();
                removeEntries.Bind(1, prefix + name).Run();
            }
        }
        for (const auto& [name, key] : after.keys) {
            const auto* old = FindSame(before.keys, name);
            if (!old)
                addKey.Bind(1, prefix + name).Run();
            Write(old ? **old : none, *key, prefix + name);
        }
    }

private:
    void WriteValues(const RegistryTree::Key& before, const RegistryTree::Key& after, const std::string& path) {
        for (const auto& [name, value] : before.values) {
            if (!FindSame(after.values, name))
                removeEntry.Bind(1, path).Bind(2, name).Run();
        }
        for (const auto& [name, value] : after.values) {
            const auto* old = FindSame(before.values, name);
            if (!old || *old != value)
                setEntry.Bind(1, path)
                    .Bind(2, name)
                    .Bind(3, static_cast<int>(value.type))
                    .BindBytes(4, value.data)
                    .Run();
        }
    }

    // A name that is now spelled otherwise counts as another one.
    template <typename Map>
    static const typename Map::mapped_type* FindSame(const Map& map, const std::string& name) {
        const auto found = map.find(name);
        return found != map.end() && found->first == name ? &found->second : nullptr;
    }

    const RegistryTree::Key none;
    SqliteStatement addKey;
    SqliteStatement removeKeys;
    SqliteStatement removeEntries;
    SqliteStatement setEntry;
    SqliteStatement removeEntry;
};

bool MayWrite(const std::filesystem::path& path) {
    struct stat status = {};
    // What nobody may write is also closed to root, whom the system itself would let pass.
    return stat(path.c_str(), &status) == 0 && (status.st_mode & 0222) != 0 && euidaccess(path.c_str(), W_OK) == 0;
}

// Nobody can tell in a folder that the user may not enter.
bool MayExist(const std::filesystem::path& file) {
    std::error_code failure;
    return std::filesystem::exists(file, failure) || failure == std::errc::permission_denied;
}

// Some file servers know no locks. That looks like a file which is always in use; only the system's error tells it.
bool CanBeLocked(sqlite3* connection) {
    errno = 0;
    const int result = sqlite3_exec(connection, "SELECT 1 FROM sqlite_master", nullptr, nullptr, nullptr);
    return result != SQLITE_BUSY || errno != ENOLCK;
}

// Then a folder stands for the lock. It outlives a process that was killed, so a note beside it tells who has it.
bool HasLockFolder(sqlite3* connection) {
    sqlite3_vfs* system = nullptr;
    sqlite3_file_control(connection, "main", SQLITE_FCNTL_VFS_POINTER, &system);
    return system && std::string_view(system->zName) == lockFolders;
}

std::string LockOf(const std::filesystem::path& file) {
    return file.string() + ".lock";
}

std::string NoteOf(const std::filesystem::path& file) {
    return file.string() + ".lock-owner";
}

// Of this computer, since it was started. Names of computers may be the same.
std::string GetSystemId() {
    std::string id;
    std::ifstream("/proc/sys/kernel/random/boot_id") >> id;
    return id;
}

bool HasOwnerDied(const std::filesystem::path& file) {
    std::string system;
    pid_t process = 0;
    std::ifstream(NoteOf(file)) >> system >> process;
    return process > 0 && system == GetSystemId() && kill(process, 0) != 0 && errno == ESRCH;
}

// False when another process still may have it.
bool RemoveAbandonedLock(const std::filesystem::path& file) {
    std::error_code failure;
    const auto time = std::filesystem::last_write_time(LockOf(file), failure);
    if (failure)
        return true;
    if (time > std::filesystem::file_time_type::clock::now() - longestLock && !HasOwnerDied(file))
        return false;
    std::filesystem::remove(NoteOf(file), failure); // first, or it would count for whoever has the lock next
    std::filesystem::remove(LockOf(file), failure);
    return true;
}

// Without its settings the program would begin with the built-in ones.
void AwaitLock(const std::filesystem::path& file) {
    const auto end = std::chrono::steady_clock::now() + longestLock;
    while (!RemoveAbandonedLock(file) && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

std::string JournalOf(const std::string& file) {
    return file + "-journal";
}

std::string NameForDamaged(const std::string& file) {
    std::error_code ignored;
    for (int number = 1;; ++number) {
        const auto name = file + ".damaged-" + std::to_string(number);
        if (!std::filesystem::exists(name, ignored))
            return name;
    }
}

} // namespace

void RegistryDatabase::Close::operator()(sqlite3* connection) const {
    sqlite3_close(connection);
}

void RegistryDatabase::Refresh(RegistryTree& tree) {
    if (isBroken || (!connection && !MayExist(file)))
        return;
    try {
        if (!connection)
            connection = Connect(file);
        // Once there is something to go on with, reading waits for nobody.
        sqlite3_busy_timeout(connection.get(), isRead ? 0 : patience);
        Read(tree);
    } catch (const SqliteError& error) {
        HandleUnreadable(error, tree);
    }
}

int RegistryDatabase::Lock(RegistryTree& tree) {
    if (const int refused = CheckWritable())
        return refused;
    if (isBroken)
        return ERROR_WRITE_FAULT;
    try {
        if (HasMoved())
            connection.reset();
        if (!connection) {
            isRead = false;
            Create();
            connection = Connect(file);
        }
        const bool hasLockFolder = HasLockFolder(connection.get());
        if (hasLockFolder)
            RemoveAbandonedLock(file);
        sqlite3_busy_timeout(connection.get(), patience);
        ExecuteSql(connection.get(), "BEGIN IMMEDIATE");
        if (hasLockFolder)
            std::ofstream(NoteOf(file)) << GetSystemId() << ' ' << getpid();
        Read(tree);
        return ERROR_SUCCESS;
    } catch (const SqliteError& error) {
        Unlock();
        return ToResult(error);
    }
}

int RegistryDatabase::Save(const RegistryTree& before, const RegistryTree& after) {
    try {
        if (&before.Root() != &after.Root()) {
            if (ReadSqlNumber(connection.get(), "PRAGMA application_id") == 0)
                ExecuteSql(connection.get(), schema);
            DifferenceWriter(connection.get()).Write(before.Root(), after.Root(), "");
        }
        ExecuteSql(connection.get(), "COMMIT");
        RemoveNote();
        return ERROR_SUCCESS;
    } catch (const SqliteError& error) {
        Unlock();
        return ToResult(error);
    }
}

void RegistryDatabase::Unlock() {
    if (!connection || sqlite3_get_autocommit(connection.get()))
        return;
    sqlite3_exec(connection.get(), "ROLLBACK", nullptr, nullptr, nullptr);
    RemoveNote();
}

void RegistryDatabase::RemoveNote() const {
    std::error_code ignored;
    if (HasLockFolder(connection.get()))
        std::filesystem::remove(NoteOf(file), ignored);
}

int RegistryDatabase::CheckWritable() const {
    std::error_code ignored;
    if (std::filesystem::exists(file, ignored) && !MayWrite(file))
        return ERROR_ACCESS_DENIED;
    auto folder = file.parent_path();
    while (folder.has_relative_path() && !std::filesystem::exists(folder, ignored))
        folder = folder.parent_path();
    return MayWrite(folder) ? ERROR_SUCCESS : ERROR_ACCESS_DENIED;
}

RegistryDatabase::Connection RegistryDatabase::Open(const std::filesystem::path& path, const char* system) {
    sqlite3* opened = nullptr;
    const int result = sqlite3_open_v2(path.c_str(), &opened, SQLITE_OPEN_READWRITE, system);
    Connection connection(opened);
    if (result != SQLITE_OK)
        throw SqliteError(opened);
    return connection;
}

RegistryDatabase::Connection RegistryDatabase::Connect(const std::filesystem::path& path) {
    Connection connection = Open(path, nullptr);
    if (!CanBeLocked(connection.get())) {
        AwaitLock(path);
        connection = Open(path, lockFolders);
    }
    sqlite3_extended_result_codes(connection.get(), 1);
    sqlite3_busy_timeout(connection.get(), patience);
    // With this journal a write is on the disk, and not only complete, when it returns.
    ExecuteSql(connection.get(), "PRAGMA journal_mode = TRUNCATE");
    return connection;
}

void RegistryDatabase::Create() const {
    const bool isShared = readers == Readers::Everybody;
    std::error_code ignored;
    if (std::filesystem::create_directories(file.parent_path(), ignored))
        chmod(file.parent_path().c_str(), isShared ? 0755 : 0700);
    const mode_t mode = isShared ? 0644 : 0600;
    const int created = open(file.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, mode);
    if (created < 0)
        return; // it is there already, or opening it tells why not
    fchmod(created, mode);
    close(created);
}

void RegistryDatabase::Read(RegistryTree& tree) {
    // The exact question takes longer than all else in reading a setting, so it is only asked after a write.
    if (isRead && CountWrites(connection.get()) == writes)
        return;
    // The first question takes back what a process has left that was killed while it wrote, also its count.
    constexpr const char* getVersion = "PRAGMA data_version";
    ReadSqlNumber(connection.get(), getVersion);
    const auto count = CountWrites(connection.get());
    const int current = ReadSqlNumber(connection.get(), getVersion);
    if (!isRead || current != version)
        tree = ReadTree(connection.get());
    writes = count;
    version = current;
    isRead = true;
}

void RegistryDatabase::HandleUnreadable(const SqliteError& error, RegistryTree& tree) {
    if (error.Code() == SQLITE_BUSY)
        return; // another process is writing
    if (error.ExtendedCode() != SQLITE_READONLY_ROLLBACK)
        isBroken = isRead || !SetAside(error);
    else if (!isRead)
        ReadRepairedCopy(tree);
}

// A process died while it wrote, and only somebody who may write can put the file in order. Others repair a copy.
void RegistryDatabase::ReadRepairedCopy(RegistryTree& tree) {
    std::error_code ignored;
    auto folder = (std::filesystem::temp_directory_path(ignored) / "lumedra-XXXXXX").string();
    if (!mkdtemp(folder.data()))
        return;
    const auto copy = folder + "/settings.db";
    for (const auto& [from, to] : {std::pair(file.string(), copy), std::pair(JournalOf(file), JournalOf(copy))}) {
        std::filesystem::copy_file(from, to, ignored);
        std::filesystem::permissions(to, std::filesystem::perms::owner_all, ignored);
    }
    try {
        tree = ReadTree(Connect(copy).get());
        isRead = true;
    } catch (const SqliteError& error) {
        isBroken = !SetAside(error);
    }
    std::filesystem::remove_all(folder, ignored);
}

bool RegistryDatabase::SetAside(const SqliteError& error) {
    connection.reset();
    std::error_code failure;
    const auto kept = NameForDamaged(file);
    const bool isForbidden = euidaccess(file.c_str(), R_OK) != 0;
    const bool isDamaged = IsDamage(error) || isForbidden;
    if (isDamaged) {
        std::filesystem::rename(JournalOf(file), JournalOf(kept), failure); // as a rule there is none
        std::filesystem::rename(file, kept, failure);
    }
    const bool isKept = isDamaged && !failure;
    damage = "The settings in " + file.string() +
             " cannot be read: " + (isForbidden ? "the file may belong to another user" : error.what()) + ". " +
             (isKept ? "The file is kept as " + kept + "." : "The file stays as it is, and no settings can be saved.");
    return isKept;
}

bool RegistryDatabase::HasMoved() const {
    int moved = 0;
    if (connection)
        sqlite3_file_control(connection.get(), "main", SQLITE_FCNTL_HAS_MOVED, &moved);
    return moved != 0;
}

} // namespace platform
