#include "QorLogMgr/QorLogMgr.h"

#include "Support/Sandbox.h"

#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <regex>
#include <sstream>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

std::filesystem::path LibraryPath() {
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&log_message), &library);
    return library.dli_fname;
}

// A second copy of the library, with a state of its own, loaded while a new folder is the current one.
class LoadedLog {
public:
    LoadedLog() {
        static int number = 0;
        folder = test::SandboxFolder() / ("log" + std::to_string(number++));
        std::filesystem::create_directory(folder);
        std::filesystem::copy_file(LibraryPath(), folder / "library.so");
        const auto former = std::filesystem::current_path();
        std::filesystem::current_path(folder);
        library = dlopen((folder / "library.so").c_str(), RTLD_NOW | RTLD_LOCAL);
        std::filesystem::current_path(former);
        EXPECT_TRUE(library) << dlerror();
        std::filesystem::remove(folder / "library.so");
    }

    template <class Function>
    Function* Find(Function*, const char* name) const {
        return reinterpret_cast<Function*>(dlsym(library, name));
    }

    void Message(const std::string& text, int logClass = 0, const char* source = nullptr, int line = 0) const {
        Find(&log_message, "log_message")(text.c_str(), 0, logClass, source, line);
    }
    void SetLimit(int limit) const { Find(&log_initialize_process, "log_initialize_process")(limit); }
    void Flush() const { Find(&log_terminate_application, "log_terminate_application")(); }

    std::string ReadFiles() const {
        std::ostringstream text;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            text << std::ifstream(entry.path(), std::ios::binary).rdbuf();
        return text.str();
    }

    std::filesystem::path folder;

private:
    void* library = nullptr;
};

// What follows "HH:MM:SS.cc C (thread) []" in each record, with C in front.
std::vector<std::string> MarksAndTexts(const std::string& log) {
    static const std::regex record(R"(\d\d:\d\d:\d\d\.\d\d (.) \(\d+\) \[\] ([^\r]*)\r\n)");
    std::vector<std::string> result;
    for (std::sregex_iterator match(log.begin(), log.end(), record), end; match != end; ++match)
        result.push_back((*match)[1].str() + (*match)[2].str());
    return result;
}

std::string Today() {
    const std::time_t now = std::time(nullptr);
    char text[16];
    std::strftime(text, sizeof text, "%Y%m%d", std::localtime(&now));
    return text;
}

} // namespace

TEST(QorLogMgr, RecordGoesToTheFileOfTheDayInTheFolderOfTheStart) {
    const LoadedLog log;

    log.Message("hello");
    log.Flush();

    EXPECT_TRUE(std::filesystem::exists(log.folder / (Today() + ".log")));
    const std::regex record(R"(\d\d:\d\d:\d\d\.\d\d # \()" + std::to_string(gettid()) + R"(\) \[\] hello\r\n)");
    EXPECT_TRUE(std::regex_match(log.ReadFiles(), record)) << log.ReadFiles();
}

