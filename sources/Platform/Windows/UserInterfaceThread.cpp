#include "Platform/Windows/UserInterfaceThread.h"

#include <QCoreApplication>
#include <QEvent>
#include <QThread>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>

namespace platform {

namespace {

// Work that another thread waits for.
class Call {
public:
    explicit Call(const std::function<void()>& work) : work(work) {}

    void Run() {
        if (!Change(State::Waiting, State::Running))
            return;
        try {
            work();
        } catch (...) {
            failure = std::current_exception();
        }
        Change(State::Running, State::Done);
    }

    void Drop() { Change(State::Waiting, State::Dropped); }

    bool WaitForEnd(const std::stop_token& stop) {
        std::unique_lock lock(mutex);
        changed.wait(lock, stop, [this] { return state != State::Waiting; });
        if (state == State::Waiting)
            state = State::Dropped;
        // Work that has begun may use what its caller owns: wait for it whatever happens.
        changed.wait(lock, [this] { return state != State::Running; });
        if (failure)
            std::rethrow_exception(failure);
        return state == State::Done;
    }

private:
    enum class State { Waiting, Running, Done, Dropped };

    bool Change(State from, State to) {
        const std::lock_guard lock(mutex);
        if (state != from)
            return false;
        state = to;
        changed.notify_all();
        return true;
    }

    const std::function<void()>& work; // the waiting caller's
    std::mutex mutex;
    std::condition_variable_any changed;
    State state = State::Waiting;
    std::exception_ptr failure;
};

// Lives on the user-interface thread. Each entry of a queue has a Qt event that fetches it.
class WorkQueue : public QObject {
public:
    static WorkQueue& Get() {
        static WorkQueue queue;
        return queue;
    }

    bool AddCall(std::shared_ptr<Call> call) {
        const std::lock_guard lock(mutex);
        if (closed)
            return false;
        calls.push_back(std::move(call));
        arrived.notify_all();
        QCoreApplication::postEvent(this, new QEvent(CallEvent));
        return true;
    }

    void AddPosted(std::function<void()> work) {
        const std::lock_guard lock(mutex);
        if (closed)
            return;
        posted.push_back(std::move(work));
        QCoreApplication::postEvent(this, new QEvent(PostedEvent));
    }

    void HoldPosted() { ++holds; }
    void ReleasePosted() {
        if (--holds > 0)
            return;
        const std::lock_guard lock(mutex);
        for (std::size_t count = posted.size(); count > 0; --count)
            QCoreApplication::postEvent(this, new QEvent(PostedEvent));
    }

    void RunPosted() {
        for (std::size_t count = CountPosted(); count > 0; --count)
            RunNextPosted();
    }

    void ServeCallsUntil(const std::function<bool()>& condition) {
        const PostedWorkPause pause;
        while (!condition()) {
            if (!RunNextCall()) {
                std::unique_lock lock(mutex);
                arrived.wait_for(lock, std::chrono::milliseconds(10), [this] { return !calls.empty(); });
            }
        }
    }

private:
    static constexpr auto CallEvent = QEvent::Type(QEvent::User + 1);
    static constexpr auto PostedEvent = QEvent::Type(QEvent::User + 2);

    WorkQueue() {
        moveToThread(QCoreApplication::instance()->thread());
        qAddPostRoutine([] { Get().Close(); });
    }

    bool event(QEvent* event) override {
        if (event->type() == CallEvent)
            RunNextCall();
        else if (event->type() != PostedEvent)
            return QObject::event(event);
        else if (holds == 0)
            RunNextPosted();
        return true;
    }

    bool RunNextCall() {
        const auto call = TakeFirst(calls);
        if (call)
            call->Run();
        return call != nullptr;
    }

    void RunNextPosted() {
        if (const auto work = TakeFirst(posted))
            work();
    }

    template <class Entry>
    Entry TakeFirst(std::deque<Entry>& entries) {
        const std::lock_guard lock(mutex);
        if (entries.empty())
            return {};
        Entry first = std::move(entries.front());
        entries.pop_front();
        return first;
    }

    std::size_t CountPosted() {
        const std::lock_guard lock(mutex);
        return posted.size();
    }

    void Close() {
        std::deque<std::shared_ptr<Call>> droppedCalls;
        std::deque<std::function<void()>> droppedWork;
        {
            const std::lock_guard lock(mutex);
            closed = true;
            droppedCalls.swap(calls);
            droppedWork.swap(posted);
        }
        for (const auto& call : droppedCalls)
            call->Drop();
    }

    std::mutex mutex;
    std::condition_variable arrived;
    std::deque<std::shared_ptr<Call>> calls;
    std::deque<std::function<void()>> posted;
    bool closed = false;
    int holds = 0; // of the user-interface thread only
};

} // namespace

bool IsUserInterfaceThread() {
    const auto* application = QCoreApplication::instance();
    return application && application->thread() == QThread::currentThread();
}

void PostToUserInterfaceThread(std::function<void()> work) {
    if (QCoreApplication::instance())
        WorkQueue::Get().AddPosted(std::move(work));
}

bool RunOnUserInterfaceThread(const std::function<void()>& work, const std::stop_token& stop) {
    if (IsUserInterfaceThread()) {
        work();
        return true;
    }
    if (!QCoreApplication::instance())
        return false;
    const auto call = std::make_shared<Call>(work);
    return WorkQueue::Get().AddCall(call) && call->WaitForEnd(stop);
}

void WaitUntil(const std::function<bool()>& condition) {
    if (IsUserInterfaceThread()) {
        WorkQueue::Get().ServeCallsUntil(condition);
        return;
    }
    while (!condition())
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

void RunPostedWork() {
    WorkQueue::Get().RunPosted();
}

PostedWorkPause::PostedWorkPause() {
    WorkQueue::Get().HoldPosted();
}

PostedWorkPause::~PostedWorkPause() {
    WorkQueue::Get().ReleasePosted();
}

} // namespace platform
