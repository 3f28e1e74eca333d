#include "Platform/Windows/Messages.h"

#include "Platform/Windows/UserInterfaceThread.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/Waiting.h"

#include <QCoreApplication>

#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

class Receiver : public MessageReceiver {
public:
    std::vector<Message> received;
    std::function<std::intptr_t(const Message&)> handler = [](const Message&) { return 0; };

protected:
    std::intptr_t OnMessage(const Message& message) override {
        received.push_back(message);
        return std::function(handler)(message); // a copy: the handler may delete this
    }
};

// Counts its living instances.
struct Payload {
    explicit Payload(std::atomic<int>& alive) : alive(alive) { ++alive; }
    ~Payload() { --alive; }

    std::atomic<int>& alive;
};

} // namespace

TEST(Messages, PostedMessagesOfManyThreadsArriveCompleteAndInOrderPerThread) {
    constexpr unsigned threadCount = 8;
    constexpr std::uintptr_t messageCount = 2000;
    Receiver receiver;
    {
        std::vector<std::jthread> threads;
        for (unsigned thread = 0; thread < threadCount; ++thread)
            threads.emplace_back([thread, handle = receiver.GetHandle()] {
                for (std::uintptr_t number = 0; number < messageCount; ++number)
                    PostMessage(handle, thread, number);
            });
    }
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return receiver.received.size() == threadCount * messageCount; }));

    std::array<std::uintptr_t, threadCount> next{};
    for (const Message& message : receiver.received)
        ASSERT_EQ(message.wParam, next.at(message.id)++);
}

TEST(Messages, SendWaitsForTheAnswerOfTheHandler) {
    Receiver receiver;
    receiver.handler = [](const Message& message) {
        EXPECT_TRUE(IsUserInterfaceThread());
        return static_cast<std::intptr_t>(message.wParam) + message.lParam;
    };
    EXPECT_EQ(SendMessage(receiver.GetHandle(), 0x8195, 40, 2), 42);

    std::atomic<std::intptr_t> answer = 0;
    const std::jthread sender([&, handle = receiver.GetHandle()] { answer = SendMessage(handle, 0x8195, 20, 3); });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return answer == 23; }));
}

TEST(Messages, SendsEndAndPostsAreRefusedWhenTheReceiverGoesAway) {
    auto receiver = std::make_unique<Receiver>();
    const WindowHandle handle = receiver->GetHandle();
    std::atomic<int> sending = 0;
    std::atomic<int> ended = 0;
    std::atomic<int> alive = 0;

    std::vector<std::jthread> senders;
    for (int number = 0; number < 8; ++number)
        senders.emplace_back([&] {
            PostMessage(handle, 1, std::make_unique<Payload>(alive));
            ++sending;
            EXPECT_EQ(SendMessage(handle, 2), 0);
            ++ended;
        });
    // No event is processed here: all of them are still waiting, or about to.
    while (sending < 8)
        std::this_thread::yield();
    receiver.reset();
    senders.clear();

    EXPECT_EQ(ended, 8);
    EXPECT_FALSE(handle.IsWindow());
    EXPECT_FALSE(PostMessage(handle, 1));
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return alive == 0; })) << "Payloads of undelivered messages leak.";
}

TEST(Messages, ReceiverMayEndWithinItsOwnHandler) {
    auto receiver = std::make_unique<Receiver>();
    receiver->handler = [&](const Message&) {
        receiver.reset();
        return 7;
    };
    std::atomic<std::intptr_t> answer = 0;
    const std::jthread sender([&, handle = receiver->GetHandle()] { answer = SendMessage(handle, 1); });
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return answer == 7; }));
}

TEST(Messages, PayloadLivesUntilTheHandlerHasReturned) {
    std::atomic<int> alive = 0;
    Receiver receiver;
    receiver.handler = [](const Message& message) { return message.Payload<Payload>().alive.load(); };
    PostMessage(receiver.GetHandle(), 1, std::make_unique<Payload>(alive));
    EXPECT_EQ(alive, 1);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return alive == 0; }));
    EXPECT_EQ(receiver.received.size(), 1u);
}

TEST(Messages, WaitingUserInterfaceServesSendsAndBoxesButKeepsPostedMessages) {
    test::ScriptedMessageBoxes boxes{IDRETRY};
    Receiver receiver;
    std::atomic<bool> finished = false;
    const std::jthread worker([&, handle = receiver.GetHandle()] {
        PostMessage(handle, 1);
        SendMessage(handle, 2);
        EXPECT_EQ(ShowMessageBox({.text = "Try again?", .buttons = MessageBoxButtons::RetryCancel}), IDRETRY);
        finished = true;
    });

    WaitUntil([&] { return finished.load(); });
    ASSERT_EQ(receiver.received.size(), 1u);
    EXPECT_EQ(receiver.received[0].id, 2u);

    EXPECT_TRUE(test::ProcessEventsUntil([&] { return receiver.received.size() == 2; }));
    EXPECT_EQ(receiver.received[1].id, 1u);
}
