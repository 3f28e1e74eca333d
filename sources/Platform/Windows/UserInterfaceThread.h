#pragma once

#include <functional>
#include <stop_token>

namespace platform {

bool IsUserInterfaceThread();

// Has the work done on the user-interface thread, later and in the order of these calls. Returns at once.
void PostToUserInterfaceThread(std::function<void()> work);

// Has the work done on the user-interface thread and waits for its end; what it throws comes back to the caller.
// False, without any work done, when there is no user interface or when a stop is requested before the work begins.
bool RunOnUserInterfaceThread(const std::function<void()>& work, const std::stop_token& stop = {});

// Blocks until the condition holds, looking every 10 ms. On the user-interface thread it serves meanwhile what other
// threads run here and wait for, so that neither side waits for the other; posted work stays queued.
// Windows are dead during this: where it may take longer than a moment, LetUserWait of UserWait.h does it.
void WaitUntil(const std::function<bool()>& condition);

// Does on the user-interface thread what has been posted to it up to now, for where no event loop will run any more.
void RunPostedWork();

// While one of these lives on the user-interface thread, posted work stays queued, whatever event loop runs.
class PostedWorkPause {
public:
    PostedWorkPause();
    ~PostedWorkPause();
    PostedWorkPause(const PostedWorkPause&) = delete;
    PostedWorkPause& operator=(const PostedWorkPause&) = delete;
};

} // namespace platform
