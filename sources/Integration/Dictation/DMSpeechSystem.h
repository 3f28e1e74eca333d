#pragma once

#include "Integration/Dictation/DMSpeechPatient.h"
#include "Integration/Dictation/SpeechUtils.h"

#include <cstdint>
#include <future>

class DMSelection;

// What a dictation system gets to know of a dictation. Each takes its own part of it.
struct DictationOrder {
    std::string accessionNumber;
    DMSpeechStudy study; // the first of those that are dictated together
    std::string textC;   // of the information system, for those that take it
    std::string textD;
};

// An outside system that records dictations. The selection knows which. For the user-interface thread; each product has
// a class of its own in DictationSystems.h.
class DMSpeechSystem : public std::enable_shared_from_this<DMSpeechSystem> {
public:
    DMSpeechSystem(DMSelection& selection, DMLumedraDoc& document) : selection(selection), utils(document) {}
    virtual ~DMSpeechSystem() = default;

    bool StartDictation(const std::string& commandText); // false: the user knows why
    void HandleDictationFinished(const std::string& accessionNumber, int resultCode);
    bool IsAskingUser() const; // and has not called the dictation system yet
    void GiveUpDictation();    // nothing is marked as diagnosed
    const DMSpeechPatient& GetDictationPatient() const;

private:
    virtual int GetCompletedResultCode() const { return 0; }
    virtual std::string GetInstanceName() const = 0; // of the product's object, for the log
    // Answers what the product has answered, or throws a dictation::Failure. Runs on a thread of its own, but never
    // twice at once.
    virtual std::int32_t CallStartDictation(const DictationOrder& order) = 0;

    bool SendStartDictation();
    static bool CheckStartResult(std::int32_t result);
    std::optional<std::int32_t> WaitForAnswer(const DictationOrder& order); // none: the user has given it up
    void OnLateAnswer(const DMSpeechPerson& person);
    void CompleteDictation(const std::string& accessionNumber, int resultCode);

    DMSelection& selection;
    const SpeechUtils utils;
    std::future<std::int32_t> answer; // valid as long as the product owes one
};
