#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"

class QListWidget;

// One or several of the given texts.
class DMSubDialogPredefinedList : public DMSearchFilterSubDialog {
public:
    enum class Choice { One, Several };

    DMSubDialogPredefinedList(QWidget& place, const std::vector<std::string>& texts, Choice choice);

    void SetValues(const std::vector<std::string>& values) override; // in any letter case
    std::vector<std::string> GetValues() const override;
    void StartTyping() override;

private:
    QListWidget* list;
};
