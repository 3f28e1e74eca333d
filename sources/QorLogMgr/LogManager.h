#pragma once

#include "QorLogMgr/ThreadLogQueue.h"

#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <memory>
#include <mutex>
#include <sys/types.h>
#include <vector>

// Keeps the queues of all threads that log, and the one thread that writes what is in them.
class LogManager {
public:
    LogManager(); // finds the folder of the log files

    // A negative limit is no limit.
    void SetQueueLimit(int limit) { queueLimit = static_cast<unsigned>(limit); }
    unsigned GetQueueLimit() const { return queueLimit; }

    // A new queue for the calling thread. It lives until it is finished and written.
    ThreadLogQueue* RegisterQueue();

    // Wakes the writer, which sleeps while nobody logs. To be called when a message has been queued.
    void AnnounceMessage() {
        if (isAwake.exchange(1) == 0)
            isAwake.notify_one();
    }

    // Waits, but not for ever, until all that is queued now has been written.
    void Flush();

    unsigned GetWriterThreadId() const { return writerThreadId; }
    void* GetWriterThreadHandle() const { return writerThreadHandle; }

private:
    void StartWriter();
    [[noreturn]] void RunWriter();
    void DrainLogQueues();
    void PurgeFinishedLogQueues();

    const std::filesystem::path folder;
    std::atomic<unsigned> queueLimit = 1024;
    std::atomic<unsigned> writerThreadId = 0;
    std::atomic<void*> writerThreadHandle;
    std::atomic<int> isAwake = 0; // 0 or 1: the system waits for numbers

    std::mutex mutex; // guards all below; a queue's own lock may be taken while it is held, never the other way round
    std::vector<std::unique_ptr<ThreadLogQueue>> queues; // in the order of their registration
    pid_t writerProcess = 0;
    std::condition_variable flushAsked;
    std::condition_variable flushDone;
    unsigned flushesAsked = 0;
    unsigned flushesDone = 0;
};
