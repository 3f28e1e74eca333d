#pragma once

#include "Platform/Dialog.h"

class DMAboutDlg : public platform::Dialog {
public:
    explicit DMAboutDlg(QWidget* parent = nullptr);
};
