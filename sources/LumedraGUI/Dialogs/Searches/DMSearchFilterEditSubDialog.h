#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"

class QLineEdit;

// One text.
class DMSearchFilterEditSubDialog : public DMSearchFilterSubDialog {
public:
    explicit DMSearchFilterEditSubDialog(QWidget& place);

    void SetValues(const std::vector<std::string>& values) override;
    std::vector<std::string> GetValues() const override; // none for an empty text
    void StartTyping() override;

private:
    QLineEdit* text;
};
