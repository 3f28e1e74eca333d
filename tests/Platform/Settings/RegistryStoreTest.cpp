#include "Platform/Settings/RegistryStore.h"

#include "Platform/Settings/FileRegistryStore.h"
#include "Support/Sandbox.h"

#include <sqlite3.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <linux/capability.h>
#include <set>
#include <stdexcept>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using platform::ERROR_ACCESS_DENIED;
using platform::ERROR_FILE_NOT_FOUND;
using platform::ERROR_INVALID_DATA;
using platform::ERROR_SUCCESS;
using platform::FileRegistryStore;
using platform::RegistryTransaction;
using platform::RegistryType;
using platform::RegistryValue;
using Readers = platform::RegistryDatabase::Readers;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

RegistryValue Text(const std::string& text) {
    return {RegistryType::String, text};
}

const int writtenBeforeMain = [] {
    RegistryTransaction both(platform::RegistryRoot::CurrentUser);
    platform::RegistryStore::Of(platform::RegistryRoot::LocalMachine).CreateKey("Machine");
    platform::RegistryStore::Of(platform::RegistryRoot::CurrentUser).CreateKey("User");
    return both.Commit();
}();

class RegistryStore : public testing::Test {
protected:
    // A store as another process, or the next start of the program, sees it.
    FileRegistryStore Open() const { return {file, Readers::Everybody}; }

    void AllowWriting(bool allow) const {
        using std::filesystem::perm_options;
        const auto change = allow ? perm_options::add : perm_options::remove;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            std::filesystem::permissions(entry, std::filesystem::perms::owner_write, change);
        std::filesystem::permissions(folder, std::filesystem::perms::owner_write, change);
    }

    static std::string ReadText(const platform::RegistryStore& store, const char* path, const char* name) {
        RegistryValue value;
        return store.Read(path, name, value) == ERROR_SUCCESS ? value.data : "-";
    }

    const std::filesystem::path folder =
        test::SandboxFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
    const std::filesystem::path file = folder / "settings.db";
};

constexpr uid_t nobody = 65534;

// Runs the action in a process of its own, which it may end as it likes.
pid_t Start(const std::function<void()>& action) {
    const pid_t child = fork();
    if (child == 0) {
        action();
        _exit(testing::Test::HasFailure() ? 1 : 0);
    }
    return child;
}

// The same for a user who may only use what is open to all.
pid_t StartAsOrdinaryUser(const std::function<void()>& action) {
    std::filesystem::permissions(test::SandboxFolder(), std::filesystem::perms::others_exec,
                                 std::filesystem::perm_options::add);
    return Start([&] {
        if (getuid() == 0) {
            ASSERT_EQ(setgid(nobody) + setuid(nobody), 0);
        }
        // In the sandbox everybody has the powers of root over their own files.
        __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
        __user_cap_data_struct noPowers[2]{};
        ASSERT_EQ(syscall(SYS_capset, &header, noPowers), 0);
        action();
    });
}

int WaitFor(pid_t child) {
    int status = 0;
    waitpid(child, &status, 0);
    return status;
}

TEST_F(RegistryStore, ServesStaticConstructorsAndHasAFileForEachRoot) {
    EXPECT_EQ(writtenBeforeMain, ERROR_SUCCESS);
    const auto user = test::SandboxFolder() / "home/.config/lumedra/user-settings.db";
    const auto machine = test::SandboxFolder() / "system/machine-settings.db";
    EXPECT_THAT(FileRegistryStore(user, Readers::Owner).SubKeys(""), Contains("User"));
    EXPECT_THAT(FileRegistryStore(machine, Readers::Everybody).SubKeys(""), Contains("Machine"));
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(user).permissions(), perms::owner_read | perms::owner_write);
    EXPECT_EQ(std::filesystem::status(machine).permissions() & perms::others_all, perms::others_read);
}

