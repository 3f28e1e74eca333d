#include "Support/ScriptedFileDialogs.h"

#include <gtest/gtest.h>
#include <utility>

namespace test {

ScriptedFileDialogs::ScriptedFileDialogs(std::vector<std::optional<std::string>> choices)
    : choices(std::move(choices)), previous(platform::SetFileDialogPresenter(this)) {}

ScriptedFileDialogs::~ScriptedFileDialogs() {
    platform::SetFileDialogPresenter(previous);
    EXPECT_GE(requests.size(), choices.size()) << "Fewer file dialogs than expected.";
}

std::optional<std::string> ScriptedFileDialogs::Show(const platform::FileDialogRequest& request) {
    requests.push_back(request);
    if (requests.size() <= choices.size())
        return choices[requests.size() - 1];
    ADD_FAILURE() << "Unexpected file dialog: " << request.title;
    return std::nullopt;
}

} // namespace test
