#pragma once

#include "Platform/Dialogs/MessageBox.h"

namespace platform {

// While this lives on the user-interface thread, nobody waits until a message has been read: boxes that ask nothing
// stay open beside the user's work. In the end the last one has the keyboard, whatever windows came after it: Enter,
// which is meant for it, would open the patient that it warns of.
class UnawaitedMessageBoxes : public MessageBoxPresenter {
public:
    enum class About { Program, ShownImages };

    explicit UnawaitedMessageBoxes(About subject = About::Program)
        : subject(subject), previous(SetMessageBoxPresenter(this)) {}
    ~UnawaitedMessageBoxes() override;
    UnawaitedMessageBoxes(const UnawaitedMessageBoxes&) = delete;
    UnawaitedMessageBoxes& operator=(const UnawaitedMessageBoxes&) = delete;

    // When they are about something that the user has left
    static void CloseAll();
    static void CloseAll(About subject);

private:
    int Show(const MessageBoxRequest& request) override;
    bool IsForUser() const; // and no other presenter takes his place

    const About subject;
    MessageBoxPresenter* const previous;
    bool hasShownAny = false;
};

} // namespace platform
