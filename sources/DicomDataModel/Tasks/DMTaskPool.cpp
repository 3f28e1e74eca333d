#include "DicomDataModel/Tasks/DMTaskPool.h"

#include "LumedraInfrastructure/Errors/Log.h"

#include <ace/Log_Msg.h>
#include <ace/OS_NS_sys_time.h>

DMTaskPool::DMTaskPool(unsigned threadCount, std::string name)
    : threadCount(threadCount), name(std::move(name)), queue(msg_queue()) {
    thr_mgr(&threads);
    msg_queue()->high_water_mark(SIZE_MAX); // else whoever posts the images of a large study waits for room
}

DMTaskPool::~DMTaskPool() {
    msg_queue()->activate(); // else it gives nothing back
    Flush();
}

void DMTaskPool::Start() {
    runningThreads = threadCount;
    if (threadCount > 0 && activate(THR_NEW_LWP | THR_JOINABLE, static_cast<int>(threadCount)) != 0) {
        runningThreads = 0;
        ACE_ERROR((LM_ERROR, "%p\n", "activate failed"));
    }
}

bool DMTaskPool::Enqueue(std::unique_ptr<DMMethodRequest> request) {
    if (queue.enqueue(request.get()) < 0)
        return false;
    request.release();
    return true;
}

void DMTaskPool::Flush() {
    ACE_Time_Value now = ACE_OS::gettimeofday();
    while (const std::unique_ptr<ACE_Method_Request> waiting{queue.dequeue(&now)}) {
    }
}

void DMTaskPool::Stop() {
    stopRequested = true;
    msg_queue()->deactivate();
}

bool DMTaskPool::WaitForEnd(std::chrono::milliseconds limit) {
    std::unique_lock guard(lock);
    if (!threadEnded.wait_for(guard, limit, [this] { return runningThreads == 0; }))
        return false;
    if (!std::exchange(joined, true)) {
        guard.unlock();
        wait();
    }
    return true;
}

int DMTaskPool::svc() {
    while (!stopRequested)
        ServeOneSafely();
    const std::lock_guard guard(lock);
    --runningThreads;
    threadEnded.notify_all();
    return 0;
}

void DMTaskPool::ServeOneSafely() {
    try {
        ServeOne();
    } catch (const DMException& exception) {
        LogTrace(LogLevel::Error, "Exception on thread (" + name + "). Description:" + exception.GetDescription());
    } catch (...) {
        LogTrace(LogLevel::Error, "Unknown Exception on thread (" + name + ").");
    }
}

void DMTaskPool::ServeOne() {
    const std::unique_ptr<ACE_Method_Request> request(queue.dequeue());
    if (request != nullptr)
        request->call();
}
