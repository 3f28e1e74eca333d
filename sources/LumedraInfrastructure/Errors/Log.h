#pragma once

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/DMTrace.h"

#include <source_location>
#include <string>
#include <string_view>

// A record is written when its level is not above the threshold. Settings hold levels as numbers.
enum class LogLevel : int { Audit = 0, Error = 1, Warn = 2, Info = 3, Debug = 4 };

// May be called from any thread at any time, also before main and while the program ends.
void LogTrace(LogLevel level, std::string_view text, std::source_location where = std::source_location::current());
void LogTrace(LogLevel level, const DMTrace& trace);
void LogException(LogLevel level, const DMException& exception);

// The threshold is LogLevel::Error until somebody sets it.
LogLevel GetLogThreshold();
void SetLogThreshold(LogLevel level);

// Tells whether a record of this level would be written: worth asking before an expensive text is built.
bool IsLogged(LogLevel level);

// The text as it goes to the log: the tag of its level, the text, a closing line.
std::string FormatLogLevel(LogLevel level, std::string_view text);
