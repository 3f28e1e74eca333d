#pragma once

#include "Integration/Dictation/DMSelection.h"

// The accession number is scanned. Its first six characters count.
class DMSelectionOstvale : public DMSelection {
public:
    using DMSelection::DMSelection;

    std::string GetAccessionNumber() const override;

private:
    void ParseCommand(const std::string& commandText) override;
    bool IsWanted(const DMSpeechStudy& study) const override;
    bool ContinueWithOthers() override;
    bool SelectWithDialog() override;
    const DMAccNumber& GetAccNumberRule() const override;
};