TEST_F(RegistryStore, KeepsTypesAndSpellingAndFindsNamesInAnyCase) {
    const RegistryValue number{RegistryType::Dword, {"\x01\x00\x00\x80", 4}};
    const RegistryValue texts{RegistryType::MultiString, {"One\0Two\0", 8}};
    const RegistryValue bytes{RegistryType::Binary, {"\0\xff\0", 3}};
    {
        auto store = Open();
        ASSERT_EQ(store.CreateKey("Software\\Lumedra\\Protokolle \u00dcbersicht\\"), ERROR_SUCCESS);
        for (const auto& [name, value] :
             {std::pair("Number", number), {"Texts", texts}, {"Bytes", bytes}, {"", Text("")}})
            ASSERT_EQ(store.Write("SOFTWARE\\lumedra\\protokolle \u00fcbersicht", name, value), ERROR_SUCCESS);
        ASSERT_EQ(store.Write("Software\\Lumedra\\Protokolle \u00dcbersicht", "NUMBER", number), ERROR_SUCCESS);
    }
    const auto store = Open();
    const auto* path = "software\\LUMEDRA\\PROTOKOLLE \u00dcBERSICHT";
    EXPECT_THAT(store.SubKeys("software\\lumedra"), ElementsAre("Protokolle \u00dcbersicht"));
    EXPECT_THAT(store.ValueNames(path), ElementsAre("", "Bytes", "Number", "Texts"));
    for (const auto& [name, value] :
         {std::pair("nUMBER", number), {"TEXTS", texts}, {"bytes", bytes}, {"", Text("")}}) {
        RegistryValue read;
        EXPECT_EQ(store.Read(path, name, read), ERROR_SUCCESS) << name;
        EXPECT_EQ(read, value) << name;
    }
}

int RefuseLock(int /*file*/, int /*command*/, ...) {
    errno = ENOLCK;
    return -1;
}

