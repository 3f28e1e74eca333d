#pragma once

#include "DicomDataModel/Tasks/DMMethodRequest.h"

#include <ace/Activation_Queue.h>
#include <ace/Task.h>
#include <ace/Thread_Manager.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>

// Threads that carry out requests in the order of their arrival. What a request throws is logged; its thread goes on.
class DMTaskPool : public ACE_Task<ACE_MT_SYNCH> {
public:
    DMTaskPool(unsigned threadCount, std::string name);
    ~DMTaskPool() override; // all threads must have ended

    void Start(); // once the whole object is built, since the threads call virtual operations

    bool Enqueue(std::unique_ptr<DMMethodRequest> request); // false when it was not queued, which destroys it

    void Stop(); // takes no more requests; each thread ends after the one that it has
    bool WaitForEnd(std::chrono::milliseconds limit); // false when some thread still runs

protected:
    virtual void ServeOne(); // takes one request and carries it out

private:
    int svc() override;
    void ServeOneSafely();
    void Flush(); // destroys the requests that still wait

    ACE_Thread_Manager threads; // the common one mixes up the threads of pools that follow each other
    const unsigned threadCount;
    const std::string name;
    ACE_Activation_Queue queue; // in the message queue of the task
    std::atomic<bool> stopRequested = false;

    std::mutex lock;
    std::condition_variable threadEnded;
    unsigned runningThreads = 0;
    bool joined = false;
};
