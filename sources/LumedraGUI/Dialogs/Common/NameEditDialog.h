#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>
#include <vector>

// Edits the name of something that has nothing else to edit.
class NameEditDialog : public platform::Dialog {
public:
    NameEditDialog(const std::string& caption, const std::string& label, std::string name,
                   std::vector<std::string> otherNames, QWidget* parent);

    const std::string& GetName() const { return name; } // without blanks around it

private:
    void OnOK() override;

    std::string name;
    const std::vector<std::string> otherNames;
};
