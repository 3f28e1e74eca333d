#include "DicomDataModel/DMDicomObserver.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomMessenger.h"
#include "DicomDataModel/TestObserver.h"
#include "LumedraInfrastructure/DMException.h"

#include <gtest/gtest.h>
#include <thread>

TEST(DMDicomObserver, OnlyARunningOperationCanBeCancelled) {
    TestObserver observer;
    observer.Cancel();
    EXPECT_FALSE(observer.IsCancelled());
    observer.SetRunning();
    EXPECT_TRUE(observer.IsRunning());
    observer.Cancel();
    EXPECT_TRUE(observer.IsCancelled());
    EXPECT_FALSE(observer.IsRunning());
    observer.WaitWhileRunning(); // returns at once
    observer.SetIdle();
    EXPECT_FALSE(observer.IsCancelled());
}

TEST(DMDicomObserver, PendingOperationsNeverGoBelowNone) {
    TestObserver observer;
    EXPECT_EQ(observer.DecrementPending(), 0);
    for (int i = 0; i < 3; ++i)
        observer.IncrementPending();
    EXPECT_EQ(observer.DecrementPending(), 2);
    observer.SetIdle();
    EXPECT_TRUE(observer.IsPending());
    observer.ResetPending();
    EXPECT_FALSE(observer.IsPending());
}

TEST(DMDicomObserver, WhoeverWaitsFindsTheDataSet) {
    TestObserver observer;
    observer.SetRunning();
    observer.IncrementPending();
    auto dataset = std::make_unique<DMDataset>();
    const DMDataset* const sent = dataset.get();
    std::thread worker([&] { EXPECT_TRUE(observer.Finish(std::move(dataset))); });
    observer.WaitWhileRunning();
    EXPECT_EQ(observer.TakeValue().get(), sent);
    EXPECT_EQ(observer.TakeValue(), nullptr);
    worker.join();
    EXPECT_FALSE(observer.IsPending());
}

TEST(DMDicomMessenger, NeedsAnObserver) {
    try {
        DMDicomMessenger(nullptr, nullptr);
        FAIL();
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMBasicErrorCode::ARGUMENT_INVALID);
        EXPECT_EQ(exception.GetDescription(), "");
    }
}
