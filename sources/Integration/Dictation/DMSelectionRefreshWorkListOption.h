#pragma once

#include "Integration/Dictation/DMSelection.h"

// The work list shows after each dictation what is still to be done.
class DMSelectionRefreshWorkListOption : public DMSelection {
public:
    using DMSelection::DMSelection;

private:
    void LeaveDictationMode() override {
        DMSelection::LeaveDictationMode();
        utils.RefreshWorkList();
    }
};
