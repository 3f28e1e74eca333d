#pragma once

#include "Integration/Dictation/DMSelection.h"

// The information system alone starts dictations, and names the study. The work list is hidden until their end.
class DMSelectionLindmoor : public DMSelection {
public:
    explicit DMSelectionLindmoor(DMLumedraDoc& document);

private:
    void ParseCommand(const std::string& commandText) override;
    bool CollectStudies() override;
    bool ChooseStudies() override;
    void EnterDictationMode() override;
    void LeaveDictationMode() override;
    void OnStartRefused() override;
    void ReportForeignDictation(const std::string& accessionNumber) const override;
};
