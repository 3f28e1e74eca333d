#include "LumedraInfrastructure/Errors/Log.h"

#include "QorLogMgr/QorLogMgr.h"

#include <atomic>

namespace {

constexpr std::array<std::string_view, 5> tags{"<AUDIT>", "<ERROR>", "<WARN>", "<INFO>", "<DEBUG>"};

constinit std::atomic<LogLevel> threshold{LogLevel::Error};

void Log(LogLevel level, std::string_view text) {
    if (IsLogged(level))
        log_message(FormatLogLevel(level, text).c_str(), 0, 0, nullptr, 0);
}

} // namespace

void LogTrace(LogLevel level, std::string_view text, std::source_location where) {
    if (IsLogged(level))
        LogTrace(level, DMTrace(std::string(text), where));
}

void LogTrace(LogLevel level, const DMTrace& trace) {
    Log(level, trace.GetText());
}

void LogException(LogLevel level, const DMException& exception) {
    Log(level, exception.what());
}

LogLevel GetLogThreshold() {
    return threshold.load(std::memory_order_relaxed);
}

void SetLogThreshold(LogLevel level) {
    threshold.store(level, std::memory_order_relaxed);
}

bool IsLogged(LogLevel level) {
    return level <= GetLogThreshold();
}

std::string FormatLogLevel(LogLevel level, std::string_view text) {
    const auto index = static_cast<std::size_t>(level);
    std::string result(index < tags.size() ? tags[index] : "<UNKNOWN>");
    result += text;
    result += "\n-----";
    return result;
}
