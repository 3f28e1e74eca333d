#include "Platform/Windows/UserInterfaceThread.h"

#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QCoreApplication>

#include <array>
#include <atomic>
#include <gmock/gmock.h>
#include <memory>
#include <thread>

using namespace platform;
using testing::ElementsAre;

TEST(UserInterfaceThread, PostedWorkOfManyThreadsIsDoneCompletelyAndInOrderPerThread) {
    constexpr std::size_t threadCount = 8;
    constexpr int workCount = 2000;
    std::array<std::vector<int>, threadCount> done;
    {
        std::vector<std::jthread> threads;
        for (auto& list : done)
            threads.emplace_back([&list] {
                for (int number = 0; number < workCount; ++number)
                    PostToUserInterfaceThread([&list, number] { list.push_back(number); });
            });
    }
    ASSERT_TRUE(test::ProcessEventsUntil(
        [&] { return std::ranges::all_of(done, [](const auto& list) { return list.size() == workCount; }); }));
    for (const auto& list : done)
        EXPECT_TRUE(std::ranges::is_sorted(list));
}

TEST(UserInterfaceThread, WhoeverRunsWorkThereWaitsForItsEnd) {
    std::atomic<int> answer = 0;
    const std::jthread worker([&] {
        int sum = 0;
        EXPECT_TRUE(RunOnUserInterfaceThread([&] {
            EXPECT_TRUE(IsUserInterfaceThread());
            sum = 23;
        }));
        answer = sum;
    });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return answer == 23; }));
}

TEST(UserInterfaceThread, WorkThatNobodyWantsAnyMoreIsNotDone) {
    std::stop_source gone;
    std::atomic<int> asking = 0;
    std::atomic<int> done = 0;
    std::vector<std::jthread> workers;
    for (int number = 0; number < 8; ++number)
        workers.emplace_back([&] {
            ++asking;
            EXPECT_FALSE(RunOnUserInterfaceThread([&] { ++done; }, gone.get_token()));
        });
    // No event is processed here: all of them are still waiting, or about to.
    while (asking < 8)
        std::this_thread::yield();
    gone.request_stop();
    workers.clear();
    QCoreApplication::processEvents();
    EXPECT_EQ(done, 0);
}

TEST(UserInterfaceThread, WhatPostedWorkHoldsGoesWithIt) {
    auto held = std::make_shared<int>();
    const std::weak_ptr observed = held;
    PostToUserInterfaceThread([held = std::move(held), &observed] { EXPECT_FALSE(observed.expired()); });
    EXPECT_FALSE(observed.expired());
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return observed.expired(); }));
}

TEST(UserInterfaceThread, WhileItWaitsItServesThoseWhoWaitAndTheirBoxesButKeepsPostedWork) {
    test::ScriptedMessageBoxes boxes{IDRETRY};
    std::vector<std::string> order;
    std::atomic<bool> finished = false;
    const std::jthread worker([&] {
        PostToUserInterfaceThread([&] { order.push_back("posted"); });
        RunOnUserInterfaceThread([&] { order.push_back("awaited"); });
        EXPECT_EQ(ShowMessageBox({.text = "Try again?", .buttons = MessageBoxButtons::RetryCancel}), IDRETRY);
        finished = true;
    });
    WaitUntil([&] { return finished.load(); });
    EXPECT_THAT(order, ElementsAre("awaited"));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return order.size() == 2; }));
    EXPECT_THAT(order, ElementsAre("awaited", "posted"));
}
