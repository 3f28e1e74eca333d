#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include "LumedraDataModel/OperationLog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QCoreApplication>
#include <QGuiApplication>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using enum OperationNews;

namespace {

const DMException failure(DMBasicErrorCode::GENERIC, "on purpose");

class DMLumedraDocObserverTest : public testing::Test {
protected:
    std::vector<OperationNews> TakeNews() {
        QCoreApplication::processEvents();
        return std::exchange(log.news, {});
    }

    OperationLog log;
    DMDicomTreeElement element{level::Study};
    const std::shared_ptr<DMLumedraDocObserver> observer = std::make_shared<DMLumedraDocObserver>(&log);
};

} // namespace

TEST_F(DMLumedraDocObserverTest, TheOperationDecidesWhatIsTold) {
    using News = std::vector<OperationNews>;
    const struct {
        OperationType type;
        News afterResult, afterError;
    } cases[] = {
        {OperationType::Query, {Result}, {Error}},       {OperationType::LoadImages, {Result}, {Progress}},
        {OperationType::CopyTo, {Progress}, {Progress}}, {OperationType::SetAttributes, {}, {Error}},
        {OperationType::Delete, {Progress}, {Progress}}, {OperationType::StoreToReceiver, {Progress}, {Progress}},
    };
    for (const auto& operation : cases) {
        observer->StartOperation(operation.type);
        observer->OnResult(&element);
        EXPECT_EQ(TakeNews(), operation.afterResult);
        observer->OnError(failure, &element);
        EXPECT_EQ(observer->GetErrorCount(), 1);
        EXPECT_EQ(TakeNews(), operation.afterError);

        observer->EnablePosting(false); // errors are told nevertheless
        observer->OnResult(&element);
        observer->OnError(failure, &element);
        EXPECT_EQ(TakeNews(), operation.afterError);
        observer->EnablePosting(true);
        observer->SetIdle();
        TakeNews();
    }
    EXPECT_THAT(log.results, ElementsAre(&element, &element));
    EXPECT_EQ(log.errorText, "on purpose");
}

TEST_F(DMLumedraDocObserverTest, AnElementThatIsDeletedMeanwhileIsNotGivenAway) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    observer->StartOperation(OperationType::Query, {study.get()});
    observer->OnResult(study.get());
    study.reset();
    TakeNews();
    EXPECT_THAT(log.results, ElementsAre(nullptr));
}

TEST_F(DMLumedraDocObserverTest, ProgressIsToldWhenThereAreSteps) {
    const auto makeProgress = [&] {
        observer->ProgressStart();
        observer->ProgressStep();
        observer->ProgressEnd();
        return TakeNews();
    };
    EXPECT_THAT(makeProgress(), IsEmpty());
    observer->SetProgressRange(1);
    EXPECT_THAT(makeProgress(), ElementsAre(Progress, Progress, Progress));
}

TEST_F(DMLumedraDocObserverTest, WithoutAListenerErrorsHaveABoxOfTheirOwn) {
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    const auto alone = std::make_shared<DMLumedraDocObserver>();
    alone->StartOperation(OperationType::LoadImages);
    alone->OnResult(&element);
    alone->OnError(failure, nullptr);
    EXPECT_THAT(boxes.Texts(), ElementsAre("on purpose"));
}

TEST_F(DMLumedraDocObserverTest, AnOperationKnowsHowItGoes) {
    observer->StartOperation(OperationType::LoadImages, {&element});
    for (int request = 0; request < 3; ++request)
        observer->IncrementPending();
    observer->OnResult(&element);
    observer->SetIdle();
    observer->OnError(failure, &element);
    observer->SetIdle();
    EXPECT_EQ(observer->GetStepCount(), 2);
    EXPECT_TRUE(observer->IsAbout(element));
    const auto failures = observer->GetFailures();
    ASSERT_EQ(failures.size(), 1u);
    EXPECT_EQ(failures[0].element.Get(), &element);
    EXPECT_EQ(failures[0].reason, "on purpose");
    EXPECT_THAT(TakeNews(), ElementsAre(Result, Progress));
    observer->SetIdle();
    EXPECT_THAT(TakeNews(), ElementsAre(Ended));

    observer->StartOperation(OperationType::Delete);
    EXPECT_EQ(observer->GetErrorCount(), 0);
    EXPECT_EQ(observer->GetStepCount(), 0);
}

TEST_F(DMLumedraDocObserverTest, WhatWasReportedBeforeACancelIsNotWanted) {
    observer->StartOperation(OperationType::Query);
    observer->OnResult(&element);
    observer->SetIdle();
    observer->Cancel(); // before anybody has heard of it
    observer->StartOperation(OperationType::Query);
    observer->OnResult(&element);
    TakeNews();
    EXPECT_THAT(log.wanted, ElementsAre(false, false, true));
}

TEST_F(DMLumedraDocObserverTest, TheCursorIsBusyAsLongAsTheQuery) {
    const auto isShown = [] { return QGuiApplication::overrideCursor() != nullptr; };
    observer->StartOperation(OperationType::LoadImages);
    observer->SetIdle(); // has raised nothing, and takes nothing back
    observer->StartOperation(OperationType::Query);
    EXPECT_TRUE(isShown());
    observer->SetIdle();
    EXPECT_FALSE(isShown());
    observer->StartOperation(OperationType::Query);
    observer->Cancel();
    EXPECT_FALSE(isShown());
}

TEST_F(DMLumedraDocObserverTest, TheSameTextIsKeptOnce) {
    for (const std::string text : {"No memory.", "", "\n[12]", "No memory.", "\n[1]"})
        observer->AppendText(text);
    EXPECT_EQ(observer->GetAppendedText(), "No memory.\n[12]\n[1]");
}
