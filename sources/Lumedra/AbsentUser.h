#pragma once

#include "Platform/Dialogs/MessageBox.h"

#include <string>
#include <vector>

// Stands in for the user while the program ends because the desktop's session does: nobody reads its messages any more.
// They are answered cautiously, written down, and shown when the program starts the next time.
class AbsentUser : public platform::MessageBoxPresenter {
public:
    AbsentUser();
    ~AbsentUser() override;
    AbsentUser(const AbsentUser&) = delete;
    AbsentUser& operator=(const AbsentUser&) = delete;

    int Show(const platform::MessageBoxRequest& request) override;

private:
    std::vector<std::string> missed;
    platform::MessageBoxPresenter* const previous;
};
