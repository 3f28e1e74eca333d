#pragma once

#include "Platform/Dialogs/Dialog.h"

#include <functional>
#include <string>
#include <vector>

class QListWidget;

// Lists named objects and tells what the user wants of them. It changes none itself: its results are IDOK for Close,
// IDCANCEL for Escape, and those below.
class DMGenericListingDialog : public platform::Dialog {
public:
    static constexpr int newResult = 100;
    static constexpr int editResult = 101; // of the selected object

    // Each object has a name and a description. The list begins with the selected name, if there is such a one. An
    // object that may not be deleted stays in the list.
    DMGenericListingDialog(const std::string& caption, std::vector<std::string> names,
                           std::vector<std::string> descriptions, const std::string& selectedName = {},
                           QWidget* parent = nullptr, std::function<bool(const std::string&)> mayDelete = {});

    std::string GetSelectedName() const; // empty when none is selected
    const std::vector<std::string>& GetDeletedNames() const { return deletedNames; }

private:
    void ShowSelection();
    void Edit();
    void Delete();

    std::vector<std::string> names; // by the rows of the list
    std::vector<std::string> descriptions;
    std::function<bool(const std::string&)> mayDelete;
    std::vector<std::string> deletedNames; // the first deleted first
    QListWidget* list;
};
