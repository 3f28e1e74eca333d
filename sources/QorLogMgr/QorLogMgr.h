#pragma once

// The interface of the logging library. Any thread may call any of it at any time; no call reports an error.
extern "C" {

// Queues one message for the calling thread and returns; the library writes it to the log file of the day.
// logClass: 1 '!', 2 '?', 4 '*', 8 '@', else '#'. source may be null; it is not copied and must outlive the writing.
[[gnu::visibility("default")]] int log_message(const char* text, int originator, int logClass, const char* source,
                                               int line);
}
