#include "QorLogMgr/LogManager.h"

#include "QorLogMgr/LogWriter.h"

#include <csignal>
#include <cstdlib>
#include <pthread.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::filesystem::path FindFolder() {
    std::error_code missing;
    const char* const named = std::getenv("LUMEDRA_LOG_FOLDER");
    return std::filesystem::current_path(missing) / (named ? named : "");
}

// The messages taken from one queue, and how many of them have been written.
struct TakenMessages {
    unsigned threadId;
    std::vector<QueuedLogMessage> messages;
    std::size_t written = 0;

    bool IsEmpty() const { return written == messages.size(); }
    const QueuedLogMessage& Front() const { return messages[written]; }
};

// The queue with the oldest front message; of equal ones the first. Null when all is written.
TakenMessages* PickOldest(std::vector<TakenMessages>& taken) {
    TakenMessages* oldest = nullptr;
    for (auto& queue : taken)
        if (!queue.IsEmpty() && (!oldest || queue.Front().time < oldest->Front().time))
            oldest = &queue;
    return oldest;
}

// Signals are for the program's own threads. A closed standard output then only fails the write.
void BlockSignals() {
    sigset_t signals;
    sigfillset(&signals);
    for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        sigdelset(&signals, fault);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

} // namespace

LogManager::LogManager() : folder(FindFolder()), writerThreadHandle(reinterpret_cast<void*>(std::intptr_t{-1})) {}

ThreadLogQueue* LogManager::RegisterQueue() {
    const std::scoped_lock lock(mutex);
    StartWriter();
    return queues.emplace_back(std::make_unique<ThreadLogQueue>()).get();
}

// The writer starts with the first queue, not with the library: a program may have to set up its process before
// it has threads.
void LogManager::StartWriter() {
    if (writerProcess != 0)
        return;
    std::thread([this] { RunWriter(); }).detach();
    writerProcess = getpid();
}

void LogManager::Flush() {
    std::unique_lock lock(mutex);
    if (writerProcess != getpid()) // nothing was ever logged, or this is a forked child, which has no writer
        return;
    const unsigned number = ++flushesAsked;
    AnnounceMessage();
    flushAsked.notify_one();
    flushDone.wait_for(lock, 2s, [&] { return flushesDone >= number; });
}

void LogManager::RunWriter() {
    BlockSignals();
    writerThreadHandle = reinterpret_cast<void*>(pthread_self());
    writerThreadId = static_cast<unsigned>(gettid());

    std::unique_lock lock(mutex);
    for (;;) {
        lock.unlock();
        isAwake.wait(0);
        lock.lock();
        flushAsked.wait_for(lock, 50ms, [this] { return flushesAsked != flushesDone; });
        const unsigned number = flushesAsked;
        isAwake = 0; // what is queued from now on may be too late for this round
        lock.unlock();
        try {
            DrainLogQueues();
        } catch (...) { // out of memory: what was taken is lost, the log goes on
        }
        lock.lock();
        PurgeFinishedLogQueues();
        flushesDone = number;
        flushDone.notify_all();
    }
}

void LogManager::DrainLogQueues() {
    std::vector<TakenMessages> taken;
    {
        const std::scoped_lock lock(mutex);
        taken.reserve(queues.size());
        for (const auto& queue : queues)
            taken.push_back({queue->GetThreadId(), queue->TakeAll()});
    }
    LogWriter writer(folder);
    while (auto* oldest = PickOldest(taken)) {
        writer.Write(oldest->Front(), oldest->threadId);
        ++oldest->written;
    }
    writer.Flush();
}

void LogManager::PurgeFinishedLogQueues() {
    std::erase_if(queues, [](const auto& queue) { return queue->IsDone(); });
}
