#pragma once

#include "Platform/Dialogs/Dialog.h"

class DMAboutDlg : public platform::Dialog {
public:
    explicit DMAboutDlg(QWidget* parent = nullptr);
};