TEST_F(RegistryStore, WorksWhereTheFileServerHasNoLocks) {
    sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
    system->xSetSystemCall(system, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(RefuseLock));
    const auto abandoned = file.string() + ".lock"; // by a process that was killed
    std::filesystem::create_directories(abandoned);
    std::filesystem::last_write_time(abandoned, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    auto store = Open();
    EXPECT_EQ(store.CreateKey("Key"), ERROR_SUCCESS);
    EXPECT_EQ(store.Write("Key", "Name", Text("here")), ERROR_SUCCESS);
    const auto other = Open();
    EXPECT_EQ(ReadText(other, "Key", "Name"), "here");
    EXPECT_EQ(store.Write("Key", "Name", Text("again")), ERROR_SUCCESS);
    EXPECT_EQ(ReadText(other, "Key", "Name"), "again");

    const pid_t writer = Start([&] {
        auto itsStore = Open();
        const RegistryTransaction transaction(itsStore);
        pause();
    });
    while (!std::filesystem::exists(file.string() + ".lock-owner"))
        std::this_thread::yield();
    std::this_thread::sleep_for(std::chrono::milliseconds(50)); // until the note is written
    ::kill(writer, SIGKILL);
    WaitFor(writer);
    EXPECT_TRUE(std::filesystem::exists(abandoned));
    EXPECT_EQ(ReadText(Open(), "Key", "Name"), "again");
    EXPECT_EQ(store.Write("Key", "Name", Text("after")), ERROR_SUCCESS);
    system->xSetSystemCall(system, "fcntl", nullptr);
}

TEST_F(RegistryStore, TellsWhyNothingWasDone) {
    auto store = Open();
    RegistryValue value;
    EXPECT_EQ(store.Write("Missing", "Name", Text("x")), ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(store.KeyExists("Missing"));
    ASSERT_EQ(store.CreateKey("Key"), ERROR_SUCCESS);
    EXPECT_EQ(store.Read("Key", "Name", value), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(store.DeleteValue("Key", "Name"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(store.DeleteTree("Key\\Below"), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(store.Write("Key", "Name", {RegistryType::Dword, "abc"}), ERROR_INVALID_DATA);
}

TEST_F(RegistryStore, DeletesATreeAndNothingBesideIt) {
    {
        auto store = Open();
        for (const char* key : {"Tree\\A\\B", "Tree 2", "Tree2\\C", "Tre"}) {
            ASSERT_EQ(store.CreateKey(key), ERROR_SUCCESS);
            ASSERT_EQ(store.Write(key, "Name", Text(key)), ERROR_SUCCESS);
        }
        ASSERT_EQ(store.DeleteTree("tree"), ERROR_SUCCESS);
    }
    auto store = Open();
    EXPECT_THAT(store.SubKeys(""), ElementsAre("Tre", "Tree 2", "Tree2"));
    EXPECT_EQ(ReadText(store, "Tree2\\C", "Name"), "Tree2\\C");
    ASSERT_EQ(store.CreateKey("Tree\\A\\B"), ERROR_SUCCESS);
    EXPECT_THAT(store.ValueNames("Tree\\A\\B"), IsEmpty());
}

TEST_F(RegistryStore, LeavesNoTraceOfATransactionThatThrows) {
    auto store = Open();
    ASSERT_EQ(store.CreateKey("Key"), ERROR_SUCCESS);
    ASSERT_EQ(store.Write("Key", "Name", Text("old")), ERROR_SUCCESS);
    try {
        RegistryTransaction outer(store);
        store.DeleteTree("Key");
        store.CreateKey("Key\\New");
        RegistryTransaction inner(store);
        store.Write("Key", "Name", Text("new"));
        EXPECT_EQ(inner.Commit(), ERROR_SUCCESS);
        EXPECT_EQ(ReadText(store, "Key", "Name"), "new");
        throw std::runtime_error("in the middle");
    } catch (const std::runtime_error&) {
    }
    const auto reopened = Open();
    for (const FileRegistryStore* seen : {&std::as_const(store), &reopened}) {
        EXPECT_EQ(ReadText(*seen, "Key", "Name"), "old");
        EXPECT_THAT(seen->SubKeys("Key"), IsEmpty());
    }
}

TEST_F(RegistryStore, UndoesOnlyTheInnerTransactionThatWasNotCommitted) {
    {
        auto store = Open();
        RegistryTransaction outer(store);
        store.CreateKey("Kept");
        {
            RegistryTransaction inner(store);
            store.CreateKey("Dropped");
        }
        EXPECT_EQ(outer.Commit(), ERROR_SUCCESS);
    }
    EXPECT_THAT(Open().SubKeys(""), ElementsAre("Kept"));
}

TEST_F(RegistryStore, ShowsOtherThreadsAndProcessesNothingBeforeTheCommit) {
    auto store = Open();
    auto other = Open(); // its own connection, as in another process
    ASSERT_EQ(store.CreateKey("Key"), ERROR_SUCCESS);
    ASSERT_EQ(store.Write("Key", "Name", Text("old")), ERROR_SUCCESS);
    const auto readInThread = [&] {
        std::string text;
        std::thread([&] { text = ReadText(store, "Key", "Name"); }).join();
        return text;
    };
    EXPECT_EQ(ReadText(other, "Key", "Name"), "old");
    {
        RegistryTransaction change(store);
        store.Write("Key", "Name", Text("new"));
        EXPECT_EQ(readInThread(), "old");
        EXPECT_EQ(ReadText(other, "Key", "Name"), "old");
        EXPECT_EQ(change.Commit(), ERROR_SUCCESS);
    }
    EXPECT_EQ(readInThread(), "new");
    EXPECT_EQ(ReadText(other, "Key", "Name"), "new");

    // What the other one writes on this basis loses nothing, and comes back here.
    ASSERT_EQ(other.Write("Key", "Other", Text("theirs")), ERROR_SUCCESS);
    EXPECT_EQ(ReadText(store, "Key", "Other"), "theirs");
    EXPECT_EQ(ReadText(store, "Key", "Name"), "new");
}

TEST_F(RegistryStore, ReadsOneStateWhileAnotherProcessHoldsItsLock) {
    auto store = Open(), other = Open();
    ASSERT_EQ(store.CreateKey("Key"), ERROR_SUCCESS);
    ASSERT_EQ(store.Write("Key", "Name", Text("old")), ERROR_SUCCESS);
    {
        RegistryTransaction change(other);
        other.Write("Key", "Name", Text("new"));
        const auto start = std::chrono::steady_clock::now();
        const platform::RegistryReading reading(store);
        {
            const platform::RegistryReading inner(store);
            EXPECT_EQ(ReadText(store, "Key", "Name"), "old");
        }
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2)); // a writer waits for five
        EXPECT_EQ(change.Commit(), ERROR_SUCCESS);
        EXPECT_EQ(ReadText(store, "Key", "Name"), "old");
    }
    EXPECT_EQ(ReadText(store, "Key", "Name"), "new");
}

// 200 keys of 10 values, all with the same text.
void SaveTree(platform::RegistryStore& store, const std::string& text) {
    RegistryTransaction save(store);
    store.DeleteTree("Tree");
    for (int key = 0; key < 200; ++key) {
        const auto path = "Tree\\" + std::to_string(key);
        ASSERT_EQ(store.CreateKey(path), ERROR_SUCCESS);
        for (int value = 0; value < 10; ++value)
            ASSERT_EQ(store.Write(path, std::to_string(value), Text(text)), ERROR_SUCCESS);
    }
    ASSERT_EQ(save.Commit(), ERROR_SUCCESS);
}

// The text of all values of the tree; a failure when they differ or some are missing.
std::string ReadTree(const platform::RegistryStore& store) {
    std::set<std::string> texts;
    int count = 0;
    for (const auto& key : store.SubKeys("Tree")) {
        for (const auto& name : store.ValueNames("Tree\\" + key)) {
            RegistryValue value;
            EXPECT_EQ(store.Read("Tree\\" + key, name, value), ERROR_SUCCESS);
            texts.insert(value.data);
            ++count;
        }
    }
    EXPECT_EQ(count, 2000);
    EXPECT_EQ(texts.size(), 1u);
    return texts.empty() ? "" : *texts.begin();
}

TEST_F(RegistryStore, SeveralProcessesMayWriteTheFirstSettings) {
    for (int round = 0; round < 100; ++round) {
        std::filesystem::remove_all(file.parent_path());
        std::vector<pid_t> writers;
        for (const std::string key : {"A", "B", "C", "D"})
            writers.push_back(Start([&] { EXPECT_EQ(Open().CreateKey(key), ERROR_SUCCESS); }));
        std::ranges::for_each(writers, WaitFor);
        ASSERT_THAT(Open().SubKeys(""), testing::ElementsAre("A", "B", "C", "D"));
    }
}

TEST_F(RegistryStore, KeepsTheOldOrTheNewTreeWhenTheProcessIsKilledWhileSaving) {
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Owner), "0");
    const auto duration = Clock::now() - start;

    constexpr int kills = 30;
    std::string present = "0";
    for (int kill = 1; kill <= kills; ++kill) {
        const auto next = std::to_string(kill);
        const pid_t child = Start([&] {
            auto store = Open();
            SaveTree(store, next);
            pause();
        });
        std::this_thread::sleep_for(duration * kill / kills);
        ::kill(child, SIGKILL);
        WaitFor(child);
        const auto found = ReadTree(Open());
        EXPECT_TRUE(found == present || found == next) << found;
        present = found;
    }
}

TEST_F(RegistryStore, RefusesOrdinaryUsersButLetsThemRead) {
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Everybody), "machine");
    AllowWriting(false);
    const pid_t user = StartAsOrdinaryUser([&] {
        auto store = Open();
        EXPECT_EQ(ReadTree(store), "machine");
        EXPECT_EQ(store.CheckWritable(), ERROR_ACCESS_DENIED);
        EXPECT_EQ(store.Write("Tree\\1", "1", Text("mine")), ERROR_ACCESS_DENIED);
        EXPECT_EQ(store.CreateKey("New"), ERROR_ACCESS_DENIED);
        EXPECT_EQ(store.DeleteTree("Tree"), ERROR_ACCESS_DENIED);
        RegistryTransaction change(store);
        EXPECT_EQ(store.Write("Tree\\1", "1", Text("mine")), ERROR_ACCESS_DENIED);
        EXPECT_EQ(change.Commit(), ERROR_ACCESS_DENIED);
        EXPECT_EQ(ReadTree(store), "machine");
    });
    EXPECT_EQ(WaitFor(user), 0);
    AllowWriting(true);
    EXPECT_EQ(ReadTree(Open()), "machine");
}

