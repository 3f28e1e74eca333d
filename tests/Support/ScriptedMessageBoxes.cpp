#include "Support/ScriptedMessageBoxes.h"

#include <gtest/gtest.h>

namespace test {

ScriptedMessageBoxes::ScriptedMessageBoxes(std::initializer_list<int> answers)
    : answers(answers), previous(platform::SetMessageBoxPresenter(this)) {}

ScriptedMessageBoxes::~ScriptedMessageBoxes() {
    platform::SetMessageBoxPresenter(previous);
    EXPECT_GE(requests.size(), answers.size()) << "Fewer message boxes than expected.";
}

int ScriptedMessageBoxes::Show(const platform::MessageBoxRequest& request) {
    requests.push_back(request);
    if (requests.size() <= answers.size())
        return answers[requests.size() - 1];
    ADD_FAILURE() << "Unexpected message box: " << request.text;
    return platform::IDCANCEL;
}

std::vector<std::string> ScriptedMessageBoxes::Texts() const {
    std::vector<std::string> texts;
    for (const auto& request : requests)
        texts.push_back(request.text);
    return texts;
}

} // namespace test
