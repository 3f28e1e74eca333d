#pragma once

#include "Platform/MessageBox.h"

namespace platform {

// While this lives on the user-interface thread, nobody waits until a message has been read: boxes that ask nothing
// stay open beside the user's work.
class UnawaitedMessageBoxes : public MessageBoxPresenter {
public:
    UnawaitedMessageBoxes() : previous(SetMessageBoxPresenter(this)) {}
    ~UnawaitedMessageBoxes() override { SetMessageBoxPresenter(previous); }
    UnawaitedMessageBoxes(const UnawaitedMessageBoxes&) = delete;
    UnawaitedMessageBoxes& operator=(const UnawaitedMessageBoxes&) = delete;

    static void CloseAll(); // when they are about something that the user has left

private:
    int Show(const MessageBoxRequest& request) override;

    MessageBoxPresenter* const previous;
};

} // namespace platform
