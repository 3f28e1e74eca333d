#pragma once

#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "WorklistViewer/QualityControl/Dialogs/DMItemDialog.h"

#include <set>

class DMArchiveLocation;
class DMDicomTreeElement;
class QGridLayout;
class QLineEdit;
class ValueBox;

// Where the user makes the new values for an action: he types them, or takes over those of another patient, study or
// series. What he has done is still there when the dialog is shown again.
class DMEditDialog : public DMItemDialog {
public:
    DMEditDialog(DMQCActionEdit& action, const DMArchiveLocation& workListServer, QWidget* parent = nullptr);

    DMDicomAttributesContainer GetNewValues() const;
    std::set<std::uint32_t> GetChosenTags() const; // whose new values the user has typed or taken over
    void GoToValue(std::uint32_t tag);

private:
    struct Fields {
        QWidget* name;
        ValueBox* original;
        QLineEdit* newValue;
        ValueBox* match;
        bool isTakenOver = false; // the new value; whether it was typed, its edit knows
    };
    using Box = ValueBox* Fields::*;

    bool OnInitDialog() override;
    Fields AddRow(std::size_t index, QGridLayout& grid);
    void EnableRowsForAction();
    void EnableRows(const std::function<bool(const Item&)>& isWanted);
    void FindMatch();
    void TakeMatch(const DMDicomTreeElement& match, bool isOrder);
    bool IsBetterKnown(const Item& item, const std::string& matching) const;
    bool IsLeftOpenByOrder(const Item& item, const std::string& ordered) const;
    void Transfer(Box box); // from the checked ones to the new values
    void Toggle(Box box);
    void Reset();

    const DMArchiveLocation& workListServer;
    std::vector<Fields> rows; // by the items
};
