#include "LumedraDataModel/DMLumedraDocObserver.h"

#include "LumedraDataModel/MessageLog.h"
#include "LumedraInfrastructure/DMException.h"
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
        {OperationType::Cancel, {}, {UWM_DOC_ERROR_TEXT}},
        {OperationType::Delete, {UWM_DOC_DELETE_RESULT}, {UWM_DOC_DELETE_RESULT}},
        {OperationType::StoreToReceiver, {UWM_DOC_ITEM_DONE}, {UWM_DOC_STORE_FAILED}},
    };
    for (const auto& operation : cases) {
        observer->StartOperation(operation.type);
        observer->OnResult(&element);
        EXPECT_EQ(TakeMessages(), operation.afterResult);
        observer->OnError(failure);
        EXPECT_EQ(observer->GetErrorCount(), 1);
        EXPECT_EQ(TakeMessages(), operation.afterError);

        observer->EnablePosting(false); // errors are told nevertheless
        observer->OnResult(&element);
        observer->OnError(failure);
        EXPECT_EQ(TakeMessages(), operation.afterError);
        observer->EnablePosting(true);
    }
    EXPECT_THAT(window.results, ElementsAre(&element, &element));
    EXPECT_EQ(window.errorText, "on purpose");
}

TEST_F(DMLumedraDocObserverTest, AnElementThatIsDeletedMeanwhileIsNotGivenAway) {
    auto study = std::make_unique<DMDicomTreeElement>(level::Study);
    observer->StartOperation(OperationType::Query);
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
    windowless->OnError(failure);
    EXPECT_THAT(boxes.Texts(), ElementsAre("on purpose"));
}

TEST_F(DMLumedraDocObserverTest, AQueryGoesWithNoOtherOperation) {
    const auto isBusy = [&](OperationType running, OperationType next) {
        observer->SetIdle();
        observer->StartOperation(running);
        return observer->StartOperation(next);
    };
    EXPECT_TRUE(isBusy(OperationType::Query, OperationType::Query));
    EXPECT_TRUE(isBusy(OperationType::LoadImages, OperationType::Query));
    EXPECT_TRUE(isBusy(OperationType::Query, OperationType::LoadImages));
    EXPECT_FALSE(isBusy(OperationType::LoadImages, OperationType::LoadImages));
    observer->SetIdle();
    EXPECT_FALSE(observer->StartOperation(OperationType::Query));
    EXPECT_TRUE(observer->IsPending());
    EXPECT_TRUE(observer->StartOperation(OperationType::Cancel));
    EXPECT_TRUE(observer->IsCancelled());
}

TEST_F(DMLumedraDocObserverTest, TheWaitCursorStaysAsLongAsTheQuery) {
    const auto isShown = [] { return QGuiApplication::overrideCursor() != nullptr; };
    observer->StartOperation(OperationType::LoadImages);
    observer->SetIdle(); // has raised nothing, and takes nothing back
    observer->StartOperation(OperationType::Query);
    EXPECT_TRUE(isShown());
    observer->SetIdle();
    EXPECT_FALSE(isShown());
    observer->StartOperation(OperationType::Query);
    observer->StartOperation(OperationType::Cancel);
    EXPECT_FALSE(isShown());
}

TEST_F(DMLumedraDocObserverTest, TheSameTextIsKeptOnce) {
    for (const std::string text : {"No memory.", "", "\n[12]", "No memory.", "\n[1]"})
        observer->AppendText(text);
    EXPECT_EQ(observer->GetAppendedText(), "No memory.\n[12]\n[1]");
}
