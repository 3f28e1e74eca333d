#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <string>
#include <vector>

class QListWidget;

// Has the user choose one of several archive locations, or of other answers. Without a chosen name he has to.
class DMSelectDataBaseLocationDialog : public platform::Dialog {
public:
    DMSelectDataBaseLocationDialog(const std::string& caption, const std::string& question,
                                   const std::vector<std::string>& names, const std::string& chosenName,
                                   QWidget* parent);

    std::string GetChosenName() const;

private:
    QListWidget* list;
};
