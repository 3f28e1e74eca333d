#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <cstdint>
#include <string>
#include <vector>

class DMQCActionEdit;

// The base of the dialogs that lead through a change of attributes: the attributes that the action may change, and the
// way on and back.
class DMItemDialog : public platform::Dialog {
public:
    enum class Result { Cancelled = 0, Back = 1, Next = 2 };

    Result GetResult() const { return result; }

protected:
    struct Item {
        std::uint32_t tag;
        std::string name;
        int level; // at which the attribute is defined
        std::string original;
        std::string newValue;
    };

    DMItemDialog(const std::string& caption, DMQCActionEdit& action, QWidget* parent);

    // The rows have more room than the window: they can be scrolled.
    QWidget* MakeScrollable(QLayout* rows);
    // Each column of controls has room for the numbers of 14 rows; further ones begin anew, a thousand higher.
    static int GetControlId(int first, std::size_t row);

    void OnNext() { End(Result::Next, platform::IDOK); }
    void OnBack() { End(Result::Back, platform::IDCANCEL); }
    void OnCancel() override { End(Result::Cancelled, platform::IDCANCEL); }

    DMQCActionEdit& action;
    std::vector<Item> items;

private:
    void End(Result newResult, int modalResult);

    Result result = Result::Cancelled;
};
