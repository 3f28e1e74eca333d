#include "Integration/Dictation/DMSpeechSystem.h"

#include "Integration/Dictation/DMSelection.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/DictationServer.h"
#include "Integration/Dictation/SpeechState.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"
#include "Platform/Windows/UserWait.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

bool IsReady(const std::future<std::int32_t>& answer) {
    return answer.wait_for(0s) == std::future_status::ready;
}

bool IsAccessionNumber(const std::string& text) {
    return !text.empty() && text != "0";
}

} // namespace

// The start

bool DMSpeechSystem::StartDictation(const std::string& commandText) {
    try {
        if (!selection.Prepare(commandText))
            return false;
        const bool isStarted = SendStartDictation();
        isStarted ? selection.Commit() : selection.Reset();
        return isStarted;
    } catch (...) {
        selection.Reset();
        throw;
    }
}

bool DMSpeechSystem::SendStartDictation() {
    const DictationOrder order{selection.GetAccessionNumber(), selection.GetFirstChosenStudy(), GetDictationTextC(),
                               GetDictationTextD()};
    try {
        const auto result = WaitForAnswer(order);
        return result && CheckStartResult(*result);
    } catch (const dictation::Failure& failure) {
        if (failure.GetStatus() == dictation::isBusy)
            return CheckStartResult(dictation::isBusy);
        DMSpeechMessage::CouldNotCreateInstance(GetInstanceName(), failure.GetStatus());
        return false;
    }
}

bool DMSpeechSystem::CheckStartResult(std::int32_t result) {
    if (result == dictation::isBusy)
        DMSpeechMessage::DictationAlreadyInProgress();
    else if (result != dictation::started)
        DMSpeechMessage::StartDictationFailed(result);
    return result == dictation::started;
}

// A product cannot be stopped while it is at it: when the user gives it up, its thread is left behind.
std::optional<std::int32_t> DMSpeechSystem::WaitForAnswer(const DictationOrder& order) {
    if (answer.valid())
        throw dictation::Failure(dictation::noAnswer); // to the start before this one
    std::promise<std::int32_t> promise;
    answer = promise.get_future();
    std::thread([self = shared_from_this(), order, promise = std::move(promise)]() mutable {
        try {
            promise.set_value(self->CallStartDictation(order));
        } catch (const std::exception&) {
            promise.set_exception(std::current_exception());
        }
        platform::PostToUserInterfaceThread([self, person = order.study.person] { self->OnLateAnswer(person); });
    }).detach();

    const auto isOver = [this] { return IsReady(answer); };
    const auto getText = [] { return std::string("Waiting for the dictation system..."); };
    if (!platform::LetUserWait({.isOver = isOver, .getText = getText}))
        return {};
    return answer.get();
}

// Only the answers to starts that were given up are still there.
void DMSpeechSystem::OnLateAnswer(const DMSpeechPerson& person) {
    if (!answer.valid() || !IsReady(answer))
        return;
    try {
        if (answer.get() == dictation::started)
            DMSpeechMessage::StartedAfterAll(person.Describe());
    } catch (const dictation::Failure&) {
        // as the user has wanted it
    }
}

// The end

// All is settled before the user is told anything, for he may begin with something else then.
void DMSpeechSystem::HandleDictationFinished(const std::string& accessionNumber, int resultCode) {
    const platform::DelayedMessageBoxes boxes;
    DMSpeechMessage::TraceFinishedReceived(resultCode);
    const bool isOwn = selection.IsOwnDictation(accessionNumber);
    if (!IsDictationInProgress())
        return;
    if (isOwn)
        CompleteDictation(accessionNumber, resultCode);
    else if (IsAccessionNumber(accessionNumber))
        return; // another dictation has ended, ours goes on
    else if (resultCode == GetCompletedResultCode() && selection.GetAccessionNumber().empty())
        DMSpeechMessage::NotMarkedWithoutNumber(GetDictationPatient().person.Describe());
    selection.Reset();
}

void DMSpeechSystem::CompleteDictation(const std::string& accessionNumber, int resultCode) {
    DMSpeechMessage::TraceDictationReturned(accessionNumber);
    if (resultCode == GetCompletedResultCode())
        selection.SetDictatedStudiesDiagnosed();
    if (selection.IsFinishedStudyDisplayed())
        utils.RefreshDisplayedStudies();
}

const DMSpeechPatient& DMSpeechSystem::GetDictationPatient() const {
    return selection.GetPatient();
}

bool DMSpeechSystem::IsAskingUser() const {
    return selection.IsPreparing();
}

void DMSpeechSystem::GiveUpDictation() {
    selection.Reset();
}