TEST(QorLogMgr, OnlyTheUserCanReadTheFile) {
    const mode_t former = umask(0022);
    const LoadedLog log;

    log.Message("Doe^John");
    log.Flush();
    umask(former);

    struct stat file {};
    ASSERT_EQ(stat((log.folder / (Today() + ".log")).c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 0777, 0600u);
}

TEST(QorLogMgr, AnInstalledProgramNamesTheFolder) {
    const auto named = test::SandboxFolder() / "named";
    std::filesystem::create_directory(named);
    setenv("LUMEDRA_LOG_FOLDER", named.c_str(), 1);
    const LoadedLog log;
    unsetenv("LUMEDRA_LOG_FOLDER");

    log.Message("hello");
    log.Flush();

    EXPECT_TRUE(std::filesystem::exists(named / (Today() + ".log")));
    EXPECT_EQ(log.ReadFiles(), "");
}

TEST(QorLogMgr, ClassGivesTheMark) {
    const LoadedLog log;
    for (const int logClass : {1, 2, 4, 8, 0, 3, 16, -1})
        log.Message(std::to_string(logClass), logClass);
    log.Flush();

    EXPECT_THAT(MarksAndTexts(log.ReadFiles()), ElementsAre("!1", "?2", "*4", "@8", "#0", "#3", "#16", "#-1"));
}

TEST(QorLogMgr, RecordsEndInOneLineBreakAndNameTheirSource) {
    const LoadedLog log;
    log.Message("a\nb\n");
    log.Message("\n");
    log.Message("c", 0, "file.cpp", 12);
    log.Find(&log_message, "log_message")(nullptr, 0, 0, nullptr, 0);
    log.Flush();

    const auto text = std::regex_replace(log.ReadFiles(), std::regex(R"(\d\d:\S+ # \(\d+\) \[\] )"), "> ");
    EXPECT_EQ(text, "> a\r\nb\r\n> \r\n> c\r\nSOURCE: file.cpp, LINE: 12\r\n> \r\n");
}

TEST(QorLogMgr, ThreadsLogInTurnAndNothingIsLost) {
    constexpr int threadCount = 8, messageCount = 500;
    const LoadedLog log;
    std::mutex mutex;
    std::condition_variable changed;
    int next = 0;

    std::vector<std::jthread> threads;
    for (int thread = 0; thread < threadCount; ++thread)
        threads.emplace_back([&, thread] {
            for (int message = 0; message < messageCount; ++message) {
                std::unique_lock lock(mutex);
                changed.wait(lock, [&] { return next % threadCount == thread; });
                log.Message(std::to_string(next++));
                changed.notify_all();
            }
        });
    threads.clear();
    log.Flush();

    // A thread's messages keep their order. Across threads, a few may change places when the writer comes in between.
    const auto records = MarksAndTexts(log.ReadFiles());
    ASSERT_EQ(records.size(), threadCount * messageCount);
    std::array<int, threadCount> last;
    last.fill(-1);
    int outOfPlace = 0;
    for (int index = 0; index < threadCount * messageCount; ++index) {
        const int number = std::stoi(records[index].substr(1));
        EXPECT_GT(number, last[number % threadCount]);
        last[number % threadCount] = number;
        outOfPlace += number != index;
    }
    EXPECT_LT(outOfPlace, threadCount * messageCount / 10);
}

TEST(QorLogMgr, ThreadWaitsWhileItsQueueIsOverTheLimit) {
    const LoadedLog log;
    const auto file = log.folder / (Today() + ".log");
    ASSERT_EQ(mkfifo(file.c_str(), 0600), 0); // the writer stands still until somebody reads
    log.SetLimit(3);
    log.Message("0");
    log.Flush(); // comes back although nothing can be written

    std::promise<void> fourQueued, fiveQueued;
    std::jthread thread([&] {
        for (int message = 1; message <= 4; ++message)
            log.Message(std::to_string(message));
        fourQueued.set_value();
        log.Message("5");
        fiveQueued.set_value();
    });
    auto fifth = fiveQueued.get_future();
    EXPECT_EQ(fourQueued.get_future().wait_for(10s), std::future_status::ready);
    EXPECT_EQ(fifth.wait_for(300ms), std::future_status::timeout);

    std::string text;
    char buffer[4096];
    const int reader = open(file.c_str(), O_RDONLY);
    while (MarksAndTexts(text).size() < 6) {
        const auto count = read(reader, buffer, sizeof buffer);
        text.append(buffer, count > 0 ? static_cast<std::size_t>(count) : 0);
    }
    close(reader);
    EXPECT_EQ(fifth.wait_for(10s), std::future_status::ready);
    EXPECT_THAT(MarksAndTexts(text), ElementsAre("#0", "#1", "#2", "#3", "#4", "#5"));
}

TEST(QorLogMgr, SleepsWhileNobodyLogs) {
    const LoadedLog log;
    const auto countWakeUps = [&] {
        const auto writer = std::to_string(log.Find(&log_get_tid, "log_get_tid")());
        std::ifstream status("/proc/self/task/" + writer + "/status");
        for (std::string name; status >> name;)
            if (int count = 0; name == "voluntary_ctxt_switches:" && status >> count)
                return count;
        return -1;
    };
    log.Message("first");
    log.Flush();
    std::this_thread::sleep_for(100ms);
    const int before = countWakeUps();
    EXPECT_GT(before, 0);
    std::this_thread::sleep_for(300ms);
    EXPECT_EQ(countWakeUps(), before);
    log.Message("second");
    log.Flush();
    EXPECT_THAT(MarksAndTexts(log.ReadFiles()), ElementsAre("#first", "#second"));
}

TEST(QorLogMgr, GoesOnWithoutItsFolder) {
    const LoadedLog log;
    std::filesystem::remove_all(log.folder);

    testing::internal::CaptureStdout();
    log.Message("without a folder");
    log.Flush();
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("] without a folder\n"));

    std::filesystem::create_directory(log.folder);
    log.Message("with a folder");
    log.Flush();
    EXPECT_THAT(log.ReadFiles(), HasSubstr("] with a folder\r\n"));
}

