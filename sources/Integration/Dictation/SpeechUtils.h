#pragma once

#include "Integration/Dictation/DMSpeechPatient.h"

class DMLumedraDoc;

// What dictation asks of the work list, and does with the program's windows.
class SpeechUtils {
public:
    explicit SpeechUtils(DMLumedraDoc& document) : document(document) {}

    // The selected patient with his selected studies or, when none is selected, all of his. Nothing when there are
    // none, several patients are selected, or the monitors show other studies: the user has been told.
    std::optional<DMSpeechPatient> CollectPatient() const;
    bool IsStudySelected(const std::string& studyInstanceUid) const;
    std::string DescribeSelectedPatient() const; // empty when there is none

    // In the archive where the study is from, and then in the work list. The user is told when the archive refuses it.
    void SetStudyDiagnosed(const DMSpeechPatient& patient, const DMSpeechStudy& study) const;

    void SetWorkListCommandEnabled(bool enabled) const; // hides the work list, or brings it back
    // These leave everything as it is while a dialog is open.
    void RefreshDisplayedStudies() const; // clears the image windows
    void RefreshWorkList() const;         // not while somebody's images are read, which would go

private:
    DMLumedraDoc& document;
};
