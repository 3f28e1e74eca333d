#pragma once

#include "Integration/Dictation/CSpeechDlg.h"

// Also tells how far the studies and their reports are.
class DMQvarnSpeechDlg : public CSpeechDlg {
public:
    explicit DMQvarnSpeechDlg(const DMSpeechPatient& patient, QWidget* parent = nullptr);
};
