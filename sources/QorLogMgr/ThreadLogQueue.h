#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <vector>

struct QueuedLogMessage {
    std::string text;
    int logClass;
    const char* source; // not owned; null when the caller named none
    int line;
    std::chrono::system_clock::time_point time;
};

// The messages of one thread that wait for the writer.
class ThreadLogQueue {
public:
    ThreadLogQueue(); // for the calling thread

    unsigned GetThreadId() const { return threadId; }
    std::size_t GetCount() const;

    void Append(QueuedLogMessage message);
    void Finish(); // no more messages will come

    std::vector<QueuedLogMessage> TakeAll();
    bool IsDone() const; // finished, and everything taken

private:
    const unsigned threadId;
    mutable std::mutex mutex;
    std::vector<QueuedLogMessage> messages;
    bool finished = false;
};
