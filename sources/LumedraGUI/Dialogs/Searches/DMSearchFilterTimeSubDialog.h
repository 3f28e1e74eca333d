#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"

class QCheckBox;

namespace platform {
class TimeEdit;
}

// A time of the day, or a range from one to another: "14:30:00", one text for each.
class DMSearchFilterTimeSubDialog : public DMSearchFilterSubDialog {
public:
    explicit DMSearchFilterTimeSubDialog(QWidget& place);

    void SetValues(const std::vector<std::string>& values) override; // an empty end of a range is open
    std::vector<std::string> GetValues() const override;
    void StartTyping() override;
    bool CheckValues() override;

private:
    platform::TimeEdit* begin;
    QCheckBox* isRange;
    platform::TimeEdit* end;
};
