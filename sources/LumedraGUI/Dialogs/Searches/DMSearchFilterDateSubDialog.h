#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"

class QSpinBox;

namespace platform {
class DateEdit;
}

// A date, or a range from its first to its last day: "20260131", one text for each. Those that are not about births can
// also be counted back from the moment of the query: "TODAY", "HOURS04", "DAYS7".
class DMSearchFilterDateSubDialog : public DMSearchFilterSubDialog {
public:
    enum class Kind { AnyDate, BirthDate };

    DMSearchFilterDateSubDialog(QWidget& place, Kind kind);

    void SetValues(const std::vector<std::string>& values) override; // an empty end of a range is open
    std::vector<std::string> GetValues() const override;             // none while the user has chosen nothing
    void ChooseUsual() override;
    void StartTyping() override;
    bool CheckValues() override;

private:
    platform::DateEdit* NewDateEdit(int id, const QDate& shown);
    void Choose(int button);
    int GetChoice() const; // the number of the button that is on; 0: none
    void EnableFields();

    QSpinBox* hours;
    QSpinBox* days;
    platform::DateEdit* date;
    platform::DateEdit* start;
    platform::DateEdit* end;
};
