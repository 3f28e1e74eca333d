#pragma once

#include "WorklistViewer/QualityControl/Dialogs/DMItemDialog.h"

#include <set>

class QGridLayout;

// Shows what an edit is going to change in the archive, before anything is sent.
class DMConfirmationDialog : public DMItemDialog {
public:
    // People: all whom it concerns when they are several.
    DMConfirmationDialog(DMQCActionEdit& action, const std::string& people, QWidget* parent = nullptr);

private:
    void AddConsequences();            // what changes without having been entered, such as the patient's age
    std::string TakeOverTargetStudy(); // answers what it has already
    bool Changes(const Item& item) const;
    void AddRow(std::size_t index, QGridLayout& grid);
    std::set<std::string> GetOriginals(std::uint32_t tag) const; // single images need not have the same value
    std::string DescribeOriginal(std::uint32_t tag) const;
    std::string DescribeLostDifferences() const;
};
