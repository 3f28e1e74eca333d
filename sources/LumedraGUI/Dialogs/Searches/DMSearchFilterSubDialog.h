#pragma once

#include "Platform/Dialogs/ChildForm.h"

#include <string>
#include <vector>

// A form inside a dialog that edits the values of one attribute.
class DMSearchFilterSubDialog : public platform::ChildForm {
public:
    using ChildForm::ChildForm;

    virtual void SetValues(const std::vector<std::string>& values) = 0;
    virtual std::vector<std::string> GetValues() const = 0;

    virtual void ChooseUsual() {}               // for an attribute that the user has just added
    virtual void StartTyping() = 0;             // gives the focus to where the user goes on, as the Tab key does
    virtual bool CheckValues() { return true; } // false: the reason stands beside the wrong one
};
