#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>
#include <vector>

class ModalityListSubDialog;

// Edits the modalities to which a way of viewing applies.
class DMModalityListDialog : public platform::Dialog {
public:
    std::vector<std::string> GetModalities() const;

protected:
    DMModalityListDialog(const std::string& caption, const std::string& explanation,
                         const std::vector<std::string>& modalities, QWidget* parent);

private:
    ModalityListSubDialog* list;
};

class DMPictorialIndexConfigurationEditDialog : public DMModalityListDialog {
public:
    DMPictorialIndexConfigurationEditDialog(const std::vector<std::string>& modalities, QWidget* parent)
        : DMModalityListDialog("Pictorial Index",
                               "Series of these modalities show a picture of each image, all others one of the first:",
                               modalities, parent) {}
};

class DMNavigationConfigurationEditDialog : public DMModalityListDialog {
public:
    DMNavigationConfigurationEditDialog(const std::vector<std::string>& modalities, QWidget* parent)
        : DMModalityListDialog(
              "Navigation", "For these modalities the next series follows on the last image of a series:", modalities,
              parent) {}
};