TEST_F(RegistryStore, BeginsAnewWhenTheUserMayNotReadTheFile) {
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Owner), "somebody else's");
    std::filesystem::permissions(file, std::filesystem::perms::none);
    if (getuid() == 0) {
        ASSERT_EQ(chown(folder.c_str(), nobody, nobody), 0);
    }
    const pid_t user = StartAsOrdinaryUser([&] {
        auto store = Open();
        EXPECT_THAT(store.GetDamage(),
                    testing::AllOf(testing::HasSubstr("another user"), testing::HasSubstr(".damaged-1")));
        SaveTree(store, "mine");
    });
    EXPECT_EQ(WaitFor(user), 0);
    EXPECT_EQ(ReadTree(Open()), "mine");
}

TEST_F(RegistryStore, TellsThatTheUserMayNotEnterItsFolder) {
    using std::filesystem::perms;
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Everybody), "somebody else's");
    std::filesystem::permissions(folder, perms::none);
    const pid_t user = StartAsOrdinaryUser([&] {
        auto store = Open();
        EXPECT_EQ(ReadText(store, "Tree\\1", "1"), "-");
        EXPECT_THAT(store.GetDamage(), testing::HasSubstr(file.string() + " cannot be read"));
        EXPECT_EQ(store.CheckWritable(), ERROR_ACCESS_DENIED);
    });
    EXPECT_EQ(WaitFor(user), 0);
    std::filesystem::permissions(folder, perms::owner_all);
    EXPECT_EQ(ReadTree(Open()), "somebody else's");
}

