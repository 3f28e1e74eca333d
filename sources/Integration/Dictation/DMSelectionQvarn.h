#pragma once

#include "Integration/Dictation/DMSelection.h"

// All studies of an order are dictated together: their accession numbers are the same up to the first '.'. The
// information system knows which of them have been reported, and is the one to say so.
class DMSelectionQvarn : public DMSelection {
public:
    using DMSelection::DMSelection;

    std::string GetAccessionNumber() const override;
    void SetDictatedStudiesDiagnosed() override {}

private:
    bool ChooseStudies() override;
    bool ChooseAllStudies();
    bool CheckSameAccessionNumber() override;
    bool SelectWithDialog() override;
    const DMAccNumber& GetAccNumberRule() const override;

    bool CheckStudyStatus() const;
    bool AllChosenHaveStatus(const std::string& status) const;
    bool AllChosenHaveDiagnosedStatus(const std::string& status) const;
};
