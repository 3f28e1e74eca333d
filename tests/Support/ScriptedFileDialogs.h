#pragma once

#include "Platform/Dialogs/FileDialog.h"

#include <optional>
#include <string>
#include <vector>

namespace test {

// Takes the user's place at file dialogs: chooses from a list and keeps what was asked. A dialog beyond the list fails
// the test.
class ScriptedFileDialogs : public platform::FileDialogPresenter {
public:
    explicit ScriptedFileDialogs(std::vector<std::optional<std::string>> choices = {});
    ~ScriptedFileDialogs() override;

    std::optional<std::string> Show(const platform::FileDialogRequest& request) override;

    const std::vector<platform::FileDialogRequest>& Requests() const { return requests; }

private:
    std::vector<std::optional<std::string>> choices;
    std::vector<platform::FileDialogRequest> requests;
    platform::FileDialogPresenter* previous;
};

} // namespace test
