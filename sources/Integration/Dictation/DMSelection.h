#pragma once

#include "Integration/Dictation/DMAccNumber.h"
#include "Integration/Dictation/SpeechUtils.h"

// Decides which studies are dictated together, and which of them a finished dictation was about. Sites differ in that:
// each has a class of its own, derived from this one.
//
// Usually these are the selected studies of the selected patient that are not diagnosed yet and have one accession
// number. The user is asked where that leaves a choice.
class DMSelection {
public:
    explicit DMSelection(DMLumedraDoc& document) : utils(document) {}
    virtual ~DMSelection() = default;
    DMSelection(const DMSelection&) = delete;
    DMSelection& operator=(const DMSelection&) = delete;

    // The steps of a dictation, as DMSpeechSystem takes them.
    bool Prepare(const std::string& commandText); // false: nothing is to be dictated, and the user knows why
    bool IsPreparing() const { return isPreparing; }
    void Commit(); // the dictation system has begun
    void Reset();  // the dictation has ended, or has not begun

    virtual std::string GetAccessionNumber() const; // for the dictation system
    const DMSpeechStudy& GetFirstChosenStudy() const { return chosenStudies.at(0); }
    const DMSpeechPatient& GetPatient() const { return patient; }

    // When the dictation system reports the end.
    bool IsOwnDictation(const std::string& accessionNumber);
    virtual void SetDictatedStudiesDiagnosed();
    bool IsFinishedStudyDisplayed(); // else the user is told

protected:
    using Studies = std::vector<DMSpeechStudy>;

    // The steps of Prepare. Those that answer false have told the user why.
    virtual void ParseCommand(const std::string& commandText);
    virtual bool CollectStudies();
    virtual bool ChooseStudies();

    // Helps to collect: the studies that the command asks for, if it names any.
    virtual bool IsWanted(const DMSpeechStudy& study) const;
    virtual bool ContinueWithOthers(); // there is none; true: with all that were collected

    // These help to choose.
    bool CheckPatient() const; // who has no ID could be anybody
    virtual bool CheckSameAccessionNumber();
    virtual bool SelectWithDialog();
    virtual const DMAccNumber& GetAccNumberRule() const;

    virtual void EnterDictationMode();
    virtual void LeaveDictationMode();
    virtual void OnStartRefused() {} // another dictation is in progress
    virtual void ReportForeignDictation(const std::string& accessionNumber) const;

    // What stands behind the option in a command, up to the end mark if there is one.
    static std::string GetOption(const std::string& commandText, std::string_view option, std::string_view end);
    // Of the study that is to be dictated next, else of the newest one.
    std::string GetDisplayedAccessionNumber() const;

    const SpeechUtils utils;
    DMSpeechPatient patient;
    Studies chosenStudies;
    std::string wantedNumber; // the command's accession number, if it has one
    bool selectionRequested = false;

private:
    void ReportDictationInProgress();
    bool ConfirmRedictation();

    bool isPreparing = false;
    std::string startedNumber; // as the dictation system knows the dictation in progress
};
