#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <QTimer>

class DMDataset;
class DMQCAction;

// Carries an action out, transaction by transaction, and shows how far it is. When something goes wrong, the user stops
// it or the program ends, no other transaction begins.
class DMModifyProgressDialog : public platform::Dialog {
public:
    explicit DMModifyProgressDialog(DMQCAction& action, QWidget* parent = nullptr);

    void TellOutcome() const; // how much the archive has confirmed, unless that is all
    bool IsDone() const { return confirmed == total; }
    // Nothing is half done and nothing goes on, so that all can be tried again. Images that were stored are known.
    bool IsRefused() const;

private:
    bool OnInitDialog() override;
    void OnCancel() override;

    void Advance();
    void StartTransaction();
    void AskForProgress();
    void Evaluate(int status);
    void Fail(const std::string& reason, platform::MessageBoxIcon icon);
    void ShowSteps(const DMDataset& progress);
    void ShowTransactions();

    DMQCAction& action;
    const int total;           // transactions
    int confirmed = 0;         // by the archive
    bool isPending = false;    // the archive is at work
    int unanswered = 0;        // questions about that
    bool isUnanswered = false; // the order itself
    bool isStopped = false;    // when that is over
    bool isGivenUp = false;    // at once
    std::string failure;
    platform::MessageBoxIcon failureIcon = platform::MessageBoxIcon::Warning;
    QTimer timer;
};
