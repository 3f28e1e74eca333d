#pragma once

#include "Platform/Dialogs/Dialog.h"

class QListWidget;

// Lets the user pick one of all attributes that the workstation knows.
class DMSelectDICOMTagDialog : public platform::Dialog {
public:
    explicit DMSelectDICOMTagDialog(QWidget* parent);

    std::string GetSelectedTagName() const;
    std::uint32_t GetSelectedTag() const;

private:
    QListWidget* names;
};
