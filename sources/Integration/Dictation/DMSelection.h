#pragma once

#include "Integration/Dictation/DMSpeechPatient.h"

class DMLumedraDoc;

// Decides which studies are dictated together, and which of them a finished dictation was about. Sites differ in that:
// each has a class of its own, derived from this one.
class DMSelection {
public:
    explicit DMSelection(DMLumedraDoc& document) : document(document) {}
    virtual ~DMSelection() = default;

    // The steps of a dictation, as DMSpeechSystem takes them.
    bool Prepare(const std::string& commandText); // false: nothing is to be dictated, and the user knows why
    void Commit();                                // the dictation system has begun
    virtual void Reset();                         // the dictation has ended, or has not begun

    virtual std::string GetAccessionNumber() const; // for the dictation system
    const DMSpeechStudy& GetFirstChosenStudy() const;
    const DMSpeechPatient& GetPatient() const { return patient; }

    // When the dictation system reports the end.
    virtual bool IsOwnDictation(const std::string& accessionNumber);
    virtual void SetDictatedStudiesDiagnosed();
    bool IsFinishedStudyDisplayed(); // else the user is told

private:
    DMLumedraDoc& document;
    DMSpeechPatient patient;
};
