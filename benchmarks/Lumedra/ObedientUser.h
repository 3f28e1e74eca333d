#pragma once

#include "Lumedra/DMLumedraApp.h"
#include "Platform/Dialogs/Dialog.h"
#include "Platform/Dialogs/MessageBox.h"

#include <QSocketNotifier>

class DMImage;
class DMQCAction;

// Sits at the workstation and does what an OrderedWorkstation is told. Reads all messages out, and says no to all
// questions.
class ObedientUser : private QObject, private platform::MessageBoxPresenter {
public:
    explicit ObedientUser(int socket);
    ~ObedientUser() override;

    void Serve(DMLumedraApp& app); // from now on

private:
    void Say(std::string text) const;
    int Show(const platform::MessageBoxRequest& request) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void Answer(platform::Dialog& dialog);
    bool FindPatient(platform::Dialog& dialog) const;

    void OnOrder();
    std::string CarryOutOrder(); // these answer what is said of it
    std::string Mark(const std::string& uid);
    std::string ChangeArchive(DMImage& image); // by quality control
    std::unique_ptr<DMQCAction> MakeAction(DMImage& image) const;

    void AskArchive();
    void WaitForWorkList() const;
    DMImage* FindImage(const std::string& uid) const; // in the work list
    DMImage* OpenImage(const std::string& uid);       // null when it does not come
    bool Rest() const;

    const int socket;
    QSocketNotifier notifier;
    DMLumedraApp* app = nullptr;
    std::vector<std::string> order;
    DMQCAction* action = nullptr; // that the dialogs are about
    int editDialogs = 0;          // of it
    bool hasBegun = false;
    std::string lastMessage;
};