std::string ReadFile(const std::filesystem::path& path) {
    std::ifstream stream(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

// The journal counts from when its first byte is set until it is emptied.
bool JournalCounts(const std::filesystem::path& file) {
    return ReadFile(file.string() + "-journal").substr(0, 1) > std::string(1, '\0');
}

// It dies when its changes stand in the file, but the journal still counts.
void KillWriterBeforeItsEnd(const std::filesystem::path& file) {
    const pid_t writer = Start([&] {
        static const sqlite3_vfs* const system = sqlite3_vfs_find(nullptr);
        static sqlite3_vfs deadly = *system;
        static sqlite3_io_methods methods;
        deadly.zName = "deadly";
        deadly.xOpen = [](sqlite3_vfs*, sqlite3_filename name, sqlite3_file* opened, int flags, int* actualFlags) {
            const int result = system->xOpen(const_cast<sqlite3_vfs*>(system), name, opened, flags, actualFlags);
            if (result == SQLITE_OK && (flags & SQLITE_OPEN_MAIN_DB)) {
                methods = *opened->pMethods;
                methods.xSync = [](sqlite3_file*, int) { return ::kill(getpid(), SIGKILL); };
                opened->pMethods = &methods;
            }
            return result;
        };
        sqlite3_vfs_register(&deadly, 1);
        FileRegistryStore store(file, Readers::Everybody);
        SaveTree(store, "lost");
    });
    WaitFor(writer);
    ASSERT_TRUE(JournalCounts(file));
}

TEST_F(RegistryStore, HearsOfWhatIsWrittenAfterAWriterWasKilled) {
    const auto running = Open();
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Everybody), "old");
    ReadTree(running);
    KillWriterBeforeItsEnd(file);
    EXPECT_TRUE(running.KeyExists("Tree"));
    ASSERT_EQ(Open().Write("Tree\\0", "0", Text("new")), ERROR_SUCCESS);
    EXPECT_EQ(ReadText(running, "Tree\\0", "0"), "new");
}

TEST_F(RegistryStore, RepairsACopyForThoseWhoMayNotWriteAfterAWriterWasKilled) {
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Everybody), "old");
    KillWriterBeforeItsEnd(file);
    AllowWriting(false);
    const pid_t reader = StartAsOrdinaryUser([&] {
        const auto store = Open();
        EXPECT_NE(ReadTree(store), "");
        EXPECT_EQ(store.GetDamage(), "");
    });
    EXPECT_EQ(WaitFor(reader), 0);
    AllowWriting(true);
    EXPECT_TRUE(JournalCounts(file));
    EXPECT_NE(ReadTree(Open()), "");
    EXPECT_FALSE(JournalCounts(file));
}

TEST_F(RegistryStore, SetsAnUnreadableFileAsideAndBeginsAnew) {
    SaveTree(*std::make_unique<FileRegistryStore>(file, Readers::Owner), "good");
    const auto good = ReadFile(file);
    auto overwritten = good;
    overwritten.replace(overwritten.size() / 2, 8192, 8192, 'x');
    auto foreign = good;
    foreign.replace(68, 4, "SOME"); // the application's mark

    int number = 0;
    for (const auto& bytes : {std::string("[Settings]\nName=1\n"), good.substr(0, good.size() / 2), good.substr(0, 700),
                              overwritten, foreign}) {
        std::ofstream(file, std::ios::binary | std::ios::trunc) << bytes;
        {
            auto store = Open();
            EXPECT_THAT(store.SubKeys(""), IsEmpty());
            const auto kept = file.string() + ".damaged-" + std::to_string(++number);
            EXPECT_THAT(store.GetDamage(), testing::HasSubstr(kept));
            EXPECT_EQ(ReadFile(kept), bytes);
            SaveTree(store, "new");
        }
        EXPECT_EQ(ReadTree(Open()), "new");
        EXPECT_EQ(Open().GetDamage(), "");
    }
}

} // namespace
