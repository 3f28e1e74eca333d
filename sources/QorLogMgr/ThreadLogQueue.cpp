#include "QorLogMgr/ThreadLogQueue.h"

#include <unistd.h>

ThreadLogQueue::ThreadLogQueue() : threadId(static_cast<unsigned>(gettid())) {}

std::size_t ThreadLogQueue::GetCount() const {
    const std::scoped_lock lock(mutex);
    return messages.size();
}

void ThreadLogQueue::Append(QueuedLogMessage message) {
    const std::scoped_lock lock(mutex);
    messages.push_back(std::move(message));
}

void ThreadLogQueue::Finish() {
    const std::scoped_lock lock(mutex);
    finished = true;
}

std::vector<QueuedLogMessage> ThreadLogQueue::TakeAll() {
    const std::scoped_lock lock(mutex);
    return std::exchange(messages, {});
}

bool ThreadLogQueue::IsDone() const {
    const std::scoped_lock lock(mutex);
    return finished && messages.empty();
}
