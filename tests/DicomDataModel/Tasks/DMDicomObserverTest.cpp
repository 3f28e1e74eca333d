#include "DicomDataModel/Tasks/DMDicomObserver.h"

#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "DicomDataModel/TestObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <gtest/gtest.h>

TEST(DMDicomObserver, ACancelEndsTheRunningOperationButNotTheNext) {
    TestObserver observer;
    observer.Cancel();
    EXPECT_FALSE(observer.IsCancelled()) << "nothing runs";
    observer.SetRunning();
    observer.IncrementPending();
    EXPECT_TRUE(observer.IsRunning());
    const auto stop = observer.GetStopToken();
    observer.Cancel();
    EXPECT_TRUE(observer.IsCancelled());
    EXPECT_TRUE(stop.stop_requested());
    EXPECT_FALSE(observer.IsRunning());
    EXPECT_FALSE(observer.IsPending());
    observer.WaitWhileRunning(); // returns at once
    observer.SetIdle();
    EXPECT_TRUE(observer.IsCancelled());

    observer.SetRunning();
    EXPECT_FALSE(observer.IsCancelled());
    EXPECT_FALSE(observer.GetStopToken().stop_requested());
}

TEST(DMDicomObserver, AnOperationLastsUntilItsLastRequestHasEnded) {
    TestObserver observer;
    observer.SetRunning();
    observer.IncrementPending();
    observer.IncrementPending();
    observer.SetIdle();
    EXPECT_TRUE(observer.IsRunning());
    observer.SetIdle();
    EXPECT_FALSE(observer.IsRunning());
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

TEST(DMDicomMessenger, NeedsAnObserver) {
    try {
        DMDicomMessenger(nullptr, nullptr);
        FAIL();
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetErrorCode(), DMBasicErrorCode::ARGUMENT_INVALID);
        EXPECT_EQ(exception.GetDescription(), "");
    }
}
