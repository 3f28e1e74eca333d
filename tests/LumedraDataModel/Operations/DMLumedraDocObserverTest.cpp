#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"

#include "LumedraDataModel/MessageLog.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QCoreApplication>
#include <QGuiApplication>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const DMException failure(DMBasicErrorCode::GENERIC, "on purpose");

class DMLumedraDocObserverTest : public testing::Test {
protected:
    DMLumedraDocObserverTest() { observer->SetWindow(window.GetHandle()); }

    std::vector<unsigned> TakeMessages() {
        QCoreApplication::processEvents();
        return std::exchange(window.messages, {});
    }

    MessageLog window;
    DMDicomTreeElement element{level::Study};
    const std::shared_ptr<DMLumedraDocObserver> observer = std::make_shared<DMLumedraDocObserver>();
};

} // namespace

TEST_F(DMLumedraDocObserverTest, TheOperationDecidesWhatTheWindowHears) {
    using Messages = std::vector<unsigned>;
    const struct {
        OperationType type;
        Messages afterResult, afterError;
    } cases[] = {
        {OperationType::Query, {UWM_DOC_RESULT}, {UWM_DOC_ERROR_TEXT}},
        {OperationType::LoadImages, {UWM_DOC_RESULT}, {UWM_DOC_LOAD_FAILED}},
        {OperationType::CopyTo, {UWM_DOC_ITEM_DONE}, {UWM_DOC_ITEM_DONE}},
        {OperationType::SetAttributes, {}, {UWM_DOC_ERROR_TEXT}},
        {OperationType::Delete, {UWM_DOC_DELETE_RESULT}, {UWM_DOC_DELETE_RESULT}},
        {OperationType::StoreToReceiver, {UWM_DOC_ITEM_DONE}, {UWM_DOC_STORE_FAILED}},
    };
    for (const auto& operation : cases) {
        observer->StartOperation(operation.type);
        observer->OnResult(&element);
        EXPECT_EQ(TakeMessages(), operation.afterResult);
        observer->OnError(failure, &element);
        EXPECT_EQ(observer->GetErrorCount(), 1);
        EXPECT_EQ(TakeMessages(), operation.afterError);

        observer->EnablePosting(false); // errors are told nevertheless
        observer->OnResult(&element);
        observer->OnError(failure, &element);
        EXPECT_EQ(TakeMessages(), operation.afterError);
        observer->EnablePosting(true);
        observer->SetIdle();
        TakeMessages();
    }
    EXPECT_THAT(window.results, ElementsAre(&element, &element));
    EXPECT_EQ(window.errorText, "on purpose");
}

TEST_F(DMLumedraDocObserverTest, AnElementThatIsDeletedMeanwhileIsNotGivenAway) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    observer->StartOperation(OperationType::Query, {study.get()});
    observer->OnResult(study.get());
    study.reset();
    TakeMessages();
    EXPECT_THAT(window.results, ElementsAre(nullptr));
}

TEST_F(DMLumedraDocObserverTest, ProgressIsToldWhenThereAreSteps) {
    const auto makeProgress = [&] {
        observer->ProgressStart();
        observer->ProgressStep();
        observer->ProgressEnd();
        return TakeMessages();
    };
    EXPECT_THAT(makeProgress(), IsEmpty());
    observer->SetProgressRange(1);
    EXPECT_THAT(makeProgress(), ElementsAre(UWM_DOC_PROGRESS_START, UWM_DOC_PROGRESS_STEP, UWM_DOC_PROGRESS_END));
}

TEST_F(DMLumedraDocObserverTest, WithoutAWindowErrorsHaveABoxOfTheirOwn) {
    test::ScriptedMessageBoxes boxes{platform::IDOK};
    const auto windowless = std::make_shared<DMLumedraDocObserver>();
    windowless->StartOperation(OperationType::LoadImages);
    windowless->OnResult(&element);
    windowless->OnError(failure, nullptr);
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
    EXPECT_THAT(TakeMessages(), ElementsAre(UWM_DOC_RESULT, UWM_DOC_LOAD_FAILED));
    observer->SetIdle();
    EXPECT_THAT(TakeMessages(), ElementsAre(UWM_DOC_OPERATION_ENDED));

    observer->StartOperation(OperationType::Delete);
    EXPECT_EQ(observer->GetErrorCount(), 0);
    EXPECT_EQ(observer->GetStepCount(), 0);
}

TEST_F(DMLumedraDocObserverTest, WhatWasReportedBeforeACancelIsNotWanted) {
    observer->StartOperation(OperationType::Query);
    observer->OnResult(&element);
    observer->SetIdle();
    observer->Cancel(); // before the window has looked at it
    observer->StartOperation(OperationType::Query);
    observer->OnResult(&element);
    TakeMessages();
    EXPECT_THAT(window.wanted, ElementsAre(false, false, true));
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
