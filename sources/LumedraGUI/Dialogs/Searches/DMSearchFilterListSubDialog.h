#pragma once

#include "LumedraGUI/Dialogs/Searches/DMSearchFilterSubDialog.h"

class QListWidget;
class QListWidgetItem;

// An ordered list of texts, such as modalities, which the user adds, changes, deletes and moves.
class DMSearchFilterListSubDialog : public DMSearchFilterSubDialog {
public:
    explicit DMSearchFilterListSubDialog(QWidget& place, const std::vector<std::string>& values = {});

    void SetValues(const std::vector<std::string>& values) override;
    std::vector<std::string> GetValues() const override; // without empty ones

    void StartTyping() override { StartNewEntry(); }
    void StartNewEntry(); // at the end; the user types its text
    void DeleteSelectedEntries();
    void MoveSelectedUp() { MoveSelected(-1); }
    void MoveSelectedDown() { MoveSelected(1); }

private:
    void Append(const std::string& text);
    void MoveSelected(int step);
    void TidyUp();
    bool eventFilter(QObject* object, QEvent* event) override;

    QListWidget* list;
};

// Several may be typed in one line.
class ModalityListSubDialog : public DMSearchFilterListSubDialog {
public:
    using DMSearchFilterListSubDialog::DMSearchFilterListSubDialog;

    std::vector<std::string> GetValues() const override; // in capitals, as images have them
};
