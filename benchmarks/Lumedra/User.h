#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "Platform/Dialogs/MessageBox.h"

#include <QApplication>
#include <QPushButton>
#include <QTimer>

// Accepts the conditions, reads no message boxes and, when told so, does not wait for an archive any longer.
class User : private platform::MessageBoxPresenter {
public:
    User() {
        platform::SetMessageBoxPresenter(this);
        QObject::connect(&timer, &QTimer::timeout, [this] { Act(); });
        timer.start(10);
    }
    ~User() override { platform::SetMessageBoxPresenter(nullptr); }

    bool isPatient = true;
    std::string lastMessage;

private:
    void Act() {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (auto* const known = qobject_cast<platform::Dialog*>(dialog))
            known->EndDialog(platform::IDOK);
        else if (dialog && !isPatient)
            dialog->findChild<QPushButton*>()->click();
    }
    int Show(const platform::MessageBoxRequest& request) override {
        lastMessage = request.text;
        return platform::IDOK;
    }

    QTimer timer;
};