TEST(QorLogMgr, GoesOnWhenNobodyReadsTheStandardOutput) {
    const LoadedLog log;
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const int former = dup(STDOUT_FILENO);
    dup2(ends[1], STDOUT_FILENO);
    for (int message = 0; message < 100; ++message)
        log.Message(std::string(2000, '.')); // more than the pipe holds
    log.Flush();
    close(ends[0]);
    log.Message("closed");
    log.Flush();
    dup2(former, STDOUT_FILENO);
    close(ends[1]);
    close(former);

    EXPECT_THAT(log.ReadFiles(), HasSubstr("] closed\r\n"));
}

TEST(QorLogMgrDeathTest, LastMessagesBeforeTheEndAreWritten) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a forked child has no thread that writes
    const auto logAndEnd = [] {
        dup2(STDERR_FILENO, STDOUT_FILENO); // where the test sees the records
        std::atexit([] { log_message("from the end", 0, 0, nullptr, 0); });
        log_message("from the program", 0, 0, nullptr, 0);
        std::exit(0);
    };
    EXPECT_EXIT(logAndEnd(), testing::ExitedWithCode(0),
                testing::ContainsRegex("] from the program\n.*] from the end\n"));
}

TEST(QorLogMgr, OffersItsFunctionsAndNothingElse) {
    const std::vector<std::string> names{
        "log_add_destination",
        "log_add_kvp",
        "log_get_destination_classes_thread",
        "log_get_destination_count",
        "log_get_destination_originator",
        "log_get_destination_originator_thread",
        "log_get_destination_property",
        "log_get_destination_property_int",
        "log_get_handle",
        "log_get_originator_max_desc",
        "log_get_originator_name",
        "log_get_thread_status",
        "log_get_tid",
        "log_get_value",
        "log_initialize_process",
        "log_initialize_thread",
        "log_message",
        "log_register_originator",
        "log_set_destination_classes_thread",
        "log_set_destination_originator",
        "log_set_destination_originator_thread",
        "log_set_destination_property",
        "log_set_destination_property_int",
        "log_terminate_application",
        "log_terminate_thread",
    };
    std::unique_ptr<FILE, int (*)(FILE*)> output(
        popen(("nm -D --defined-only --format=posix '" + LibraryPath().string() + "'").c_str(), "r"), pclose);
    std::vector<std::string> exported;
    char line[4096];
    while (std::fgets(line, sizeof line, output.get()))
        exported.push_back(std::string(line).substr(0, std::string(line).find(' ')));

    EXPECT_EQ(exported, names);
}
