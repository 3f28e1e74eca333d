#include "QorLogMgr/QorLogMgr.h"

#include "QorLogMgr/LogManager.h"

#include <cerrno>
#include <pthread.h>
#include <thread>

namespace {

using namespace std::chrono_literals;

// Made when the library is loaded and never destroyed: threads may log until the very end of the process.
LogManager& manager = *new LogManager;

// What is queued when the program ends is still written.
struct FlushAtExit {
    ~FlushAtExit() { manager.Flush(); }
} flushAtExit;

// The calling thread's queue. A pthread key in place of a thread_local, because destructors of thread_local objects may
// log after a thread_local queue has gone.
const pthread_key_t queueKey = [] {
    pthread_key_t key{};
    pthread_key_create(&key, [](void* queue) { static_cast<ThreadLogQueue*>(queue)->Finish(); });
    return key;
}();

void SetThreadQueue(ThreadLogQueue* queue) {
    if (auto* former = static_cast<ThreadLogQueue*>(pthread_getspecific(queueKey)))
        former->Finish();
    pthread_setspecific(queueKey, queue);
}

ThreadLogQueue& GetThreadQueue() {
    if (!pthread_getspecific(queueKey))
        SetThreadQueue(manager.RegisterQueue());
    return *static_cast<ThreadLogQueue*>(pthread_getspecific(queueKey));
}

// No failure reaches the caller of the library.
template <class Action>
int Guarded(Action action) {
    try {
        action();
    } catch (...) {
        errno = ENOMEM;
    }
    return 0;
}

} // namespace

int log_message(const char* text, int, int logClass, const char* source, int line) {
    return Guarded([&] {
        auto& queue = GetThreadQueue();
        while (queue.GetCount() > manager.GetQueueLimit())
            std::this_thread::sleep_for(100ms);
        queue.Append({text ? text : "", logClass, source, line, std::chrono::system_clock::now()});
        manager.AnnounceMessage();
    });
}

int log_initialize_process(int limit) {
    manager.SetQueueLimit(limit);
    return 0;
}

int log_terminate_application() {
    return Guarded([] { manager.Flush(); });
}

int log_initialize_thread() {
    return Guarded([] { SetThreadQueue(manager.RegisterQueue()); });
}

int log_terminate_thread() {
    SetThreadQueue(nullptr);
    return 0;
}

unsigned log_get_tid() {
    return manager.GetWriterThreadId();
}

void* log_get_handle() {
    return manager.GetWriterThreadHandle();
}

const char* log_get_originator_name(int) {
    return "";
}

int log_add_destination(const char*, const char*) {
    return 0;
}

int log_add_kvp(const char*, const char*) {
    return 0;
}

int log_get_destination_classes_thread(int) {
    return 0;
}

int log_get_destination_count() {
    return 0;
}

int log_get_destination_originator(int, int) {
    return 0;
}

int log_get_destination_originator_thread(int, int) {
    return 0;
}

const char* log_get_destination_property(int, int) {
    return nullptr;
}

int log_get_destination_property_int(int, int) {
    return 0;
}

int log_get_originator_max_desc() {
    return 0;
}

int log_get_thread_status(unsigned) {
    return 0;
}

const char* log_get_value(const char*) {
    return nullptr;
}

int log_register_originator(const char*) {
    return 0;
}

int log_set_destination_classes_thread(int, int) {
    return 0;
}

int log_set_destination_originator(int, int, int) {
    return 0;
}

int log_set_destination_originator_thread(int, int, int) {
    return 0;
}

int log_set_destination_property(int, int, const char*) {
    return 0;
}

int log_set_destination_property_int(int, int, int) {
    return 0;
}
