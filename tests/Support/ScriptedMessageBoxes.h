#pragma once

#include "Platform/Dialogs/MessageBox.h"

#include <initializer_list>
#include <string>
#include <vector>

namespace test {

// Takes the user's place at message boxes: answers them in turn from a list and keeps what they asked. A box beyond the
// list fails the test.
class ScriptedMessageBoxes : public platform::MessageBoxPresenter {
public:
    explicit ScriptedMessageBoxes(std::initializer_list<int> answers = {});
    ~ScriptedMessageBoxes() override;

    int Show(const platform::MessageBoxRequest& request) override;

    std::vector<std::string> Texts() const;
    const std::vector<platform::MessageBoxRequest>& Requests() const { return requests; }

private:
    std::vector<int> answers;
    std::vector<platform::MessageBoxRequest> requests;
    platform::MessageBoxPresenter* previous;
};

} // namespace test
