#pragma once

#include "Platform/Dialogs/Dialog.h"

// What a list shows: patients, studies, series or images, and below which title.
class DMListViewConfigurationDlg : public platform::Dialog {
public:
    DMListViewConfigurationDlg(int level, std::string title, QWidget* parent);

    int GetSelectedLevel() const { return level; }
    const std::string& GetHeaderText() const { return title; }

private:
    void OnOK() override;

    int level;
    std::string title;
};
