#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <QObject>

#include <functional>
#include <vector>

namespace test {

// What the dialog tells beside a field whose value it has refused; empty when it tells nothing.
std::string GetFieldNote(const platform::Dialog& dialog);

// Takes the user's place at modal dialogs: each one that opens is handed to the next step, which must end it, usually
// by a click on one of its buttons. A dialog beyond the list, or left open by its step, fails the test and is
// cancelled.
class ScriptedDialogs : public QObject {
public:
    using Step = std::function<void(platform::Dialog&)>;

    explicit ScriptedDialogs(std::vector<Step> steps = {});
    ~ScriptedDialogs() override;

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void Answer(platform::Dialog& dialog);

    std::vector<Step> steps;
    std::size_t next = 0;
    ScriptedDialogs* previous;
};

} // namespace test
