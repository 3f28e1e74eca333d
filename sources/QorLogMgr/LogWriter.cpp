#include "QorLogMgr/LogWriter.h"

#include <climits>
#include <cstdio>
#include <ctime>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

namespace {

constexpr std::size_t gatheredBytes = 1 << 18;

struct LocalTime {
    std::string date; // YYYYMMDD
    std::string time; // HH:MM:SS.cc
};

LocalTime ToLocalTime(std::chrono::system_clock::time_point moment) {
    using namespace std::chrono;
    const auto hundredths = floor<duration<long long, std::centi>>(moment.time_since_epoch()).count();
    const std::time_t seconds = hundredths / 100;
    std::tm local{};
    localtime_r(&seconds, &local);

    char date[16], time[32];
    std::strftime(date, sizeof date, "%Y%m%d", &local);
    std::snprintf(time, sizeof time, "%02d:%02d:%02d.%02d", local.tm_hour, local.tm_min, local.tm_sec,
                  static_cast<int>(hundredths % 100));
    return {date, time};
}

char ClassCharacter(int logClass) {
    switch (logClass) {
    case 1:
        return '!';
    case 2:
        return '?';
    case 4:
        return '*';
    case 8:
        return '@';
    default:
        return '#';
    }
}

std::string FormatLogRecord(const QueuedLogMessage& message, unsigned threadId) {
    std::string record(1, ClassCharacter(message.logClass));
    record += " (" + std::to_string(threadId) + ") [] " + message.text;
    if (message.source)
        record += std::string("\nSOURCE: ") + message.source + ", LINE: " + std::to_string(message.line);
    if (!record.ends_with('\n'))
        record += '\n';
    return record;
}

// Lines of the log file end in CR LF.
void AppendLines(std::string& file, std::string_view record) {
    for (const char character : record) {
        if (character == '\n')
            file += '\r';
        file += character;
    }
}

// Messages may name patients, so nobody else can read them.
void AppendToFile(const std::filesystem::path& path, std::string_view text) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file < 0)
        return;
    while (!text.empty()) {
        const auto written = write(file, text.data(), text.size());
        if (written <= 0)
            break;
        text.remove_prefix(static_cast<std::size_t>(written));
    }
    close(file);
}

// In pieces that fit into a pipe that is ready: a reader that has stopped reading must not stop the log.
void Print(std::string_view text) {
    while (!text.empty()) {
        pollfd output{STDOUT_FILENO, POLLOUT, 0};
        if (poll(&output, 1, 100) <= 0)
            return;
        const auto written = write(STDOUT_FILENO, text.data(), std::min<std::size_t>(text.size(), PIPE_BUF));
        if (written <= 0)
            return;
        text.remove_prefix(static_cast<std::size_t>(written));
    }
}

} // namespace

void LogWriter::Write(const QueuedLogMessage& message, unsigned threadId) {
    const auto local = ToLocalTime(message.time);
    if (local.date != date || fileText.size() > gatheredBytes) {
        Flush();
        date = local.date;
    }
    const auto record = FormatLogRecord(message, threadId);
    fileText += local.time + ' ';
    AppendLines(fileText, record);
    outputText += record;
}

void LogWriter::Flush() {
    if (!fileText.empty())
        AppendToFile(folder / (date + ".log"), fileText);
    Print(outputText);
    fileText.clear();
    outputText.clear();
}
