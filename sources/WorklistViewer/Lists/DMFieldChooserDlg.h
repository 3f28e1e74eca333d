#pragma once

#include "Platform/Dialogs/Dialog.h"

class CReportCtrl;

// A small window with the columns that a list could show besides those that it does.
class DMFieldChooserDlg : public platform::Dialog {
public:
    DMFieldChooserDlg(CReportCtrl& list, QWidget* parent);
};
