#include "DicomDataModel/Tasks/DMDicomTasking.h"

#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/TestObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <functional>
#include <future>
#include <gtest/gtest.h>
#include <latch>

namespace {

class FunctionTask : public DMSubjectTask {
public:
    explicit FunctionTask(std::function<void()> function) : function(std::move(function)) {}
    void Execute(DMDicomMessenger&) override { function(); }

private:
    std::function<void()> function;
};

class DMDicomTaskingTest : public testing::Test {
protected:
    DMDicomTaskingTest() { InitDicomNetwork(0, "WS"); }
    ~DMDicomTaskingTest() override { DMDicomTasking::DestroyInstance(); }

    bool Post(DicomPostType type, std::function<void()> function) {
        return DMDicomTasking::Instance().PostRequest(
            type, std::make_unique<DMMethodRequest>(std::make_unique<FunctionTask>(std::move(function)),
                                                    std::make_unique<DMDicomMessenger>(nullptr, observer)));
    }
    void WaitForAll(DicomPostType type) {
        std::promise<void> last;
        Post(type, [&] { last.set_value(); });
        last.get_future().wait();
    }

    const std::shared_ptr<TestObserver> observer = std::make_shared<TestObserver>();
};

} // namespace

TEST_F(DMDicomTaskingTest, OneThreadRunsRequestsInTheirOrder) {
    std::vector<int> order;
    for (int i = 0; i < 100; ++i)
        Post(DicomPostType::SingleSCU, [&order, i] { order.push_back(i); });
    WaitForAll(DicomPostType::SingleSCU);
    ASSERT_EQ(order.size(), 100u);
    EXPECT_TRUE(std::ranges::is_sorted(order));
}

TEST_F(DMDicomTaskingTest, FiveThreadsFetchImagesAtOnce) {
    const auto allThere = std::make_shared<std::latch>(6);
    for (int i = 0; i < 5; ++i)
        Post(DicomPostType::MultiSCU, [allThere] { allThere->arrive_and_wait(); });
    allThere->arrive_and_wait(); // never passes when there are fewer
}

TEST_F(DMDicomTaskingTest, AnExceptionEndsOnlyItsOwnRequest) {
    Post(DicomPostType::SingleSCU, [] { throw DMException(DMBasicErrorCode::GENERIC, "on purpose"); });
    Post(DicomPostType::SingleSCU, [] { throw 1; });
    WaitForAll(DicomPostType::SingleSCU);
}

TEST_F(DMDicomTaskingTest, TheEndDestroysWhatStillWaits) {
    std::promise<void> started;
    std::atomic<int> done = 0;
    const auto token = std::make_shared<int>();
    Post(DicomPostType::SingleSCU, [&, token] {
        started.set_value();
        platform::RunOnUserInterfaceThread([&] { ++done; });
    });
    started.get_future().wait();
    for (int i = 0; i < 2; ++i)
        Post(DicomPostType::SingleSCU, [&, token] { ++done; });
    DMDicomTasking::DestroyInstance();
    EXPECT_EQ(token.use_count(), 1);
    EXPECT_EQ(done, 1);
}

TEST_F(DMDicomTaskingTest, CanBeDestroyedAgainAndAgainAndStartsAnew) {
    WaitForAll(DicomPostType::MultiSCP);
    DMDicomTasking::DestroyInstance();
    DMDicomTasking::DestroyInstance();
    WaitForAll(DicomPostType::SingleSCU);
}

TEST_F(DMDicomTaskingTest, PostingNeverWaitsForTheThreads) {
    std::promise<void> mayEnd;
    Post(DicomPostType::SingleSCU, [&] { mayEnd.get_future().wait(); });
    std::atomic<int> done = 0;
    auto posts = std::async(std::launch::async, [&] {
        for (int i = 0; i < 10000; ++i) // the images of a large study
            Post(DicomPostType::SingleSCU, [&] { ++done; });
    });
    const bool isPosted = posts.wait_for(std::chrono::seconds(20)) == std::future_status::ready;
    EXPECT_TRUE(isPosted);
    mayEnd.set_value();
    posts.wait();
    WaitForAll(DicomPostType::SingleSCU);
    EXPECT_EQ(done, 10000);
}

TEST_F(DMDicomTaskingTest, TheEndWaitsForWorkOnTheUserInterfaceThread) {
    bool isDone = false;
    std::promise<void> started;
    Post(DicomPostType::SingleSCU, [&] {
        started.set_value();
        platform::RunOnUserInterfaceThread([&] { isDone = true; });
    });
    started.get_future().wait();
    DMDicomTasking::DestroyInstance();
    EXPECT_TRUE(isDone);
}
