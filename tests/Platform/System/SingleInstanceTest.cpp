#include "Platform/System/SingleInstance.h"

#include <QCoreApplication>

#include <csignal>
#include <future>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using platform::SingleInstance;

// The second start is another process; here it is another thread, which must not run the first one's event loop.
bool AskFirstWhileItRuns() {
    auto answer = std::async(std::launch::async, SingleInstance::AskFirst);
    while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        QCoreApplication::processEvents();
    return answer.get();
}

TEST(SingleInstance, HandsOverToTheFirst) {
    int calls = 0;
    {
        SingleInstance first;
        EXPECT_TRUE(first.IsFirst());
        first.Listen([&] { return ++calls == 1; });
        SingleInstance second;
        EXPECT_FALSE(second.IsFirst());
        EXPECT_TRUE(AskFirstWhileItRuns());
        EXPECT_FALSE(AskFirstWhileItRuns()) << "it has no window any more";
        EXPECT_EQ(calls, 2);
        EXPECT_FALSE(SingleInstance::AskFirst()); // it hangs
    }
    EXPECT_TRUE(SingleInstance().IsFirst());
    EXPECT_FALSE(SingleInstance::AskFirst());
}

TEST(SingleInstance, IsNotHeldUpByOneThatWasKilled) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        SingleInstance first;
        first.Listen([] { return true; });
        write(ready[1], first.IsFirst() ? "1" : "0", 1);
        pause();
    }
    char isFirst = 0;
    ASSERT_EQ(read(ready[0], &isFirst, 1), 1);
    EXPECT_EQ(isFirst, '1');
    SingleInstance next;
    EXPECT_FALSE(next.IsFirst());
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);

    EXPECT_TRUE(next.IsFirst());
    next.Listen([] { return true; });
    EXPECT_TRUE(AskFirstWhileItRuns());
}

} // namespace
