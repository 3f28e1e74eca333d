#pragma once

#include "Platform/Dialogs/Dialog.h"

// Asks for user name and password.
class DMQCLoginDialog : public platform::Dialog {
public:
    explicit DMQCLoginDialog(QWidget* parent = nullptr);

    const std::string& GetUserName() const { return userName; }
    const std::string& GetPassword() const { return password; }

private:
    std::string userName;
    std::string password;
};
